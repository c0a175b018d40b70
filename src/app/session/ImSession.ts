/** The parts of instant messaging that start-up and the app's lifecycle need. */
export interface ImSession {
  /** The observable number of unread messages in all conversations. */
  readonly totalUnread: number;
  /**
   * An observable counter, which increases whenever the phone has
   * synced the messages that it missed while it was disconnected.
   */
  readonly syncCount: number;
  /** Whether the user has logged in on another device and hasn't returned to this one. */
  readonly isUsedOnOtherDevice: boolean;
  /**
   * Connects the signed-in user, unless they are connected already.
   * Resolves with false if no messages can be read or sent.
   */
  ensureStarted(): Promise<boolean>;
  /** `keepConnection` is true if there are no push notifications. The app then shows new messages itself. */
  onAppPaused(options: { keepConnection: boolean }): void;
  onAppResumed(): void;
  /** Returns all unsent messages and drafts as one string. Callers search it for references to files. */
  unsentTexts(): Promise<string>;
  /** Called when the user logs out. Removes the account's messages from the phone, except unsent ones. */
  end(): Promise<void>;
}
