import { makeAutoObservable } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import { Search } from '@/api/client/search';
import type { ClubInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { Services } from '@/app/services';
import { makePostList } from '@/feed/store/makePostList';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { peoplePages } from '@/people/peoplePages';
import { PagedList, pagesOf } from '@/ui_kit/lists/PagedList';
import type { Region } from '../Region';

/** So many places stand beside each other; whoever wants more opens their list. */
const PLACES = 5;
/** In ms, by the phone's clock: that of a page rests while the phone sleeps. */
const USERS_KEEP = 120_000;

/**
 * The places, people and posts of one region on the City tab. What arrives late for a region that the user has left
 * stays with it.
 */
export class RegionContent {
  readonly places: PagedList<ClubInfo>;
  /** Who is there now, by user id. */
  readonly users: PagedList<number>;
  readonly posts: PagedList<number>;
  private usersAsked = Number.NEGATIVE_INFINITY;

  constructor(
    services: Services,
    readonly region: Region,
    /** Whether the user himself is in this region: the phone keeps what it shows for the next start. */
    isHere: () => boolean,
  ) {
    const { adminCode } = region;
    this.places = new PagedList(
      pagesOf(
        () => Search.queryClubByCodeAndGeo(adminCode, 1, PLACES, isHere()),
        ({ list }) => ({ items: list }),
      ),
    );
    this.users = new PagedList(
      peoplePages(
        peopleOf(services),
        () => Search.queryActiveUserByCode(adminCode, isHere()),
        ({ list }) => ({ items: list.map(({ userId }) => userId) }),
      ),
    );
    this.posts = makePostList(postStoreOf(services), {
      load: (last) => FeedPost.getListByCodeNew(adminCode, last, isHere()),
      takes: ({ isForward }) => isHere() && !isForward,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async restore(): Promise<void> {
    await Promise.all([this.places.restore(), this.users.restore(), this.posts.restore()]);
  }

  async refresh(): Promise<void> {
    await Promise.all([this.refreshUsers(), this.places.refresh(), this.posts.refresh()]);
  }

  /** What is new since comes above what is there; `open` knows when to look for people. */
  async update(): Promise<void> {
    await Promise.all([this.places.refresh(), this.posts.update()]);
  }

  /** The user looks at it. Places and posts wait to be asked for anew; people come and go. */
  async open(): Promise<void> {
    const age = Math.abs(Date.now() - this.usersAsked);
    if (age === Number.POSITIVE_INFINITY) return this.refresh();
    const failed = [this.places, this.posts].filter((list) => list.failed);
    const outdated = this.users.failed || age > USERS_KEEP;
    await Promise.all([outdated && this.refreshUsers(), ...failed.map((list) => list.update())]);
  }

  private async refreshUsers(): Promise<void> {
    this.usersAsked = Date.now();
    await this.users.refresh();
  }
}
