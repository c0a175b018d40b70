/*
 * Loads the people of one region page by page and reloads them when the filter changes. `ready`
 * first restores the filter, then starts the list, and each page request goes through `ask`, which
 * combines the region, the cursor, the user's position and the filter's criteria. The panel's
 * state is separate and closes when the user opens the filter or switches the layout.
 */
import { makeAutoObservable, reaction } from 'mobx';
import { isDefaultAvatar, Search } from '@/api/client/search';
import type { Ending, PageController } from '@/app/navigation/Layer';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import type { NearbyFilter } from '@/map/NearbyFilter';
import { nearbyFilterOf } from '@/map/stores';
import type { NearbyPerson } from '@/people/nearby/NearbyPeople';
import { peopleOf } from '@/people/People';
import { PagedList, pagesOf } from '@/ui_kit/lists/PagedList';

const FIRST_PAGE = 30;
const NEXT_PAGE = 21;

/** The people of a region, as the filter has them. */
export class ActiveUsersController implements PageController {
  isPanelOpen = false;
  readonly filter: NearbyFilter;
  readonly users: PagedList<NearbyPerson>;

  constructor(
    private readonly services: Services,
    private readonly adminCode: string,
  ) {
    this.filter = nearbyFilterOf(services);
    const people = peopleOf(services);
    // People with a default avatar are dropped after loading, so a reply of 21 people with 4 such
    // avatars adds 17 items. The end is judged by the unfiltered list: an empty reply or a cursor
    // of 0 gives undefined, but a page whose people were all dropped still leads to the next one.
    this.users = new PagedList<NearbyPerson, number>({
      ...pagesOf(
        (cursor = 0) => people.learnAll(this.ask(cursor), ({ list }) => list),
        ({ list, cursor }) => ({
          items: list.filter((user) => !isDefaultAvatar(user)),
          next: (list.length > 0 && cursor) || undefined,
        }),
      ),
      key: ({ userId }) => userId,
    });
    // Private fields have to be named in the type argument before the overrides can mention them.
    makeAutoObservable<this, 'services' | 'adminCode'>(
      this,
      { services: false, adminCode: false, filter: false, users: false },
      { autoBind: true },
    );
  }

  ready(): Ending[] {
    // Starting earlier would send the first request with criteria that haven't been restored yet.
    void this.filter.restore().then(() => this.users.start());
    const { filter, users } = this;
    // A reaction doesn't run its effect at first, so it adds no refresh until `changes` differs.
    return [
      reaction(
        () => filter.changes,
        () => void users.refresh(),
      ),
    ];
  }

  togglePanel(): void {
    this.isPanelOpen = !this.isPanelOpen;
  }

  async openFilter(): Promise<void> {
    this.isPanelOpen = false;
    await openNamedRoute('/map_filter_page', { selectedFilter: this.filter.current });
  }

  switchLayout(): void {
    const { current } = this.filter;
    this.isPanelOpen = false;
    this.filter.change({ ...current, isList: !current.isList });
  }

  private ask(cursor: number) {
    // Without a known position, both coordinates are undefined, and the request is still sent.
    const { latitude: lat, longitude: lng } = this.services.location.position ?? {};
    // The first request has cursor 0, which is falsy, and asks for 30 people. Later ones ask for
    // 21.
    const pageSize = cursor ? NEXT_PAGE : FIRST_PAGE;
    return Search.queryUserByCode({
      ...{ adminCode: this.adminCode, cursor, pageSize, lat, lng },
      ...this.filter.criteria,
    });
  }
}
