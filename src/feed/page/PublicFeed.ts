import { makeAutoObservable, reaction, runInAction, when } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import { isCacheablePage } from '@/api/client/feed';
import type { PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Disposer } from '@/app/navigation/Layer';
import type { LocalCacheService } from '@/app/stores/LocalCacheService';
import type { MoreState } from '@/ui_kit/lists/PagedList';
import type { RefreshableList } from '@/ui_kit/lists/RefreshListView';
import { loadNonEmptyPage, type PostPage } from '../store/makePostList';
import type { PostStore } from '../store/PostStore';

/**
 * The cursor of the page with the newest posts. If the server returns it as the next cursor, the feed has
 * ended.
 */
const NEWEST = 0;
/** A refresh loads pages until there are this many new posts, but at most `MAX_REQUESTS` pages. */
const MIN_NEW_POSTS = 15;
const MAX_REQUESTS = 3;
/** Slightly longer than the animation of new posts. */
const NEW_POSTS_ANIMATION_MS = 400;
/** A user who sees the cached posts for this long has probably started reading them. */
const READING_STARTS_MS = 1000;
/**
 * The cached page contains only the cursor of the next page. This key stores the cursor of the page itself,
 * so that the app can request it again.
 */
const CACHED_PAGE_CURSOR_KEY = 'public_post_list_from';

interface PublicFeedOptions {
  load: (cursor: number) => Promise<PostPage | undefined>;
  /** Stores the cursor for the next start of the app. */
  cache?: Pick<LocalCacheService, 'readMap' | 'cacheReplyJson'>;
}

/**
 * A feed of public posts, either all of them or those of a region.
 *
 * `refresh` and `loadMore` share one cursor: a refresh adds the next posts at the top, and loading more adds
 * them at the end. The cursor is stored, so that the next start of the app continues from there.
 */
export class PublicFeed implements RefreshableList {
  loaded = false;
  failed = false;
  /** Posts that were just added at the top and appear with an animation. */
  newIds: ReadonlySet<number> = new Set();
  /** The ids of all loaded posts, including hidden ones. */
  private loadedIds: readonly number[] = [];
  private nextCursor = NEWEST;
  /** The result of the last attempt to load a page at the end of the list. */
  private endState: Exclude<MoreState, 'loading'> = 'idle';
  private isLoading = false;
  private isReadingCachedPosts = false;
  private animationTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly posts: PostStore,
    private readonly options: PublicFeedOptions,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get items(): number[] {
    return this.loadedIds.filter((postId) => !this.posts.isRemovedFromLists(postId));
  }

  get more(): MoreState {
    // An ended list stays "ended" during a refresh, because otherwise the footer would flicker.
    return this.isLoading && this.endState !== 'ended' ? 'loading' : this.endState;
  }

  /**
   * Whether the visible posts stay in place when new posts are added above them. This is the case if the user
   * has already started to read the cached posts, unless the new posts appear with an animation.
   */
  get holdsAtTop(): boolean {
    return this.isReadingCachedPosts && this.newIds.size === 0;
  }

  get empty(): boolean {
    return this.loaded && this.items.length === 0;
  }

  /** Shows the cached posts first, and then adds more posts above them. */
  async start(): Promise<void> {
    await this.loadExclusively(async () => {
      await this.restoreLastVisit();
      // Animates the new posts only if there are no cached ones. Animated posts are transparent at first: if
      // they pushed the cached posts away, the screen would be empty for a moment.
      await this.addNextOnTop({ isAnimated: this.loadedIds.length === 0 });
    });
  }

  /** Loads more posts and adds them at the top. */
  refresh(): Promise<void> {
    return this.loadExclusively(() => this.addNextOnTop({ isAnimated: true }));
  }

  /** Replaces the whole list with the newest page. */
  async reload(): Promise<void> {
    await this.loadExclusively(async () => {
      const page = await this.loadNewest();
      if (page) this.show(page);
    });
  }

  /** Adds the newest posts on top without moving the cursor. */
  async prependNew(): Promise<void> {
    if (!this.loaded) return this.refresh();
    await this.loadExclusively(async () => {
      const page = await this.loadNewest();
      if (page) this.prepend(page.list, { isAnimated: true });
    });
  }

  /**
   * Loads the newest posts whenever the user has published a post, because only the server knows whether the
   * post belongs to this feed. Ignores forwards, which never appear in public feeds.
   */
  watchPublished(): Disposer {
    return reaction(() => this.posts.published.findLast(({ isForward }) => !isForward), this.prependNew);
  }

  /** Adds the next page at the end. */
  async loadMore(): Promise<void> {
    if (this.isLoading) return;
    if (this.nextCursor === NEWEST) this.endState = 'ended';
    else await this.loadExclusively(this.appendNextPage);
  }

  /**
   * Runs only one load at a time. Otherwise, two loads would continue from the same cursor, or leave a gap in
   * the list.
   */
  private async loadExclusively(load: () => Promise<void>): Promise<void> {
    // Check again after each wait, because another waiting call may have continued first.
    while (this.isLoading) await when(() => !this.isLoading);
    this.setLoading(true);
    await load().finally(() => this.setLoading(false));
  }

  private setLoading(isLoading: boolean): void {
    this.isLoading = isLoading;
  }

  private async appendNextPage(): Promise<void> {
    const page = await loadNonEmptyPage(this.loadPage, this.nextCursor);
    runInAction(() => {
      if (!page) {
        this.endState = 'failed';
        return;
      }
      this.loadedIds = [...this.loadedIds, ...this.withoutLoaded(page.list)];
      this.nextCursor = page.last;
      this.endState = page.list.length > 0 ? 'idle' : 'ended';
    });
  }

  private async restoreLastVisit(): Promise<void> {
    const cached = await cachedReply(() => this.options.load(NEWEST));
    if (!cached) return;
    const page = { ...cached, list: this.posts.mergeCachedList(cached.list) };
    if (page.list.length === 0) return;
    this.show(page);
    setTimeout(this.startReading, READING_STARTS_MS);
    await this.revalidate(page);
  }

  private startReading(): void {
    this.isReadingCachedPosts = true;
  }

  /** Loads the cached page from the server again, because its posts may have been changed or deleted. */
  private async revalidate(cached: PostPage): Promise<void> {
    const cursors = await this.options.cache?.readMap(CACHED_PAGE_CURSOR_KEY);
    if (cursors?.last !== cached.last) return;
    const page = await this.loadPage(Number(cursors.from));
    if (page) this.show(page);
  }

  private async addNextOnTop(options: { isAnimated: boolean }): Promise<void> {
    this.failed = false;
    const nextPosts = await this.loadNextPosts();
    runInAction(() => {
      if (nextPosts) {
        this.prepend(nextPosts, options);
        this.loaded = true;
      }
      this.failed = !nextPosts;
      this.endState = 'idle';
    });
  }

  /**
   * Loads one or more pages, starting at the cursor. Resolves to undefined if a request fails before any
   * posts were found.
   */
  private async loadNextPosts(): Promise<readonly PostPublicInfo[] | undefined> {
    const found: PostPublicInfo[] = [];
    for (let requests = 0; requests < MAX_REQUESTS && found.length < MIN_NEW_POSTS; requests++) {
      const isNewestPage = this.nextCursor === NEWEST;
      const page = await this.loadPage(this.nextCursor);
      if (!page) return found.length > 0 ? found : undefined;
      this.nextCursor = page.last;
      found.push(...page.list);
      // If the feed ends without new posts, the loop continues with the newest page.
      const isLastPage = page.last === NEWEST;
      if (isLastPage && (isNewestPage || found.length > 0)) break;
    }
    return found;
  }

  private async loadNewest(): Promise<PostPage | undefined> {
    this.failed = false;
    const page = await this.loadPage(NEWEST);
    runInAction(() => {
      this.failed = !page;
    });
    return page;
  }

  /** Resolves to undefined if the request fails. The API client shows the error. */
  private async loadPage(cursor: number): Promise<PostPage | undefined> {
    try {
      const page = await this.posts.load(this.options.load(cursor));
      if (page && isCacheablePage(page)) this.storeCursors({ from: cursor, last: page.last });
      return page;
    } catch (error) {
      console.error(error);
      return undefined;
    }
  }

  private storeCursors(cursors: { from: number; last: number }): void {
    void this.options.cache?.cacheReplyJson(CACHED_PAGE_CURSOR_KEY, cursors);
  }

  private show({ list, last }: PostPage): void {
    this.loadedIds = list.map(({ postId }) => postId);
    this.nextCursor = last;
    this.endState = 'idle';
    this.loaded = true;
  }

  private prepend(list: readonly PostPublicInfo[], { isAnimated }: { isAnimated: boolean }): void {
    const addedIds = this.withoutLoaded(list);
    this.loadedIds = [...addedIds, ...this.loadedIds];
    if (isAnimated) this.animate(addedIds);
  }

  /** Returns the ids of the posts that the feed doesn't contain yet. */
  private withoutLoaded(list: readonly PostPublicInfo[]): number[] {
    const loadedIds = new Set(this.loadedIds);
    const ids = new Set(list.map(({ postId }) => postId));
    return [...ids].filter((postId) => !loadedIds.has(postId));
  }

  private animate(ids: readonly number[]): void {
    clearTimeout(this.animationTimer);
    this.newIds = new Set(ids);
    this.animationTimer = setTimeout(this.endAnimation, NEW_POSTS_ANIMATION_MS);
  }

  private endAnimation(): void {
    this.newIds = new Set();
  }
}
