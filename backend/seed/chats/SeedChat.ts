import type { Content } from './contents';

/** One line of a chat. The partner's stand as they are; texts of the account's owner begin with ">". */
export type Line = string | Content | Said;

/** A line with something special about it. */
export interface Said {
  says: string | Content;
  isMine?: boolean;
  /** A snap that was looked at. */
  isBurnt?: boolean;
  isRecalled?: boolean;
  /** Answers the line that stands so many lines before. */
  quotes?: number;
}

export const mine = (says: string | Content, more: Omit<Said, 'says'> = {}): Said => ({
  ...more,
  says,
  isMine: true,
});

export const theirs = (says: string | Content, more: Omit<Said, 'says'>): Said => ({ ...more, says });

export interface SeedChat {
  /** Nickname of the partner: one for each demo account, so that nobody tells two friends the same. */
  with?: [string, string];
  /** When its last message came. */
  minutesAgo: number;
  /** How many of the last lines the owner hasn't seen. */
  unread?: number;
  /** How many of the last lines the partner hasn't seen. */
  unseen?: number;
  stick?: boolean;
  mute?: boolean;
  lines: Line[];
}
