import { makeAutoObservable, runInAction, when } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import { isCacheablePage } from '@/api/client/feed';
import type { PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { LocalCacheService } from '@/app/stores/LocalCacheService';
import type { MoreState } from '@/ui_kit/lists/PagedList';
import type { RefreshableList } from '@/ui_kit/lists/RefreshListView';
import { loadNonEmptyPage, type PostPage } from '../store/makePostList';
import type { PostStore } from '../store/PostStore';

/** A refresh loads pages until there are this many new posts, but at most `MAX_REQUESTS` pages. */
const MIN_NEW_POSTS = 15;
const MAX_REQUESTS = 3;
/** Slightly longer than the animation of new posts. */
const NEW_POSTS_ANIMATION_MS = 400;
/**
 * The cached page contains only the cursor of the next page. This key stores the cursor of the page itself,
 * so that the app can request it again.
 */
const CACHED_PAGE_CURSOR_KEY = 'public_post_list_from';

interface PublicFeedOptions {
  /** Loads the page at a cursor. The cursor of the first page is 0. */
  load: (cursor: number) => Promise<PostPage | undefined>;
  /** Keeps the cursor for the next start of the app. */
  cache?: Pick<LocalCacheService, 'readMap' | 'cacheReplyJson'>;
}

/**
 * A feed of public posts, either all of them or those of a region. It has a single cursor: the next page is
 * added below when the user scrolls to the end, and above when they pull down at the top. After the last
 * page, the cursor returns to the newest posts. The cursor is stored, so that the next start of the app
 * continues from there.
 */
export class PublicFeed implements RefreshableList {
  loaded = false;
  failed = false;
  more: MoreState = 'idle';
  /** Posts that were just added at the top and appear with an animation. */
  newIds: ReadonlySet<number> = new Set();
  /** The ids of all loaded posts, including hidden ones. */
  private loadedIds: readonly number[] = [];
  /** The cursor of the next page. 0 after the last page. */
  private cursor = 0;

  constructor(
    private readonly posts: PostStore,
    private readonly options: PublicFeedOptions,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get items(): number[] {
    return this.loadedIds.filter((postId) => !this.posts.isRemovedFromLists(postId));
  }

  /** At the top of the list, only animated posts push the visible ones down. */
  get holdsAtTop(): boolean {
    return this.newIds.size === 0;
  }

  get empty(): boolean {
    return this.loaded && this.items.length === 0;
  }

  /** Shows the cached page of the last visit, then adds the next posts above it. */
  async start(): Promise<void> {
    await this.restoreLastVisit();
    // Animated posts are transparent at first. If they pushed cached ones away, the screen would be empty for
    // a moment.
    await this.addNextOnTop({ isAnimated: this.loadedIds.length === 0 });
  }

  refresh(): Promise<void> {
    return this.addNextOnTop({ isAnimated: true });
  }

  /** Replaces the whole list with the newest page. */
  async reload(): Promise<void> {
    await this.loadNewest((page) => {
      this.show(page);
      this.more = 'idle';
    });
  }

  /** Adds the newest posts on top without moving the cursor. */
  async prependNew(): Promise<void> {
    if (!this.loaded) return this.refresh();
    await this.loadNewest(({ list }) => this.prepend(list, { isAnimated: true }));
  }

  async loadMore(): Promise<void> {
    if (this.more === 'loading') return;
    if (this.cursor === 0) {
      this.more = 'ended';
      return;
    }
    this.more = 'loading';
    const page = await loadNonEmptyPage(this.loadPage, this.cursor);
    runInAction(() => {
      if (!page) {
        this.more = 'failed';
        return;
      }
      this.loadedIds = [...this.loadedIds, ...this.newIdsIn(page.list)];
      this.cursor = page.last;
      this.more = page.list.length > 0 ? 'idle' : 'ended';
    });
  }

  private async restoreLastVisit(): Promise<void> {
    const cached = await cachedReply(() => this.options.load(0));
    if (!cached) return;
    const page = { ...cached, list: this.posts.mergeCachedList(cached.list) };
    if (page.list.length === 0) return;
    runInAction(() => {
      this.show(page);
      // Blocks `loadMore`: revalidating replaces the whole list, so the added posts would disappear again.
      this.more = 'loading';
    });
    await this.revalidate(page);
  }

  /** Requests the cached page again, because its posts may have been changed or deleted since. */
  private async revalidate(cached: PostPage): Promise<void> {
    const cursors = await this.options.cache?.readMap(CACHED_PAGE_CURSOR_KEY);
    if (cursors?.last !== cached.last) return;
    const page = await this.loadPage(Number(cursors.from));
    if (page) this.show(page);
  }

  private async addNextOnTop(options: { isAnimated: boolean }): Promise<void> {
    this.failed = false;
    if (this.more !== 'ended') this.more = 'loading';
    const nextPosts = await this.loadNextPosts();
    runInAction(() => {
      if (nextPosts) {
        this.prepend(nextPosts, options);
        this.loaded = true;
      }
      this.failed = !nextPosts;
      this.more = 'idle';
    });
  }

  /**
   * Loads one or more pages, starting at the cursor. Resolves to undefined if a request fails before any
   * posts were found.
   */
  private async loadNextPosts(): Promise<readonly PostPublicInfo[] | undefined> {
    const found: PostPublicInfo[] = [];
    for (let requests = 0; requests < MAX_REQUESTS && found.length < MIN_NEW_POSTS; requests++) {
      const isNewestPage = this.cursor === 0;
      const page = await this.loadPage(this.cursor);
      if (!page) return found.length > 0 ? found : undefined;
      this.cursor = page.last;
      found.push(...page.list);
      // If the feed ends without new posts, the loop continues with the newest page.
      const isLastPage = page.last === 0;
      if (isLastPage && (isNewestPage || found.length > 0)) break;
    }
    return found;
  }

  /** Requests the newest page and passes it to `apply`. */
  private async loadNewest(apply: (page: PostPage) => void): Promise<void> {
    while (this.more === 'loading') await when(() => this.more !== 'loading');
    const moreBefore = this.more;
    // Blocks `loadMore`: its page would leave a gap in the list if `apply` changes the cursor meanwhile.
    this.more = 'loading';
    this.failed = false;
    const page = await this.loadPage(0);
    runInAction(() => {
      this.more = moreBefore;
      this.failed = !page;
      if (page) apply(page);
    });
  }

  /** Resolves to undefined on failure. The API client has already shown an error then. */
  private async loadPage(cursor: number): Promise<PostPage | undefined> {
    try {
      const page = await this.posts.load(this.options.load(cursor));
      if (page && isCacheablePage(page)) {
        const cursors = { from: cursor, last: page.last };
        void this.options.cache?.cacheReplyJson(CACHED_PAGE_CURSOR_KEY, cursors);
      }
      return page;
    } catch (error) {
      console.error(error);
      return undefined;
    }
  }

  private show({ list, last }: PostPage): void {
    this.loadedIds = list.map(({ postId }) => postId);
    this.cursor = last;
    this.loaded = true;
  }

  private prepend(list: readonly PostPublicInfo[], { isAnimated }: { isAnimated: boolean }): void {
    const newIds = this.newIdsIn(list);
    this.loadedIds = [...newIds, ...this.loadedIds];
    if (isAnimated) this.animate(newIds);
  }

  private newIdsIn(list: readonly PostPublicInfo[]): number[] {
    const loadedIds = new Set(this.loadedIds);
    const ids = new Set(list.map(({ postId }) => postId));
    return [...ids].filter((postId) => !loadedIds.has(postId));
  }

  private animate(ids: readonly number[]): void {
    this.newIds = new Set(ids);
    setTimeout(() => runInAction(() => (this.newIds = new Set())), NEW_POSTS_ANIMATION_MS);
  }
}
