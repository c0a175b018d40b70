import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import type { Services } from '@/app/services';
import { filterFromJson, filterToJson, makeFilter, searchCriteria, type UserFilter } from './UserFilter';

/** The one filter of the map and of all lists of people nearby. */
export class NearbyFilter {
  current: UserFilter = makeFilter();
  private isChanged = false;

  constructor(private readonly services: Pick<Services, 'cache' | 'currentUser'>) {
    makeAutoObservable<this, 'services' | 'isChanged'>(this, {
      current: observableRef,
      services: false,
      isChanged: false,
    });
  }

  /** What a search for people is asked for. */
  get criteria() {
    return searchCriteria(this.current, this.services.currentUser.profile);
  }

  async restore(): Promise<void> {
    const kept = await this.services.cache.readMap(this.key);
    const filter = kept && filterFromJson(kept);
    if (!filter || this.isChanged) return;
    runInAction(() => {
      this.current = filter;
    });
  }

  change(filter: UserFilter): void {
    this.isChanged = true;
    this.current = filter;
    void this.services.cache.cacheReplyJson(this.key, filterToJson(filter));
  }

  private get key(): string {
    return this.services.currentUser.userKey('_filter_items');
  }
}
