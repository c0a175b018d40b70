import { makeAutoObservable } from 'mobx';
import type { PlaceSummary } from '@/api/client/club';
import { Search } from '@/api/client/search';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { onUserTravel } from '@/map/distances';
import { PagedList } from '@/ui_kit/lists/PagedList';
import { CITY_TAB_PLACES } from '../../Region';

const PAGE_SIZE = 10;

/** The page with the places of a region, nearest first. */
export class PlaceListController implements PageController {
  readonly places: PagedList<PlaceSummary>;

  constructor(
    private readonly services: Services,
    private readonly adminCode: string,
    /** The places that the City tab has already loaded. They are shown until the server responds. */
    private readonly initialPlaces?: PlaceSummary[],
  ) {
    this.places = new PagedList({
      load: (page) => this.load(page),
      cached: () => initialPlaces,
      key: ({ id }) => id,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.places.start();
    return [onUserTravel(this.services.location, this.places.refetchLoaded)];
  }

  /** Users who come from the City tab are told once that they can add places. */
  get showsGuide(): boolean {
    return this.initialPlaces !== undefined && !this.services.store.getBool('is_show_guid_create');
  }

  dismissGuide(): void {
    void this.services.store.setBool('is_show_guid_create', true);
  }

  private async load(page = 1) {
    const { initialPlaces, places } = this;
    const hasAllPlaces = initialPlaces && initialPlaces.length < CITY_TAB_PLACES;
    // Later loads fetch the places again, because their distances change when the user travels.
    if (hasAllPlaces && !places.loaded) return { items: initialPlaces };
    const reply = await Search.queryClubByCodeAndGeo(this.adminCode, page, PAGE_SIZE);
    return reply && { items: reply.list, nextCursor: reply.list.length > 0 ? page + 1 : undefined };
  }
}
