const LATEST_PROTOCOL_VERSION = 4;

/** The account and the server address. `uid` and `token` are empty if no account is logged in. */
export class ImOptions {
  /** The protocol version. The handshake reduces it if the server has an older one. */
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
