import { makeAutoObservable, reaction } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { onUserTravel } from '@/map/distances';
import type { NearbyFilter } from '@/map/NearbyFilter';
import { nearbyFilterOf } from '@/map/stores';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import type { NearbyPerson } from './NearbyPerson';

/** A page of people, whom the one filter of the app sorts out. */
export class PeopleBrowser implements PageController {
  isPanelOpen = false;
  readonly filter: NearbyFilter;
  readonly users: PagedList<NearbyPerson>;

  constructor(
    private readonly services: Services,
    makeList: (filter: NearbyFilter) => PagedList<NearbyPerson>,
  ) {
    this.filter = nearbyFilterOf(services);
    this.users = makeList(this.filter);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.filter.restore().then(() => this.users.start());
    const { filter, users } = this;
    return [
      reaction(
        () => filter.queryKey,
        () => void users.reset(),
      ),
      // Somewhere else others are near; before the phone has found its place for the first time, nobody is.
      onUserTravel(this.services.location, users.refetchLoaded),
      this.services.device.lifecycle.afterLongAway(users.refetchLoaded),
    ];
  }

  togglePanel(): void {
    this.isPanelOpen = !this.isPanelOpen;
  }
}
