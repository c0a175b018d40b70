/** The IM uids of the product's own accounts. Users see each of them as a conversation in their chat list. */
export const systemAccounts = {
  /** Customer service. Users can send messages only to this system account. */
  support: 'quon-30',
  reviews: 'quon-43',
  /** Sends announcements, and commands for the app. */
  admin: 'QUON_ADMIN',
  followers: 'QUON_PUSH_FOLLOW',
  likes: 'QUON_PUSH_LIKE',
  /** Sends notices about comments, replies and mentions. */
  replies: 'QUON_PUSH_REPLY',
  sparkles: 'QUON_PUSH_CALL',
} as const;

export type SystemAccount = (typeof systemAccounts)[keyof typeof systemAccounts];

const ids = new Set<string>(Object.values(systemAccounts));

export const isSystemAccount = (uid: string): uid is SystemAccount => ids.has(uid);
