import type { CurrentUserController } from '@/app/session/CurrentUserController';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';

/** How many people have looked at the user's profile since the user last looked at the list of them. */
export class UnseenVisits {
  constructor(
    private readonly store: KeyValueStore,
    private readonly currentUser: CurrentUserController,
  ) {}

  get count(): number {
    return this.store.getInt(this.key);
  }

  set(count: number): void {
    void this.store.setInt(this.key, count);
  }

  private get key() {
    return this.currentUser.userKey('_unread_visit_num');
  }
}
