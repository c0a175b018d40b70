import { makeAutoObservable, observable } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { makePostList } from '../store/makePostList';
import type { PostStore } from '../store/PostStore';
import { postStoreOf } from '../store/postStoreOf';

/** The posts that followed users have published or forwarded. */
export class FollowFeed {
  readonly list: PagedList<number>;
  /**
   * True if the user has been away for a long time, or has followed, unfollowed or blocked somebody since the
   * list was loaded.
   */
  private isStale = false;
  /**
   * The ids of people whom the user has unfollowed since the app started. They stay in this set if the user
   * follows them again.
   */
  private readonly onceUnfollowed = observable.set<number>();
  private readonly posts: PostStore;
  private readonly mutationQueue: MutationQueue;

  constructor(
    services: Services,
    private readonly isShown: () => boolean,
  ) {
    this.posts = postStoreOf(services);
    this.mutationQueue = mutationQueueOf(services);
    this.list = makePostList(this.posts, {
      load: FeedPost.getListByFollow,
      includes: (postId) => this.isFollowed(postId),
      // The user's check-ins appear on the place's page instead.
      includesPublished: ({ placeId }) => placeId === 0,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    return [
      this.mutationQueue.subscribe('follow', this.onRelationChanged),
      this.mutationQueue.subscribe('block', this.onRelationChanged),
      // An empty feed may have been loaded before the server processed the user's latest follow, so load it
      // again.
      this.mutationQueue.onSettled('follow', () => {
        if (this.list.empty) void this.refreshIfNeeded();
      }),
    ];
  }

  /** Call this when the user returns to the app after a long absence. */
  refreshAfterAbsence(): void {
    this.isStale = true;
    void this.refreshIfNeeded();
  }

  /**
   * Refreshes the feed if it is visible, and stale or empty. Don't call this when the user follows somebody
   * while reading the feed, because older posts of that person would push the visible posts away.
   */
  async refreshIfNeeded(): Promise<void> {
    const { list } = this;
    const needsRefresh = this.isStale || list.empty;
    if (!this.isShown() || !list.loaded || !needsRefresh) return;
    // The server returns only posts of followed users, so send pending follows and blocks first.
    await this.mutationQueue.flush('follow', 'block');
    // Reset this before the request, because the user may follow or unfollow somebody until it is answered.
    this.isStale = false;
    const isRefreshed = await list.prependNew();
    if (!isRefreshed) this.isStale = true;
  }

  /** Blocking somebody also unfollows them. Unblocking doesn't follow them again. */
  private onRelationChanged(userId: number, { isFollowing = false }: { isFollowing?: boolean }): void {
    this.isStale = true;
    if (!isFollowing) this.onceUnfollowed.add(userId);
  }

  /**
   * Posts of an unfollowed user are hidden immediately, but stay in the loaded list. If the user follows that
   * person again, the posts reappear in the same place.
   */
  private isFollowed(postId: number): boolean {
    const { forward, post } = this.posts.entry(postId) ?? {};
    const userId = forward?.forwarderId ?? post?.authorId ?? 0;
    return !this.onceUnfollowed.has(userId) || this.posts.people.get(userId).isFollowing;
  }
}
