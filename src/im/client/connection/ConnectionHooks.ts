import type { MessageRecord } from '../store/records';
import type { RecvPacket, SendackPacket } from '../wire/packets';

/** Callbacks for the events of the connection. If a callback fails, the connection logs the error. */
export interface ConnectionHooks {
  /**
   * Stores a batch of received messages, and notifies the app. If this succeeds, the connection acknowledges
   * the whole batch. If it fails, nothing was stored, and the connection tries each message separately. The
   * server delivers unacknowledged messages again.
   */
  onRecv(packets: readonly RecvPacket[]): Promise<void>;
  /**
   * The server accepted or refused a message. For messages that aren't stored, `packet.clientSeq` is a
   * temporary number instead of the row id.
   */
  onSendack(packet: SendackPacket, message: MessageRecord): Promise<void>;
  /**
   * The connection has given up sending a message, for example because the server didn't acknowledge it in
   * time, or because the user logs out.
   */
  onSendFailed(message: MessageRecord): Promise<void>;
  /** Called after each successful handshake. Stores send results that couldn't be stored earlier. */
  onConnected(): Promise<void>;
  /**
   * Fetches and stores the changed conversations, and then calls `done`, even if the request has failed. If the
   * promise rejects, the connection tries again later.
   */
  syncConversations(done: () => void): Promise<void>;
  /** Marks unsent messages as failed, closes the database and clears the account in `ImOptions`. */
  onLogout(): Promise<void>;
}
