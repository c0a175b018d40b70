import type { Content } from './contents';

/** A message in a chat of a demo account. Create it with `mine` or `theirs`. */
export interface SeedMessage extends MessageDetails {
  /** Whether the message is from the demo account, and not from its partner. */
  isMine: boolean;
  content: Content;
}

export interface MessageDetails {
  /** The content of an earlier message in the same chat, which this one quotes. */
  quotes?: Content;
  /** Whether the photo answers the latest offer to swap photos. Otherwise, the photo is a new offer. */
  answersSwap?: boolean;
  /** Whether the receiver has opened the snap (a picture that can be seen once). */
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

/** A chat that both demo accounts have, each with a different partner. */
export interface PersonChat extends SeedChat {
  /** The nicknames of the two partners, in the order of the demo accounts. */
  partners: [string, string];
}
