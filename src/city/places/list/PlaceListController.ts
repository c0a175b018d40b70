import { makeAutoObservable } from 'mobx';
import { Search } from '@/api/client/search';
import type { ClubInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { onUserTravel } from '@/map/distances';
import { PagedList } from '@/ui_kit/lists/PagedList';

const PAGE = 10;
/** So many the City tab shows; fewer are all there are. */
const STRIP = 5;

/** The places of a region, the nearest first. */
export class PlaceListController implements PageController {
  readonly places: PagedList<ClubInfo>;

  constructor(
    private readonly services: Services,
    private readonly adminCode: string,
    private readonly known?: ClubInfo[],
  ) {
    this.places = new PagedList({
      load: (page) => this.load(page),
      cached: () => known,
      key: ({ id }) => id,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.places.start();
    return [onUserTravel(this.services.location, this.places.refetchLoaded)];
  }

  /** Whoever comes from the City tab learns once that he can add a place. */
  get showsGuide(): boolean {
    return this.known !== undefined && !this.services.store.getBool('is_show_guid_create');
  }

  dismissGuide(): void {
    void this.services.store.setBool('is_show_guid_create', true);
  }

  private async load(page = 1) {
    if (this.known && this.known.length < STRIP) return { items: this.known };
    const reply = await Search.queryClubByCodeAndGeo(this.adminCode, page, PAGE);
    return reply && { items: reply.list, nextCursor: reply.list.length > 0 ? page + 1 : undefined };
  }
}
