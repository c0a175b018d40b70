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
   * True if the user has been away for hours, or has followed, unfollowed or blocked somebody since the list
   * was loaded.
   */
  private isStale = false;
  /** The ids of people whom the user has unfollowed since the app started. */
  private readonly unfollowed = observable.set<number>();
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
        if (this.list.empty) void this.refreshIfStale();
      }),
    ];
  }

  /** Call this when the user returns to the app after several hours. */
  refreshAfterAbsence(): void {
    this.isStale = true;
    void this.refreshIfStale();
  }

  /**
   * Refreshes the feed if it is outdated and visible. Don't call this when the user follows somebody while
   * reading the feed, because older posts of that person would push the visible posts away.
   */
  async refreshIfStale(): Promise<void> {
    const { list } = this;
    const needsRefresh = this.isStale || list.empty;
    if (!this.isShown() || !list.loaded || !needsRefresh) return;
    // The server returns only posts of followed users, so send pending follows and blocks first.
    await this.mutationQueue.flush('follow', 'block');
    this.isStale = false;
    if (!(await list.prependNew())) this.isStale = true;
  }

  /** Blocking somebody also unfollows them. Unblocking doesn't follow them again. */
  private onRelationChanged(userId: number, { isFollowing = false }: { isFollowing?: boolean }): void {
    this.isStale = true;
    if (!isFollowing) this.unfollowed.add(userId);
  }

  /**
   * Posts of an unfollowed user are hidden immediately, but stay in the loaded list. If the user follows that
   * person again, the posts reappear in the same place.
   */
  private isFollowed(postId: number): boolean {
    const { forward, post } = this.posts.entry(postId) ?? {};
    const userId = forward?.forwarderId ?? post?.authorId ?? 0;
    return !this.unfollowed.has(userId) || this.posts.people.get(userId).isFollowing;
  }
}
