import { type User, userIdOf } from '../accounts/users';
import { hasEnded } from '../people/personCard';
import type { Stores } from '../stores';

/** The person behind a uid; none for system channels, invented ids and deleted accounts. */
export function findPerson(backend: Stores, uid: string): User | undefined {
  const id = userIdOf(uid);
  const user = id === undefined ? undefined : backend.users.get(id);
  return user && !hasEnded(user) ? user : undefined;
}
