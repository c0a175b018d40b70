import { makeAutoObservable, observable } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { makePostList } from '../store/makePostList';
import type { PostStore } from '../store/PostStore';
import { postStoreOf } from '../store/postStoreOf';
import { PublicFeed } from './PublicFeed';

// The indexes of the feeds' tabs.
export const HOT = 0;
export const FOLLOW = 1;

/** The Posts tab of the app. It has a feed of all public posts and a feed of posts by followed users. */
export class CommunityController implements PageController {
  currentTab = HOT;
  /** Whether the hot feed is shown as a list instead of a waterfall. */
  listStyle: boolean;
  readonly hot: PublicFeed;
  readonly follow: PagedList<number>;
  /**
   * True if the user has been away for hours, or has followed, unfollowed or blocked somebody since `follow`
   * was loaded.
   */
  private isFollowStale = false;
  /** The ids of users who were unfollowed since the app started. */
  private readonly unfollowed = observable.set<number>();
  private readonly posts: PostStore;
  private readonly startedTabs = new Set<number>();

  constructor(private readonly services: Services) {
    const { cache, store } = services;
    const posts = postStoreOf(services);
    this.posts = posts;
    this.listStyle = store.getBool('community_list_style');
    this.hot = new PublicFeed(posts, { load: FeedPost.getListByPublic, cache });
    this.follow = makePostList(posts, {
      load: FeedPost.getListByFollow,
      includes: (postId) => this.isFollowed(postId),
      includesPublished: ({ placeId }) => placeId === 0,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { root, store, device } = this.services;
    if (!store.getBool('is_show_guid_feed')) root?.showGuide('feed');
    this.startTab(HOT);
    const mutationQueue = mutationQueueOf(this.services);
    return [
      device.lifecycle.refreshWhenOutdated(this.loadNewPosts),
      mutationQueue.subscribe('follow', this.onRelationChanged),
      mutationQueue.subscribe('block', this.onRelationChanged),
      // The user may open an empty follow feed before the server has processed their first follow.
      mutationQueue.onSettled('follow', () => this.follow.empty && this.refreshFollowIfStale()),
    ];
  }

  onVisible(): undefined {
    void this.refreshFollowIfStale();
  }

  selectTab(tab: number): void {
    this.currentTab = tab;
    if (tab === FOLLOW) void this.refreshFollowIfStale();
    this.startTab(tab);
  }

  /** Loads a tab when it is first shown. */
  private startTab(tab: number): void {
    if (this.startedTabs.has(tab)) return;
    this.startedTabs.add(tab);
    void (tab === HOT ? this.hot : this.follow).start();
  }

  toggleListStyle(): void {
    this.listStyle = !this.listStyle;
    this.services.store.setBool('community_list_style', this.listStyle);
  }

  /** Adds new posts on top without moving the visible ones. */
  private loadNewPosts(): void {
    void this.hot.prependNew();
    this.isFollowStale = true;
    void this.refreshFollowIfStale();
  }

  /** Blocking somebody also unfollows them. Unblocking doesn't follow them again. */
  private onRelationChanged(userId: number, { isFollowing = false }: { isFollowing?: boolean }): void {
    this.isFollowStale = true;
    if (!isFollowing) this.unfollowed.add(userId);
  }

  /**
   * Runs when the user opens the follow feed, but not when they follow somebody while reading it: that
   * person's older posts would push the visible ones away.
   */
  private async refreshFollowIfStale(): Promise<void> {
    const { currentTab, follow } = this;
    const isStale = this.isFollowStale || follow.empty;
    if (currentTab !== FOLLOW || !follow.loaded || !isStale) return;
    // The server selects the posts by the user's follows, so it must know the latest ones.
    await mutationQueueOf(this.services).flush('follow', 'block');
    this.isFollowStale = false;
    if (!(await follow.prependNew())) this.isFollowStale = true;
  }

  /**
   * Posts and forwards of unfollowed users are hidden at once, but stay in the loaded list. If the user
   * follows the person again, they reappear in the same place.
   */
  private isFollowed(postId: number): boolean {
    const { forward, post } = this.posts.entry(postId) ?? {};
    const userId = forward?.forwarderId ?? post?.authorId ?? 0;
    return !this.unfollowed.has(userId) || this.posts.people.get(userId).isFollowing;
  }
}
