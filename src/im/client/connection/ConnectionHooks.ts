import type { MessageRecord } from '../store/records';
import type { RecvPacket, SendackPacket } from '../wire/packets';

/** The functions that the connection calls when something happens. The connection logs their errors. */
export interface ConnectionHooks {
  /**
   * Stores received messages and notifies the app. The connection waits for the result before it passes the
   * next batch. If the promise resolves, each message was stored or can never be stored, and the connection
   * acknowledges them all. If it rejects, none was stored: the connection passes the messages again one by
   * one, and doesn't acknowledge those that still fail. The server delivers them again later.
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
