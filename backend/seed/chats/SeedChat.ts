import type { Content } from './contents';

/** A message in a chat of a demo account. Create it with `mine` or `theirs`. */
export interface SeedMessage extends MessageDetails {
  /** Sent by the demo account, not by the partner. */
  isMine: boolean;
  content: Content;
}

export interface MessageDetails {
  /** The content of an earlier message in the same chat, which this one quotes. */
  quotes?: Content;
  /** The photo answers the latest offer to swap photos. Otherwise, it is a new offer. */
  answersSwap?: boolean;
  /** The receiver has opened the snap (a picture that can be seen once). */
  isOpened?: boolean;
  isRecalled?: boolean;
}

export const mine = (content: Content, details: MessageDetails = {}): SeedMessage => ({
  ...details,
  content,
  isMine: true,
});

export const theirs = (content: Content, details: MessageDetails = {}): SeedMessage => ({
  ...details,
  content,
  isMine: false,
});

export interface SeedChat {
  /** Age of the last message. */
  minutesAgo: number;
  /** Number of messages at the end of the chat that the demo account hasn't read. */
  unread?: number;
  /** Number of messages at the end of the chat that the partner hasn't read. */
  unreadByPartner?: number;
  stick?: boolean;
  mute?: boolean;
  messages: SeedMessage[];
}

/** Both demo accounts have this chat, each with a partner of their own. */
export interface PersonChat extends SeedChat {
  /** Nicknames of the partners of the first and the second demo account. */
  partners: [string, string];
}
