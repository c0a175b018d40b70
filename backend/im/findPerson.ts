import { hasEnded } from '../people';
import { type User, userIdOf } from '../users';
import type { World } from '../world';

/** The person behind a uid; none for system channels, invented ids and deleted accounts. */
export function findPerson(backend: World, uid: string): User | undefined {
  const id = userIdOf(uid);
  const user = id === undefined ? undefined : backend.users.get(id);
  return user && !hasEnded(user) ? user : undefined;
}
