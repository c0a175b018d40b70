import { makeAutoObservable } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import type { Disposer } from '@/app/navigation/Layer';
import type { PageProps } from '@/app/navigation/routeTable';
import type { Services } from '@/app/services';
import { makePostList } from '@/feed/store/makePostList';
import { postStoreOf } from '@/feed/store/postStoreOf';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { authorPosts, updateAfterFollow } from './authorPosts';

const LIKES_PAGE_SIZE = 10;

/** The controller of the page with all posts of a user and, unless the user hides them, their liked posts. */
export class UserPostsController {
  private selected = 0;
  readonly posts: PagedList<number>;
  readonly likes: PagedList<number>;

  constructor(
    private readonly services: Services,
    private readonly opened: PageProps<'/user_user_post'>,
  ) {
    this.posts = authorPosts(services, opened);
    this.likes = makePostList(postStoreOf(services), {
      load: (last) => FeedPost.getListByLike(LIKES_PAGE_SIZE, opened.userId, last),
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** The tab with liked posts is hidden while it's empty. */
  get hasLikes(): boolean {
    return !this.opened.hidesLikes && this.likes.items.length > 0;
  }

  /** The index of the selected tab. Falls back to the first tab when the one with liked posts disappears. */
  get tab(): number {
    return this.hasLikes ? this.selected : 0;
  }

  ready(): Disposer[] {
    void this.posts.start();
    if (!this.opened.hidesLikes) void this.likes.start();
    return [
      updateAfterFollow(this.services, this.opened, this.posts),
      this.services.device.lifecycle.refreshWhenOutdated(this.posts.prependNew),
    ];
  }

  select(tab: number): void {
    this.selected = tab;
  }
}
