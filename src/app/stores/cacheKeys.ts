import { isUnsentKey } from './unsentKeys';

/** The entries of the signed-in user whose keys don't start with the user's id. */
const accountKeys = ['profile', 'nearby_list', 'at_users_list', 'at_users_nearly'];

/** Whether the entry belongs to an account. All other entries are copies of public data. */
export const isAccountKey = (key: string) => accountKeys.includes(key) || /^\d+_/.test(key);

/**
 * Clearing the cache keeps the user's entries whose keys end like this, such as "7_user_info". Otherwise,
 * search filters would be reset, and some pages would be empty.
 */
const neededSuffixes = [
  '_filter_items',
  '_city_region',
  '_ban_info',
  '_my_block_list',
  '_my_post_list',
  '_security_sso_info',
  '_user_info',
];

/** Returns a predicate for the keys of the entries that stay when the user clears the cache. */
export const survivesClearing = (userId: number) => {
  const needed = new Set([...accountKeys, ...neededSuffixes.map((suffix) => `${userId}${suffix}`)]);
  return (key: string) => needed.has(key) || isUnsentKey(key);
};
