import type { MessageRecord } from '../store/records';
import type { RecvPacket, SendackPacket } from '../wire/packets';

/** Callbacks for the events of the connection. If a callback fails, the connection logs the error. */
export interface ConnectionHooks {
  /**
   * Stores a batch of received messages, and notifies the app. If the promise resolves, each message was
   * stored or can never be stored, and the connection acknowledges the batch. If the promise rejects, no
   * message was stored, and the connection repeats the call for each single message. The server delivers
   * unacknowledged messages again.
   */
  onRecv(packets: readonly RecvPacket[]): Promise<void>;
  /**
   * The server accepted or refused a message. For messages that aren't stored, `packet.clientSeq` is a
   * temporary number.
   */
  onSendack(packet: SendackPacket, message: MessageRecord): Promise<void>;
  /**
   * The connection has given up sending a message, for example because the server didn't acknowledge it in
   * time, or because the user logs out.
   */
  onSendFailed(message: MessageRecord): Promise<void>;
  /** Called after each successful handshake. Stores send results that couldn't be stored earlier. */
  onConnected(): Promise<void>;
  /** Updates the conversations, and calls `done` when they are stored. A rejection causes a retry. */
  syncConversations(done: () => void): Promise<void>;
  /** Marks unsent messages as failed, closes the database and clears the account in `ImOptions`. */
  onLogout(): Promise<void>;
}
