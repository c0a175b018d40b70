import { makeAutoObservable, reaction } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { PageProps } from '@/app/navigation/routeTable';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { texts } from '@/app/texts/texts';
import type { PostStore } from '@/feed/store/PostStore';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { mediaOf, type PostMediaItem } from '@/feed/viewer/postMedia';
import { type People, peopleOf } from '@/people/People';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { authorPosts, updateAfterFollow } from '../posts/authorPosts';
import { FollowCounts } from './FollowCounts';
import { HomeAlbum } from './HomeAlbum';
import { HomeCover } from './HomeCover';
import { toggleFollow } from './toggleFollow';
import { UserProfile } from './UserProfile';

/**
 * The controller of a user's page, which other code calls `home`. It shows the user's profile, private album
 * and latest posts, first from the cache and then from the server.
 *
 * The profile has two parts: `profile.person` has the facts that lists and chats also show, such as the name,
 * and `profile.details` has those that only this page shows.
 *
 * The server counts each request for the profile as a visit, which the profile's owner sees. So don't refresh
 * the profile just to be up to date.
 */
export class UserHomeController implements PageController {
  readonly profile: UserProfile;
  readonly cover: HomeCover;
  readonly album: HomeAlbum;
  readonly followCounts: FollowCounts;
  /** The ids of the user's latest posts. The posts themselves are in `posts`. */
  readonly postList: PagedList<number>;
  readonly posts: PostStore;
  private readonly people: People;
  private readonly loading = new SingleFlight(() => this.loadAll());

  constructor(
    private readonly services: Services,
    props: PageProps<'/user_user_home'>,
  ) {
    this.people = peopleOf(services);
    this.profile = new UserProfile(services, props);
    this.cover = new HomeCover(services, this.profile);
    this.album = new HomeAlbum(services, this.profile);
    this.followCounts = new FollowCounts(services, this.profile);
    this.postList = authorPosts(services, this.profile);
    this.posts = postStoreOf(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Whether a part of the page failed to load. `retry` then runs automatically. */
  get hasFailed(): boolean {
    return this.profile.hasFailed || this.postList.failed;
  }

  /** The photos and videos of the user's latest posts, except forwarded posts. */
  get media(): PostMediaItem[] {
    const { postList, posts, profile } = this;
    return postList.items.flatMap((id) => {
      const { post, forward } = posts.entry(id) ?? {};
      const isOwnPost = post?.authorId === profile.userId && !forward;
      return post && isOwnPost && posts.isAvailable(id) ? mediaOf(post) : [];
    });
  }

  ready(): Disposer[] {
    void this.profile.restore();
    void this.postList.restore();
    void this.load();
    return [
      ...this.profile.ready(),
      this.cover.ready(),
      this.album.ready(),
      ...this.followCounts.ready(),
      updateAfterFollow(this.services, this.profile, this.postList),
      reaction(() => texts.language, this.load),
      this.services.device.lifecycle.refreshWhenOutdated(this.refreshWithoutVisit),
      reaction(() => this.profile.person.isBlocking, this.reloadIfUnblocked),
      // Updates the page when the user has edited their own profile.
      reaction(
        () => this.profile.isOwn && this.services.currentUser.profile,
        () => void (this.profile.hasFailed ? this.load() : this.profile.visit()),
      ),
    ];
  }

  onVisible(): Disposer {
    return this.album.onPageVisible();
  }

  /**
   * Runs when a link leads back to this page. For example, the user may open a chat from here and tap the
   * person's name there.
   */
  onReopen(opened: PageProps<'/user_user_home'>): void {
    this.profile.setPage(opened);
    void this.refresh();
  }

  toggleFollow(): Promise<void> {
    return toggleFollow(this.people, this.profile.userId);
  }

  unblock(): Promise<boolean> {
    return this.people.unblock(this.profile.userId);
  }

  /**
   * Loads the whole page again. Doesn't wait for a request that is already running, because its response may
   * be in the previous language, or from before the user unblocked this person.
   */
  load(): Promise<void> {
    this.loading.forget();
    return this.loading.run();
  }

  private async loadAll(): Promise<void> {
    await this.profile.visit();
    if (this.profile.isUnavailable) return;
    await Promise.all([this.followCounts.load(), this.postList.refresh()]);
  }

  /** Loads what has failed. If only the posts are missing, the profile isn't visited again. */
  async retry(): Promise<void> {
    if (this.profile.hasFailed) await this.load();
    else await this.postList.prependNew();
  }

  /** Loads only changes and new posts, or the whole page if it hasn't loaded completely yet. */
  async refresh(): Promise<void> {
    if (this.profile.hasFailed || this.loading.isRunning) return this.loading.run();
    await Promise.all([this.profile.visit(), this.followCounts.load(), this.postList.prependNew()]);
  }

  /** The server returns no posts of blocked users, so the user must be unblocked on the server first. */
  private async reloadIfUnblocked(isBlocking: boolean): Promise<void> {
    if (isBlocking) return;
    await mutationQueueOf(this.services).flush('block');
    await this.load();
  }

  /** Like `refresh`, but without a request for the profile, which its owner would see as a visit. */
  private refreshWithoutVisit(): void {
    // The Me tab already refreshes the signed-in user's own profile.
    const { userId, isOwn, isUnavailable } = this.profile;
    if (isOwn || isUnavailable) return;
    // Hide the online status, because it may be outdated.
    this.people.merge({ userId, isOnline: false, onlineTime: '' });
    void this.followCounts.load();
    void this.postList.prependNew();
  }
}
