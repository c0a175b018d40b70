/*
 * Loads the posts of one region and keeps them up to date while the page is open. Loading starts
 * in `ready`, not in the constructor. The layout isn't held here: the getter reads it from the
 * store and `switchLayout` writes it back, so the choice outlives the page.
 */
import { makeAutoObservable } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { PublicFeed } from '@/feed/page/PublicFeed';
import { postStoreOf } from '@/feed/store/postStoreOf';

/** The page with all posts of a region. */
export class CityFeedController implements PageController {
  readonly posts: PublicFeed;

  constructor(
    private readonly services: Services,
    adminCode: string,
  ) {
    this.posts = new PublicFeed(postStoreOf(services), {
      load: (cursor) => FeedPost.getListByCodeAll(adminCode, cursor),
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { posts, services } = this;
    void posts.start();
    // Both subscriptions are returned, so that whoever opened the page can end them.
    return [posts.watchPublished(), services.device.lifecycle.refreshWhenOutdated(posts.prependNew)];
  }

  /** Whether the posts are shown as tiles in two columns instead of a list. */
  get isWaterfall(): boolean {
    return this.services.store.getBool('near_feed_grid_style');
  }

  switchLayout(): void {
    void this.services.store.setBool('near_feed_grid_style', !this.isWaterfall);
  }
}
