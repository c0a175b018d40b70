import type { JsonObject } from '@bufbuild/protobuf';
import type { SystemAccount } from '@/api/client/systemAccounts';
import type { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import type { Language } from '../formatting';

/** What the rest of the back end needs from the instant-messaging server. */
export interface Messenger {
  /** Notifies a user's devices of a change. Devices that are offline are notified when they return. */
  command(userId: number, cmd: CmdType, param?: JsonObject): void;
  /** Deletes pending notifications about new visitors. Call this when the user opens the list of visitors. */
  clearVisitors(userId: number): void;
  /**
   * Sends a system message to a user, who sees the text in the language of their app. A string is sent as
   * plain text. `at` is the time of the message, by default the current time. Returns the message's id.
   */
  sendSystemMessage(
    from: SystemAccount,
    toUserId: number,
    texts: Record<Language, string | JsonObject>,
    at?: number,
  ): number;
  /** Returns false if the user has deleted the message or its conversation. */
  isVisible(userId: number, messageId: number): boolean;
  /** Deletes messages from `sendSystemMessage` on all devices. */
  recall(messageIds: readonly number[]): void;
  /** Closes the user's connections, and invalidates the tokens that they use. */
  disconnect(userId: number): void;
  /** Closes the connections of users whose session has ended. */
  disconnectLoggedOut(): void;
}
