/**
 * The packets of the IM protocol, as both sides see them.
 *
 * 64-bit ids are decimal text everywhere: a JavaScript number would lose their last digits, and the
 * database, the message key and the app want text anyway.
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

/** Flags of a message, in the low bits of the header byte of SEND, RECV and RECVACK. */
export const MessageFlag = {
  /** The message is neither stored nor acknowledged. */
  noPersist: 1,
  /** The message counts as unread. */
  unread: 2,
  /** Kept with the message and echoed, without an effect of its own. */
  third: 4,
} as const;

/** Bits of the setting byte of SEND and RECV. */
export const MessageSetting = {
  stream: 0x04,
  topic: 0x08,
  /** Carried unchanged. */
  carried: 0x80,
} as const;

/** The reason code of CONNACK and SENDACK that means yes. */
export const ACCEPTED = 1;

export interface ConnectPacket {
  type: PacketType.connect;
  version: number;
  deviceFlag: number;
  deviceID: string;
  uid: string;
  token: string;
  /** Milliseconds since 1970. */
  clientTimestamp: number;
  /** Base64 of the client's public key. */
  clientKey: string;
}

export interface ConnackPacket {
  type: PacketType.connack;
  /** Left out by servers that speak whatever the client offered. */
  serverVersion?: number;
  reasonCode: number;
  /** Base64 of the server's public key. */
  serverKey: string;
  salt: string;
  /** '0' below version 4, which doesn't carry it. */
  nodeId: string;
}

export interface SendPacket {
  type: PacketType.send;
  flags: number;
  setting: number;
  clientSeq: number;
  clientMsgNo: string;
  channelId: string;
  channelType: number;
  /** Seconds; 0 means never. */
  expire: number;
  msgKey: string;
  topic: string;
  /** Base64 of the encrypted content. */
  payload: string;
}

export interface SendackPacket {
  type: PacketType.sendack;
  messageId: string;
  clientSeq: number;
  messageSeq: number;
  reasonCode: number;
}

export interface RecvPacket {
  type: PacketType.recv;
  flags: number;
  setting: number;
  msgKey: string;
  fromUID: string;
  channelId: string;
  channelType: number;
  expire: number;
  clientMsgNo: string;
  messageId: string;
  messageSeq: number;
  /** Seconds since 1970. */
  messageTime: number;
  topic: string;
  /** On the wire, Base64 of the encrypted content; once verified, the content itself. */
  payload: string;
}

export interface RecvackPacket {
  type: PacketType.recvack;
  flags: number;
  messageId: string;
  messageSeq: number;
}

export interface PingPacket {
  type: PacketType.ping;
}

export interface PongPacket {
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
