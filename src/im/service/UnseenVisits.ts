import { makeAutoObservable } from 'mobx';
import type { CurrentUserController } from '@/app/session/CurrentUserController';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';

/** How many people have looked at the user's profile since the user last looked at the list of them. */
export class UnseenVisits {
  count = 0;

  constructor(
    private readonly store: KeyValueStore,
    private readonly currentUser: CurrentUserController,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Another account: its own count. */
  restore(): void {
    this.count = this.store.getInt(this.currentUser.userKey('_unread_visit_num'));
  }

  set(count: number): void {
    this.count = count;
    void this.store.setInt(this.currentUser.userKey('_unread_visit_num'), count);
  }
}
