/** The accounts that belong to the product, by IM uid. Each is a person's channel in everybody's list. */
export const systemAccounts = {
  /** The customer service: the one of them that people can write to. */
  support: 'quon-30',
  reviews: 'quon-43',
  /** Speaks for the product, and sends the commands that the app obeys. */
  house: 'QUON_ADMIN',
  followers: 'QUON_PUSH_FOLLOW',
  likes: 'QUON_PUSH_LIKE',
  forwards: 'QUON_PUSH_REPLY',
  sparkles: 'QUON_PUSH_CALL',
} as const;

export type SystemAccount = (typeof systemAccounts)[keyof typeof systemAccounts];

const ids = new Set<string>(Object.values(systemAccounts));

export const isSystemAccount = (uid: string): uid is SystemAccount => ids.has(uid);
