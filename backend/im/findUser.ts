import { type User, userIdOf } from '../accounts/users';
import { isDeleted } from '../people/userStatus';
import type { Stores } from '../stores';

/** The user with this IM uid. Undefined for system accounts, unknown uids and deleted users. */
export function findUser(backend: Stores, uid: string): User | undefined {
  const id = userIdOf(uid);
  const user = id === undefined ? undefined : backend.users.get(id);
  return user && !isDeleted(user) ? user : undefined;
}
