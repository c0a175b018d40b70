import type { JsonObject } from '@bufbuild/protobuf';
import type { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import type { SystemAccount } from '@/im/client/systemAccounts';
import type { Language } from '../formatting';

/** What the rest of the back end asks of the instant-messaging server. */
export interface Messenger {
  /** Tells a user's devices that something changed. Devices that are offline get it when they return. */
  command(userId: number, cmd: CmdType, param?: JsonObject): void;
  /** Takes back what `command` told of visitors: the user has seen them. */
  forgetVisits(userId: number): void;
  /**
   * Delivers a message of the product, now or as it was written at some moment. It goes out in both languages, and
   * the phone shows the one that its user reads at the time. A content that isn't just words has a "type". Gives the
   * message's id.
   */
  write(
    from: SystemAccount,
    toUserId: number,
    says: Record<Language, string | JsonObject>,
    at?: number,
  ): number;
  /** Whether its reader still has a message among his chats. */
  isKept(userId: number, messageId: number): boolean;
  /** Takes back what `write` delivered. */
  withdraw(messageIds: readonly number[]): void;
  /** Ends the user's connections and refuses the tokens with which they were made. */
  disconnect(userId: number): void;
  /** Ends the connections of whoever is no longer logged in. */
  disconnectStrangers(): void;
}
