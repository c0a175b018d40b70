/** What start-up and the app's way to the background need of the instant messaging. */
export interface ImSession {
  /** Unread messages of all conversations, observable. */
  readonly totalUnread: number;
  /** Grows, observably, whenever the phone has learnt what happened while it had no connection. */
  readonly syncCount: number;
  /** Another phone uses the account, until its user comes back to this one. */
  readonly isUsedOnOtherDevice: boolean;
  /** Starts it for the signed-in user, once, however often it is asked. False: there is nothing to read or write. */
  ensureStarted(): Promise<boolean>;
  /** Without push notifications the connection stays up, so that new messages can still be announced. */
  onAppPaused(options: { keepConnection: boolean }): void;
  onAppResumed(): void;
  /** All texts of messages that can still be sent, to look for something in them. */
  unsentTexts(): Promise<string>;
  /** The account leaves, and nothing of it stays but what its user has begun. */
  end(): Promise<void>;
}
