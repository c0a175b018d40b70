/** The protocol version that a newly opened account offers first. */
const LATEST_PROTOCOL_VERSION = 4;

/** Whom the client connects as, and where. One object for each opened account; empty texts mean no account. */
export class ImOptions {
  /** Lowered by an accepted handshake when the server speaks an older version. */
  protocolVersion = LATEST_PROTOCOL_VERSION;
  /** Asked for the address at every connect, when set; `address` serves otherwise. */
  addressProvider?: () => Promise<string>;

  constructor(
    public uid = '',
    public token = '',
    /** host:port */
    public address = '',
  ) {}
}
