import { wasKept } from '@/api/client/callApi';

interface Ending {
  readonly userId: number;
  readonly isInvalid: boolean;
}

/**
 * Leaves out those whose accounts have ended, and calls `part` for each, as nobody follows them any more: only on the
 * server's word, since somebody whom the phone kept as gone may be back.
 */
export function withoutEnded<Entry extends Ending>(
  reply: { readonly list: readonly Entry[] },
  part: (userId: number) => unknown,
): Entry[] {
  const ended = reply.list.filter(({ isInvalid }) => isInvalid);
  if (!wasKept(reply)) for (const { userId } of ended) void part(userId);
  return reply.list.filter(({ isInvalid }) => !isInvalid);
}
