import type { User } from '../accounts/users';
import type { Backend } from '../backend';

/** Finds a demo user by nickname. Throws if no user has this nickname. */
export function userNamed({ users }: Backend, nickname: string): User {
  const user = [...users.all.values()].find(({ profile }) => profile.nickname === nickname);
  if (!user) throw new Error(`There is no user "${nickname}"`);
  return user;
}
