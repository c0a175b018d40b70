import { makeAutoObservable, observable } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { makePostList } from '../store/makePostList';
import type { PostStore } from '../store/PostStore';
import { postStoreOf } from '../store/postStoreOf';

/** The posts and forwards of followed users. */
export class FollowFeed {
  readonly list: PagedList<number>;
  /**
   * True if the user has been away for hours, or has followed, unfollowed or blocked somebody since the list
   * was loaded.
   */
  private isStale = false;
  /** The ids of users who were unfollowed since the app started. */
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
      // Refreshes an empty feed when the server has processed a follow, because the user may have opened the
      // feed before that.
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
   * Call this when the user opens the feed, but not when they follow somebody while reading it: that person's
   * older posts would push the visible ones away. Does nothing while the feed isn't shown.
   */
  async refreshIfStale(): Promise<void> {
    const { list } = this;
    const needsRefresh = this.isStale || list.empty;
    if (!this.isShown() || !list.loaded || !needsRefresh) return;
    // The server selects the posts by the user's follows, so it must know the latest follows.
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
   * Posts and forwards of unfollowed users are hidden immediately, but stay in the loaded list. If the user
   * follows the person again, they reappear in the same place.
   */
  private isFollowed(postId: number): boolean {
    const { forward, post } = this.posts.entry(postId) ?? {};
    const userId = forward?.forwarderId ?? post?.authorId ?? 0;
    return !this.unfollowed.has(userId) || this.posts.people.get(userId).isFollowing;
  }
}
