import type { MessageContent } from '@/im/contents';

/** Sends messages to the open chat. */
export interface MessageSender {
  /**
   * Resolves to false if the user may not write, and tells them why. Call this before the user picks or
   * records something.
   */
  ensureCanSend(): Promise<boolean>;
  /** Resolves to false if the content can't be sent, and tells the user why. */
  sendContent(content: MessageContent): Promise<boolean>;
}
