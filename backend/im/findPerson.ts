import { isReachable } from '../people';
import { type User, userIdOf } from '../users';
import type { World } from '../world';

/** Somebody who can take part; none for system channels, invented ids, and accounts deleted or shut out. */
export function findPerson(backend: World, uid: string): User | undefined {
  const id = userIdOf(uid);
  const user = id === undefined ? undefined : backend.users.get(id);
  return user && isReachable(backend, user) ? user : undefined;
}
