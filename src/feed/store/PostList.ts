import { makeAutoObservable, runInAction } from 'mobx';
import { keptReply } from '@/api/client/callApi';
import type { GetListByPublicReply } from '@/api/schema/gen/feed/v1/feed_pb';
import { type MoreState, PagedList } from '@/ui_kit/lists/PagedList';
import type { RefreshableList } from '@/ui_kit/lists/RefreshListView';
import type { PostStore, Published } from './PostStore';

/** What all requests for posts answer. */
export type PostPage = Pick<GetListByPublicReply, 'last' | 'list'>;

export interface PostListOptions {
  /** The page at a cursor, 0 for the first: `(last) => FeedPost.getListByUser(userId, last)`. */
  load: (last: number) => Promise<PostPage | undefined>;
  /** Leaves out posts that don't belong here any more: unliked ones from the liked posts. */
  keeps?: (postId: number) => boolean;
  /** Which of the user's new posts belong here. */
  takes?: (post: Published) => boolean;
}

/** The server may have nothing to say about one stretch of a list and more after it. */
const EMPTY_PAGES = 2;

/** Any list of posts that is read from the newest to the oldest. It holds ids: the posts are the store's. */
export class PostList implements RefreshableList {
  private readonly pages: PagedList<number>;
  /** So many of the user's new posts the server had before it gave the first page. */
  private known = 0;

  constructor(
    private readonly posts: PostStore,
    private readonly options: PostListOptions,
  ) {
    this.pages = new PagedList({
      load: (last = 0) => this.loadPage(last),
      cached: () => this.readCache(),
      key: (postId) => postId,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get ids(): number[] {
    const { keeps = () => true } = this.options;
    // The server may have listed some of the user's new posts already.
    return [...new Set([...this.newest, ...this.pages.items])].filter(
      (postId) => !this.posts.isHidden(postId) && keeps(postId),
    );
  }

  get loaded(): boolean {
    return this.pages.loaded;
  }

  get failed(): boolean {
    return this.pages.failed;
  }

  get more(): MoreState {
    return this.pages.more;
  }

  get empty(): boolean {
    return this.loaded && this.ids.length === 0;
  }

  start(): Promise<void> {
    return this.pages.start();
  }

  restore(): Promise<void> {
    return this.pages.restore();
  }

  refresh(): Promise<boolean> {
    return this.pages.refresh();
  }

  loadMore(): Promise<void> {
    return this.pages.loadMore();
  }

  private get newest(): number[] {
    const { takes } = this.options;
    if (!takes) return [];
    const published = this.posts.published.slice(this.known).filter(takes);
    return published.map(({ postId }) => postId).reverse();
  }

  private async loadPage(last: number) {
    const published = this.posts.published.length;
    const page = await this.findPage(last);
    if (page && last === 0) runInAction(() => (this.known = published));
    return page;
  }

  private async findPage(last: number) {
    let cursor = last;
    for (let asked = 1; ; asked++) {
      const page = await this.posts.load(this.options.load(cursor));
      if (!page) return undefined;
      cursor = page.last;
      const isEnd = cursor === 0 || (page.list.length === 0 && asked === EMPTY_PAGES);
      if (isEnd || page.list.length > 0) {
        return { items: page.list.map(({ postId }) => postId), next: isEnd ? undefined : cursor };
      }
    }
  }

  private async readCache() {
    const page = await keptReply(() => this.options.load(0));
    return page && this.posts.addCached(page.list).map(({ postId }) => postId);
  }
}
