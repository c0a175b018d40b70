import { SnsBlacklist } from '@/api/client/sns';
import type { People } from './People';

/** Whom the user blocks, page by page, the newest first: only the server can say it. */
export const blockedPeople = (people: People, cursor: number) =>
  people.learnAll(SnsBlacklist.getList(cursor), ({ list }) =>
    list.map((user) => ({ ...user, isBlocking: true })),
  );
