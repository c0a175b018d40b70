import type { Bans } from '../bans';
import type { Relations } from '../relations';
import type { User, Users } from '../users';
import { userIdOf } from '../users';

/** What the IM server asks the rest of the back end about people, by their IM uids. */
export class People {
  constructor(
    readonly users: Users,
    readonly relations: Relations,
    readonly bans: Bans,
  ) {}

  /** Somebody who can take part; none for system channels, deleted accounts and invented ids. */
  find(uid: string): User | undefined {
    const id = userIdOf(uid);
    const user = id === undefined ? undefined : this.users.get(id);
    return user?.deletedAt === undefined ? user : undefined;
  }

  isShutOut(user: User): boolean {
    return this.bans.of(user.id, 'account') !== undefined;
  }

  isMuted(user: User): boolean {
    return this.bans.of(user.id, 'im') !== undefined;
  }
}
