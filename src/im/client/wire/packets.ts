/**
 * The packet types of the IM protocol. The server answers CONNECT with CONNACK, and SEND with SENDACK. The
 * client confirms RECV with RECVACK, unless the message has the flag `noPersist`. The packets below contain
 * 64-bit ids as decimal strings, because a JavaScript number would round them.
 */
export enum PacketType {
  connect = 1,
  connack = 2,
  send = 3,
  sendack = 4,
  recv = 5,
  recvack = 6,
  ping = 7,
  pong = 8,
  disconnect = 9,
}

/** Flags of a message: the low bits of the header byte of SEND, RECV and RECVACK. */
export const MessageFlag = {
  /** The message is neither stored nor acknowledged. */
  noPersist: 1,
  /** The message counts as unread. */
  unread: 2,
  /** The app ignores this flag, but returns it to the server in RECVACK. */
  third: 4,
} as const;

/** The flags in the setting byte of SEND and RECV. */
export const MessageSetting = {
  stream: 0x04,
  topic: 0x08,
  /** The app ignores this flag, but stores it with the message. */
  reserved: 0x80,
} as const;

/**
 * The reason code of a successful CONNACK or SENDACK. All other codes mean that the server has refused the
 * connection or the message.
 */
export const ACCEPTED = 1;

export interface ConnectPacket {
  type: PacketType.connect;
  version: number;
  deviceFlag: number;
  deviceID: string;
  uid: string;
  token: string;
  /** In milliseconds since 1970. */
  clientTimestamp: number;
  /** The client's public key in Base64. */
  clientKey: string;
}

export interface ConnackPacket {
  type: PacketType.connack;
  /** Missing if the server accepts the version that the client offered. */
  serverVersion?: number;
  reasonCode: number;
  /** The server's public key in Base64. */
  serverKey: string;
  salt: string;
  /** '0' before protocol version 4, which introduced this field. */
  nodeId: string;
}

export interface SendPacket {
  type: PacketType.send;
  flags: number;
  setting: number;
  /** The client's sequence number for the message. The server repeats it in SENDACK. */
  clientSeq: number;
  /** The id that the sender's app has given the message. It stays the same when the message is sent again. */
  clientMsgNo: string;
  channelId: string;
  channelType: number;
  /** The message's lifetime in seconds; 0 means that the message doesn't expire. */
  expire: number;
  /** The signature of the packet, which `encryptPacket` computes. */
  msgKey: string;
  topic: string;
  /** The message content as JSON; after `encryptPacket`, the encrypted content in Base64. */
  payload: string;
}

export interface SendackPacket {
  type: PacketType.sendack;
  /** The server's id for the message. */
  messageId: string;
  clientSeq: number;
  /** The message's sequence number in its channel. */
  messageSeq: number;
  reasonCode: number;
}

export interface RecvPacket {
  type: PacketType.recv;
  flags: number;
  setting: number;
  /** The signature of the packet, which `decryptPacket` verifies. */
  msgKey: string;
  fromUID: string;
  channelId: string;
  channelType: number;
  expire: number;
  clientMsgNo: string;
  messageId: string;
  messageSeq: number;
  /** In seconds since 1970. */
  messageTime: number;
  topic: string;
  /** The encrypted content in Base64; after `decryptPacket`, the message content as JSON. */
  payload: string;
}

export interface RecvackPacket {
  type: PacketType.recvack;
  flags: number;
  messageId: string;
  messageSeq: number;
}

interface PingPacket {
  type: PacketType.ping;
}

interface PongPacket {
  type: PacketType.pong;
}

export interface DisconnectPacket {
  type: PacketType.disconnect;
  reasonCode: number;
  reason: string;
}

export type PacketFromClient = ConnectPacket | SendPacket | RecvackPacket | PingPacket;
export type PacketFromServer =
  ConnackPacket | SendackPacket | RecvPacket | DisconnectPacket | PingPacket | PongPacket;
export type Packet = PacketFromClient | PacketFromServer;
