import type { MessageRecord } from '../store/records';
import type { RecvPacket, SendackPacket } from '../wire/packets';

/** How the connection hands over to the managers. Rejections are logged by the connection. */
export interface ConnectionHooks {
  /**
   * Stores and announces received messages, in order. Batches come one after another, never at the same time.
   * Resolving means that each of them is stored or can never be (unreadable, not for storing): the connection
   * then acknowledges them. Rejecting means that none was stored: the connection hands them over again one by
   * one, and leaves those that still fail to the server, which delivers them again.
   */
  onRecv(packets: readonly RecvPacket[]): Promise<void>;
  /** The server answered a SEND. The packet names a message without a row by the queue's number for it. */
  onSendack(packet: SendackPacket, message: MessageRecord): Promise<void>;
  /** A message was given up. */
  onSendFailed(message: MessageRecord): Promise<void>;
  /** The handshake was accepted: results that could not be stored earlier get another try. */
  afterConnect(): Promise<void>;
  /** Brings the conversations up to date; calls `done` when they are stored. Rejecting asks for another try. */
  syncConversations(done: () => void): Promise<void>;
  /** The account leaves: unsent messages are marked failed, the database is closed, the options are emptied. */
  onLogout(): Promise<void>;
}
