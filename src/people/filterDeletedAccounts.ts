import { isFromCache } from '@/api/client/callApi';

interface Account {
  readonly userId: number;
  readonly isInvalid: boolean;
}

/**
 * Leaves out those whose accounts have ended, and calls `part` for each, as nobody follows them any more: only on the
 * server's word, since somebody whom the phone kept as gone may be back.
 */
export function filterDeletedAccounts<Entry extends Account>(
  reply: { readonly list: readonly Entry[] },
  unfollow: (userId: number) => unknown,
): Entry[] {
  const deleted = reply.list.filter(({ isInvalid }) => isInvalid);
  if (!isFromCache(reply)) for (const { userId } of deleted) void unfollow(userId);
  return reply.list.filter(({ isInvalid }) => !isInvalid);
}
