import { makeAutoObservable, reaction } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { onUserTravel } from '@/map/distances';
import type { NearbyFilter } from '@/map/NearbyFilter';
import { nearbyFilterOf } from '@/map/stores';
import type { NearbyPerson } from '@/people/nearby/NearbyPerson';
import type { PagedList } from '@/ui_kit/lists/PagedList';

/** The controller of a page with people nearby or in a city. All these pages share one filter. */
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
      // Reload the list when the user has moved, or when their position is first known. Without a position,
      // the list is empty.
      onUserTravel(this.services.location, users.refetchLoaded),
      this.services.device.lifecycle.refreshWhenOutdated(users.refetchLoaded),
    ];
  }

  togglePanel(): void {
    this.isPanelOpen = !this.isPanelOpen;
  }
}
