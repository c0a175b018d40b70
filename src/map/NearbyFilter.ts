import { makeAutoObservable, runInAction } from 'mobx';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import {
  filterFromJson,
  filterToJson,
  findsSamePeople,
  makeFilter,
  mayFindInactivePeople,
  toRequestFields,
  type UserFilter,
} from './UserFilter';

/** The one filter of the map and of all lists of people nearby. */
export class NearbyFilter {
  current: UserFilter = makeFilter();
  /** Grows whenever another filter is chosen than before. */
  private changeCount = 0;
  private hasUserChanged = false;
  private restoring?: Promise<void>;

  constructor(private readonly services: Pick<Services, 'cache' | 'currentUser'>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** What a search for people is asked for. */
  get requestFields() {
    return toRequestFields(this.current, this.services.currentUser.profile);
  }

  /** Another text whenever other people are found than before, as by a new member: lists then load anew. */
  get queryKey(): string {
    const { profile } = this.services.currentUser;
    return [this.changeCount, profile.vipLevel !== 0, mayFindInactivePeople(profile)].join();
  }

  /** Brings back what was chosen last, once, however often it is asked. */
  restore(): Promise<void> {
    this.restoring ??= this.readStored();
    return this.restoring;
  }

  private async readStored(): Promise<void> {
    const stored = await this.services.cache.readMap(this.key);
    const filter = stored && filterFromJson(stored);
    // Whoever was quicker than the phone's storage has the last word.
    if (!filter || this.hasUserChanged) return;
    runInAction(() => {
      this.current = filter;
    });
  }

  change(filter: UserFilter): void {
    this.hasUserChanged = true;
    if (!findsSamePeople(filter, this.current)) {
      this.changeCount++;
      // Lists would begin with those whom the last one let through.
      void this.services.cache.removeAll(/^nearby_(user_)?list/);
    }
    this.current = filter;
    void this.services.cache.cacheReplyJson(this.key, filterToJson(filter));
  }

  /** Lets the user choose another one. */
  async openFilterPage(): Promise<void> {
    await openNamedRoute('/map_filter_page', { selectedFilter: this.current });
  }

  switchLayout(): void {
    this.change({ ...this.current, isList: !this.current.isList });
  }

  private get key(): string {
    return this.services.currentUser.userKey('_filter_items');
  }
}
