import type { Content } from './contents';

/** A message in a chat. Texts that begin with "> " are from the demo account, others from the partner. */
export type ChatMessage = string | Content | SeedMessage;

/** A message with additional properties. */
export interface SeedMessage {
  content: string | Content;
  isMine?: boolean;
  /** The snap was opened. */
  isBurnt?: boolean;
  isRecalled?: boolean;
  /** The message answers the one this many positions before it. */
  quotes?: number;
}

export const mine = (content: string | Content, more: Omit<SeedMessage, 'content'> = {}): SeedMessage => ({
  ...more,
  content,
  isMine: true,
});

export const theirs = (content: string | Content, more: Omit<SeedMessage, 'content'>): SeedMessage => ({
  ...more,
  content,
});

export interface SeedChat {
  /** Nicknames of two partners: one chats with the first demo account, the other one with the second. */
  with?: [string, string];
  /** Age of the last message. */
  minutesAgo: number;
  /** Number of messages at the end that the demo account hasn't read. */
  unread?: number;
  /** Number of messages at the end that the partner hasn't read. */
  unseen?: number;
  stick?: boolean;
  mute?: boolean;
  messages: ChatMessage[];
}
