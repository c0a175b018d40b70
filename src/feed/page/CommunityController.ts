import { makeAutoObservable } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { postStoreOf } from '../store/postStoreOf';
import { FollowFeed } from './FollowFeed';
import { PublicFeed } from './PublicFeed';

// The indexes of the feeds' tabs.
export const HOT = 0;
export const FOLLOW = 1;

/**
 * The Posts tab of the app. The hot feed shows all public posts, and the follow feed shows the posts of
 * followed users.
 */
export class CommunityController implements PageController {
  currentTab = HOT;
  /** Whether the hot feed is shown as a list instead of a waterfall (tiles in two columns). */
  listStyle: boolean;
  readonly hot: PublicFeed;
  private readonly followFeed: FollowFeed;
  /** The tabs whose first page has been requested. */
  private readonly startedTabs = new Set<number>();

  constructor(private readonly services: Services) {
    const { cache, store } = services;
    this.listStyle = store.getBool('community_list_style');
    this.hot = new PublicFeed(postStoreOf(services), { load: FeedPost.getListByPublic, cache });
    this.followFeed = new FollowFeed(services, () => this.currentTab === FOLLOW);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get follow(): PagedList<number> {
    return this.followFeed.list;
  }

  ready(): Disposer[] {
    const { root, store, device } = this.services;
    if (!store.getBool('is_show_guid_feed')) root?.showGuide('feed');
    this.startTab(HOT);
    return [
      this.hot.watchPublished(),
      device.lifecycle.refreshWhenOutdated(this.loadNewPosts),
      ...this.followFeed.ready(),
    ];
  }

  /** The user may have followed somebody on another page. */
  onVisible(): undefined {
    void this.followFeed.refreshIfNeeded();
  }

  selectTab(tab: number): void {
    this.currentTab = tab;
    void this.followFeed.refreshIfNeeded();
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

  /** Adds new posts at the top of both feeds. */
  private loadNewPosts(): void {
    void this.hot.prependNew();
    this.followFeed.refreshAfterAbsence();
  }
}
