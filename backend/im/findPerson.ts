import type { Backend } from '../backend';
import { isReachable } from '../people';
import { type User, userIdOf } from '../users';

/** Somebody who can take part; none for system channels, invented ids, and accounts deleted or shut out. */
export function findPerson(backend: Backend, uid: string): User | undefined {
  const id = userIdOf(uid);
  const user = id === undefined ? undefined : backend.users.get(id);
  return user && isReachable(backend, user) ? user : undefined;
}
