import { User } from '@/api/client/user';
import type { People } from './People';

/** Has them under the names that the user has given them: neither their own pages nor lists to pick from tell those. */
export async function loadAliases(people: People, users: readonly { imUid: string }[]): Promise<void> {
  const uids = users.flatMap(({ imUid }) => imUid || []);
  if (uids.length === 0) return;
  await people.mergeReply(User.getMetaByImUids(uids), ({ userMetaMap }) => Object.values(userMetaMap));
}
