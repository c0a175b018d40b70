import { makeAutoObservable, runInAction } from 'mobx';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { mayFindInactivePeople, toRequestFields } from './nearbySearch';
import {
  filterFromJson,
  filterToJson,
  findsSamePeople,
  makeDefaultFilter,
  type UserFilter,
} from './UserFilter';

/** The cached replies of `Search` that depend on the filter. */
const CACHED_LISTS = /^nearby_(user_)?list/;

/** The filter for people nearby. The map and all lists share it. */
export class NearbyFilter {
  current: UserFilter = makeDefaultFilter();
  /** Increases whenever a change of the filter affects the search results. */
  private changeCount = 0;
  private hasUserChanged = false;
  private restoring?: Promise<void>;

  constructor(private readonly services: Pick<Services, 'cache' | 'currentUser'>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get requestFields() {
    return toRequestFields(this.current, this.services.currentUser.profile);
  }

  /**
   * Changes whenever a search would find different people, for example because the user has become a member.
   * Lists reload when the key changes.
   */
  get queryKey(): string {
    const { profile } = this.services.currentUser;
    return [this.changeCount, profile.vipLevel !== 0, mayFindInactivePeople(profile)].join();
  }

  /** Restores the user's stored filter. Further calls return the same promise. */
  restore(): Promise<void> {
    this.restoring ??= this.readStored();
    return this.restoring;
  }

  private async readStored(): Promise<void> {
    const stored = await this.services.cache.readMap(this.storageKey);
    const filter = stored && filterFromJson(stored);
    // The user may have set another filter in the meantime.
    if (!filter || this.hasUserChanged) return;
    runInAction(() => {
      this.current = filter;
    });
  }

  change(filter: UserFilter): void {
    this.hasUserChanged = true;
    if (!findsSamePeople(filter, this.current)) {
      this.changeCount++;
      // These cached replies contain people who don't match the new filter.
      void this.services.cache.removeMatching(CACHED_LISTS);
    }
    this.current = filter;
    void this.services.cache.cacheReplyJson(this.storageKey, filterToJson(filter));
  }

  async openFilterPage(): Promise<void> {
    await openNamedRoute('/map_filter_page', { selectedFilter: this.current });
  }

  switchLayout(): void {
    this.change({ ...this.current, isList: !this.current.isList });
  }

  private get storageKey(): string {
    return this.services.currentUser.userKey('_filter_items');
  }
}
