import { isFromCache } from '@/api/client/cachedReply';

interface Account {
  readonly userId: number;
  readonly isInvalid: boolean;
}

/**
 * Removes deleted accounts from a list of followers or followed people. Also calls `unfollow` for each of
 * them, so that the server removes them as well. A cached reply doesn't trigger `unfollow`, because the
 * account may have been restored since.
 */
export function removeDeletedAccounts<Entry extends Account>(
  reply: { readonly list: readonly Entry[] },
  unfollow: (userId: number) => unknown,
): Entry[] {
  const deleted = reply.list.filter(({ isInvalid }) => isInvalid);
  if (!isFromCache(reply)) for (const { userId } of deleted) void unfollow(userId);
  return reply.list.filter(({ isInvalid }) => !isInvalid);
}
