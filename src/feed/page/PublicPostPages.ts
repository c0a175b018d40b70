import { cachedReply } from '@/api/client/cachedReply';
import { isCacheablePage } from '@/api/client/feed';
import type { LocalCacheService } from '@/app/stores/LocalCacheService';
import { loadNonEmptyPage, type PostPage } from '../store/makePostList';
import type { PostStore } from '../store/PostStore';

/**
 * The cursor of the page with the newest posts. If the server returns it as the next cursor, there are no
 * older posts.
 */
const NEWEST = 0;
/** `loadEnoughPosts` loads pages until there are this many posts, but at most `MAX_PAGES` pages. */
const ENOUGH_POSTS = 15;
const MAX_PAGES = 3;
/**
 * The cached page contains only the cursor of the next page. This key stores the cursor of the page itself,
 * so that the app can request it again.
 */
const CACHED_PAGE_CURSOR_KEY = 'public_post_list_from';

export interface PublicPostSource {
  load: (cursor: number) => Promise<PostPage | undefined>;
  /** Stores the cursor of the cached page. */
  cache?: Pick<LocalCacheService, 'readMap' | 'cacheReplyJson'>;
}

/** The ids of the posts on a page. Undefined if the request has failed. The API client shows the error. */
export type PostIds = readonly number[] | undefined;

/**
 * Reads the server's public posts page by page, from the newest to the oldest. After a restart of the app,
 * reading continues where it ended.
 */
export class PublicPostPages {
  private nextCursor = NEWEST;

  constructor(
    private readonly posts: PostStore,
    private readonly source: PublicPostSource,
  ) {}

  /** Whether there are no older posts. Reading then continues with the newest page again. */
  get isAtEnd(): boolean {
    return this.nextCursor === NEWEST;
  }

  /** Returns the cached posts, and continues after them. Resolves to undefined if there are none to show. */
  async restore(): Promise<PostIds> {
    const cached = await cachedReply(() => this.source.load(NEWEST));
    if (!cached) return undefined;
    const list = this.posts.mergeCachedList(cached.list);
    return list.length > 0 ? this.continueAfter({ list, last: cached.last }) : undefined;
  }

  /**
   * Loads the page that `restore` has returned from the server, because its posts may have been changed or
   * deleted.
   */
  async refetchRestored(): Promise<PostIds> {
    const cursors = await this.source.cache?.readMap(CACHED_PAGE_CURSOR_KEY);
    return cursors?.last === this.nextCursor ? this.loadPageAt(Number(cursors.from)) : undefined;
  }

  /** Loads the newest page, and continues after it from now on. */
  startOver(): Promise<PostIds> {
    return this.loadPageAt(NEWEST);
  }

  /** Loads the newest page. Reading then continues where it was before. */
  async peekNewest(): Promise<PostIds> {
    const page = await this.load(NEWEST);
    return page && idsOf(page);
  }

  /** Loads the next page. The result is empty if there are no more posts. */
  async loadNextPage(): Promise<PostIds> {
    const page = await loadNonEmptyPage((cursor) => this.load(cursor), this.nextCursor);
    return page && this.continueAfter(page);
  }

  /**
   * Loads one or more pages, until there are enough posts to fill the screen. If a request fails, returns the
   * posts that were found before, or undefined if there are none.
   */
  async loadEnoughPosts(): Promise<PostIds> {
    const found: number[] = [];
    for (let pages = 0; pages < MAX_PAGES && found.length < ENOUGH_POSTS; pages++) {
      const startsOver = this.isAtEnd;
      const postIds = await this.loadPageAt(this.nextCursor);
      if (!postIds) return found.length > 0 ? found : undefined;
      found.push(...postIds);
      // If the last page brings no posts, the loop continues with the newest page.
      if (this.isAtEnd && (startsOver || found.length > 0)) break;
    }
    return found;
  }

  private async loadPageAt(cursor: number): Promise<PostIds> {
    const page = await this.load(cursor);
    return page && this.continueAfter(page);
  }

  private continueAfter(page: PostPage): readonly number[] {
    this.nextCursor = page.last;
    return idsOf(page);
  }

  private async load(cursor: number): Promise<PostPage | undefined> {
    try {
      const page = await this.posts.load(this.source.load(cursor));
      if (page && isCacheablePage(page)) this.storeCursors({ from: cursor, last: page.last });
      return page;
    } catch (error) {
      console.error(error);
      return undefined;
    }
  }

  private storeCursors(cursors: { from: number; last: number }): void {
    void this.source.cache?.cacheReplyJson(CACHED_PAGE_CURSOR_KEY, cursors);
  }
}

const idsOf = ({ list }: PostPage) => list.map(({ postId }) => postId);
