import { makeAutoObservable } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { makePostList } from '../store/makePostList';
import { postStoreOf } from '../store/postStoreOf';
import { HotFeed } from './HotFeed';

export const HOT = 0;
export const FOLLOW = 1;

/** The Posts tab: everybody's posts, and those of the people whom the user follows. */
export class CommunityController implements PageController {
  currentTab = HOT;
  /** Everybody's posts as a list in place of the waterfall. */
  listStyle: boolean;
  readonly hot: HotFeed;
  readonly follow: PagedList<number>;
  private readonly started = new Set<number>();

  constructor(private readonly services: Services) {
    const { cache, store } = services;
    const posts = postStoreOf(services);
    this.listStyle = store.getBool('community_list_style');
    this.hot = new HotFeed(posts, cache);
    this.follow = makePostList(posts, {
      load: FeedPost.getListByFollow,
      takes: ({ clubId }) => clubId === 0,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    const { root, store } = this.services;
    if (!store.getBool('is_show_guid_feed')) root?.showGuide('feed');
    this.start(HOT);
  }

  selectTab(tab: number): void {
    this.currentTab = tab;
    // Whoever found nobody's posts there may follow somebody by now.
    if (tab === FOLLOW && this.follow.empty) void this.follow.refresh();
    this.start(tab);
  }

  toggleListStyle(): void {
    this.listStyle = !this.listStyle;
    this.services.store.setBool('community_list_style', this.listStyle);
  }

  /** Each tab loads when it is first shown. */
  private start(tab: number): void {
    if (this.started.has(tab)) return;
    this.started.add(tab);
    void (tab === HOT ? this.hot : this.follow).start();
  }
}
