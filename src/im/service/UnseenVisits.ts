import type { CurrentUserController } from '@/app/session/CurrentUserController';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';

/** The number of new profile visitors since the user last opened the visitor list. */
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
