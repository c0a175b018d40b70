import { SnsBlacklist } from '@/api/client/sns';
import type { People } from './People';

/** Whom the user blocks, page by page, the newest first: only the server can say it. */
export const blockedPeople = (people: People, cursor: number) =>
  people.mergeReply(SnsBlacklist.getList(cursor), ({ list }) =>
    list.map((user) => ({ ...user, isBlocking: true })),
  );

/** Makes all of them known: for lists that the phone itself remembers, and that no server has gone through. */
export async function loadBlocked(people: People): Promise<void> {
  for (let cursor = 0; ; ) {
    const page = await blockedPeople(people, cursor);
    if (!page?.last || page.list.length === 0) return;
    cursor = page.last;
  }
}
