import type { RecvPacket, SendackPacket } from '../wire/packets';

/** Tells work that a connection started whether that connection is still the current one. */
export interface AttemptGuard {
  readonly uid: string;
  readonly generation: number;
  isCurrent(): boolean;
}

/** What the send queue reads of a message record. It writes only `clientSeq` and `status`. */
export interface OutgoingMessage {
  /** Bits of MessageFlag. */
  flags: number;
  /** Bits of MessageSetting. */
  setting: number;
  /** The row id; 0 for a message without a row, which gets a number from the queue. */
  clientSeq: number;
  clientMsgNo: string;
  channelId: string;
  channelType: number;
  expireTime: number;
  topicId: string;
  /** The payload as JSON text. */
  content: string;
  status: number;
}

/** How the connection hands over to the managers. Rejections are logged by the connection. */
export interface ConnectionHooks<Message extends OutgoingMessage = OutgoingMessage> {
  /**
   * Stores and announces received messages, in order. Batches come one after another, never at the same time.
   * Resolving means that each of them is stored or can never be (unreadable, not for storing): the connection
   * then acknowledges them. Rejecting means that none was stored: the connection hands them over again one by
   * one, and leaves those that still fail to the server, which delivers them again.
   */
  onRecv(attempt: AttemptGuard, packets: readonly RecvPacket[]): Promise<void>;
  /** The server answered a SEND. */
  onSendack(packet: SendackPacket, message: Message): Promise<void>;
  /** A message was given up. */
  onSendFailed(clientSeq: number, message: Message): Promise<void>;
  /** The handshake was accepted: results that could not be stored earlier get another try. */
  afterConnect(): Promise<void>;
  /** Brings the conversations up to date; calls `done` when they are stored. */
  syncConversations(done: () => void): Promise<void>;
  /** The account leaves: unsent messages are marked failed, the database is closed, the options are emptied. */
  onLogout(): Promise<void>;
}
