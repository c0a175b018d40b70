import { User } from '@/api/client/user';
import type { People } from './People';

/**
 * Loads the aliases that the user has given to these people. Profiles and the people picker's lists don't
 * contain aliases.
 */
export async function loadAliases(people: People, users: readonly { imUid: string }[]): Promise<void> {
  const uids = users.flatMap(({ imUid }) => imUid || []);
  if (uids.length === 0) return;
  await people.mergeReply(User.getMetaByImUids(uids), ({ userMetaMap }) => Object.values(userMetaMap));
}
