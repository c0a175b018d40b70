const LATEST_PROTOCOL_VERSION = 4;

/** The account and the server address. `uid` and `token` are empty if no account is logged in. */
export class ImOptions {
  /** The handshake lowers this number if the server has an older version. */
  protocolVersion = LATEST_PROTOCOL_VERSION;
  /** If set, the client calls this function before each connection, and ignores `address`. */
  addressProvider?: () => Promise<string>;

  constructor(
    public uid = '',
    public token = '',
    /** `host:port` */
    public address = '',
  ) {}
}
