import { makeAutoObservable } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import { Search } from '@/api/client/search';
import type { ClubInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { Services } from '@/app/services';
import type { Position } from '@/device/positioning';
import { makePostList } from '@/feed/store/makePostList';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { isSameLocation } from '@/map/distances';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { PagedList, pagedListOptions } from '@/ui_kit/lists/PagedList';
import type { Region } from '../Region';

/** So many places stand beside each other; whoever wants more opens their list. */
const PLACES = 5;
/** In ms, by the phone's clock: that of a page rests while the phone sleeps. */
const USERS_KEEP = 120_000;

/**
 * The places, people and posts of one region on the City tab. What arrives late for a region that the user
 * has left stays with it.
 */
export class RegionContent {
  readonly places: PagedList<ClubInfo>;
  /** Who is there now, by user id. */
  readonly users: PagedList<number>;
  readonly posts: PagedList<number>;
  private usersRequestedAt = Number.NEGATIVE_INFINITY;
  /** Where the user was: the places nearest to him come first. */
  private placesRequestedFrom?: Position;

  constructor(
    private readonly services: Services,
    readonly region: Region,
    /** Whether the user himself is in this region: the phone keeps what it shows for the next start. */
    isHere: () => boolean,
  ) {
    const { adminCode } = region;
    this.places = new PagedList(
      pagedListOptions(
        () => Search.queryClubByCodeAndGeo(adminCode, 1, PLACES, isHere()),
        ({ list }) => ({ items: list }),
      ),
    );
    this.users = new PagedList(
      peopleListOptions(
        peopleOf(services),
        () => Search.queryActiveUserByCode(adminCode, isHere()),
        ({ list }) => ({ items: list.map(({ userId }) => userId) }),
      ),
    );
    this.posts = makePostList(postStoreOf(services), {
      load: (last) => FeedPost.getListByCodeNew(adminCode, last, isHere()),
      includesPublished: ({ isForward }) => isHere() && !isForward,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async restore(): Promise<void> {
    await Promise.all([this.places.restore(), this.users.restore(), this.posts.restore()]);
  }

  async refresh(): Promise<void> {
    await Promise.all([this.refreshUsers(), this.refreshPlaces(), this.posts.refresh()]);
  }

  /** What is new since comes above what is there; `open` knows when to look for people. */
  async refreshAfterAbsence(): Promise<void> {
    await Promise.all([this.refreshPlaces(), this.posts.prependNew()]);
  }

  /**
   * The user looks at it. Posts wait to be asked for anew, and places until he is elsewhere; people come and
   * go.
   */
  async refreshOutdated(): Promise<void> {
    const age = Math.abs(Date.now() - this.usersRequestedAt);
    if (age === Number.POSITIVE_INFINITY) return this.refresh();
    const { places, users, posts } = this;
    const isElsewhere = !isSameLocation(this.placesRequestedFrom, this.services.location.position);
    await Promise.all([
      (users.failed || age > USERS_KEEP) && this.refreshUsers(),
      (places.failed || isElsewhere) && this.refreshPlaces(),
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
