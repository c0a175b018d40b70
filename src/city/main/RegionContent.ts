import { makeAutoObservable } from 'mobx';
import type { PlaceSummary } from '@/api/client/club';
import { FeedPost } from '@/api/client/feed';
import { Search } from '@/api/client/search';
import type { Services } from '@/app/services';
import type { Position } from '@/device/positioning';
import { makePostList } from '@/feed/store/makePostList';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { isSameLocation } from '@/map/distances';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { PagedList } from '@/ui_kit/lists/PagedList';
import { pagedListOptions } from '@/ui_kit/lists/pagedListOptions';
import { CITY_TAB_PLACES, type Region } from '../Region';

const USERS_MAX_AGE_MS = 120_000;
const FIRST_PAGE = 1;

/**
 * The places, people and posts of one region on the City tab. Each region has its own object, so that a late
 * response can't appear in another region.
 */
export class RegionContent {
  readonly places: PagedList<PlaceSummary>;
  /** The ids of the people who are currently active in the region. */
  readonly users: PagedList<number>;
  readonly posts: PagedList<number>;
  /** A time from `Date.now()`, because `performance.now()` pauses while the phone sleeps. */
  private usersRequestedAt?: number = undefined;
  /** The places are sorted by their distance from this position. */
  private placesRequestedFrom?: Position;

  constructor(
    private readonly services: Services,
    readonly region: Region,
    /**
     * Whether the user is in this region. If so, the region's content is cached and includes the user's new
     * posts.
     */
    isUserHere: () => boolean,
  ) {
    const { adminCode } = region;
    this.places = new PagedList(
      pagedListOptions(
        () => Search.queryClubByCodeAndGeo(adminCode, FIRST_PAGE, CITY_TAB_PLACES, isUserHere),
        ({ list }) => ({ items: list }),
      ),
    );
    this.users = new PagedList(
      peopleListOptions(
        peopleOf(services),
        () => Search.queryActiveUserByCode(adminCode, isUserHere),
        ({ list }) => ({ items: list.map(({ userId }) => userId) }),
      ),
    );
    this.posts = makePostList(postStoreOf(services), {
      load: (last) => FeedPost.getListByCodeNew(adminCode, last, isUserHere),
      includesPublished: ({ isForward }) => isUserHere() && !isForward,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async restore(): Promise<void> {
    await Promise.all([this.places.restore(), this.users.restore(), this.posts.restore()]);
  }

  async refresh(): Promise<void> {
    await Promise.all([this.refreshUsers(), this.refreshPlaces(), this.posts.refresh()]);
  }

  /** Reloads the places and adds new posts. People are refreshed by `refreshOutdated`. */
  async refreshAfterAbsence(): Promise<void> {
    await Promise.all([this.refreshPlaces(), this.posts.prependNew()]);
  }

  /**
   * Refreshes the people if they were loaded more than two minutes ago, and the places if the user has
   * traveled since. Also retries everything that has failed to load.
   */
  async refreshOutdated(): Promise<void> {
    if (this.usersRequestedAt === undefined) return this.refresh();
    const { places, users, posts } = this;
    const usersAgeMs = Math.abs(Date.now() - this.usersRequestedAt);
    const hasUserTraveled = !isSameLocation(this.placesRequestedFrom, this.services.location.position);
    await Promise.all([
      (users.failed || usersAgeMs > USERS_MAX_AGE_MS) && this.refreshUsers(),
      (places.failed || hasUserTraveled) && this.refreshPlaces(),
      posts.failed && posts.prependNew(),
    ]);
  }

  private async refreshPlaces(): Promise<void> {
    this.placesRequestedFrom = this.services.location.position;
    await this.places.refresh();
  }

  private async refreshUsers(): Promise<void> {
    this.usersRequestedAt = Date.now();
    await this.users.refresh();
  }
}
