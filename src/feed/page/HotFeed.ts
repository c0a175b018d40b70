import { makeAutoObservable, observable, runInAction, when } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import { FeedPost, isCacheablePage } from '@/api/client/feed';
import type { PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { LocalCacheService } from '@/app/stores/LocalCacheService';
import type { MoreState } from '@/ui_kit/lists/PagedList';
import type { RefreshableList } from '@/ui_kit/lists/RefreshListView';
import { loadNonEmptyPage, type PostPage } from '../store/makePostList';
import type { PostStore } from '../store/PostStore';

/**
 * Pulling down at the top loads pages until there are this many new posts, but at most `MAX_REQUESTS` pages.
 */
const MIN_NEW_POSTS = 15;
const MAX_REQUESTS = 3;
/** Slightly longer than the animation of new posts. */
const NEW_POSTS_ANIMATION_MS = 400;
/**
 * The cached page contains only the cursor of the next page. This key stores the cursor that requested it.
 */
const CACHED_PAGE_CURSOR_KEY = 'public_post_list_from';

/**
 * A feed of public posts, either all of them or those of a region. It has a single cursor: the next page is
 * added below when the user scrolls to the end, and above when they pull down at the top. After the last
 * page, the cursor returns to the newest posts. The cursor is stored, so that the next start of the app
 * continues from there.
 */
export class HotFeed implements RefreshableList {
  loaded = false;
  failed = false;
  more: MoreState = 'idle';
  /** Posts that were just added at the top and appear with an animation. */
  newIds: ReadonlySet<number> = new Set();
  private listed: number[] = [];
  private cursor = 0;

  constructor(
    private readonly posts: PostStore,
    /** Stores the cursor between runs of the app. */
    private readonly cache?: Pick<LocalCacheService, 'readMap' | 'cacheReplyJson'>,
    private readonly load: (last: number) => Promise<PostPage | undefined> = FeedPost.getListByPublic,
  ) {
    makeAutoObservable<this, 'listed'>(this, { listed: observable }, { autoBind: true, deep: false });
  }

  get items(): number[] {
    return this.listed.filter((postId) => !this.posts.isRemovedFromLists(postId));
  }

  get empty(): boolean {
    return this.loaded && this.items.length === 0;
  }

  /** Shows the cached page of the last visit, then adds the next posts above it. */
  async start(): Promise<void> {
    const cached = await cachedReply(() => this.load(0));
    const page = cached && { ...cached, list: this.posts.mergeCachedList(cached.list) };
    if (page?.list.length) {
      runInAction(() => {
        this.show(page);
        // Blocks `loadMore`, because revalidating replaces the list, including what `loadMore` adds.
        this.more = 'loading';
      });
      await this.revalidate(page);
    }
    // Animated posts are transparent at first. If they pushed cached ones away, the screen would be empty for
    // a moment.
    await this.addNextOnTop({ isAnimated: this.listed.length === 0 });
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

  /** Adds the newest posts on top. The cursor stays. */
  async prependNew(): Promise<void> {
    if (!this.loaded) return this.refresh();
    await this.loadNewest(({ list }) => this.prepend(list));
  }

  async loadMore(): Promise<void> {
    if (this.more === 'loading') return;
    this.more = 'loading';
    const page =
      this.cursor === 0 ? { list: [], last: 0 } : await loadNonEmptyPage(this.loadPage, this.cursor);
    runInAction(() => {
      if (page) this.listed.push(...this.idsNotListed(page.list));
      this.cursor = page?.last ?? this.cursor;
      this.more = !page ? 'failed' : page.list.length > 0 ? 'idle' : 'ended';
    });
  }

  private async addNextOnTop({ isAnimated }: { isAnimated: boolean }): Promise<void> {
    this.failed = false;
    if (this.more !== 'ended') this.more = 'loading';
    const found: PostPublicInfo[] = [];
    let page: PostPage | undefined;
    for (let requests = 0; requests < MAX_REQUESTS && found.length < MIN_NEW_POSTS; requests++) {
      const isNewestPage = this.cursor === 0;
      page = await this.loadNextPage();
      if (!page) break;
      found.push(...page.list);
      // If the end of the feed brings no more posts, the loop continues with the newest ones.
      const isLastPage = page.last === 0;
      if (isLastPage && (isNewestPage || found.length > 0)) break;
    }
    runInAction(() => {
      this.prepend(found, isAnimated);
      this.failed = !page && found.length === 0;
      this.loaded ||= !this.failed;
      this.more = 'idle';
    });
  }

  private async loadNewest(apply: (page: PostPage) => void): Promise<void> {
    while (this.more === 'loading') await when(() => this.more !== 'loading');
    const { more } = this;
    // Blocks `loadMore`: its page would leave a gap in the list if `apply` changes the cursor meanwhile.
    this.more = 'loading';
    this.failed = false;
    const page = await this.loadPage(0);
    runInAction(() => {
      this.more = more;
      this.failed = !page;
      if (page) apply(page);
    });
  }

  /** Requests the cached page again, because its posts may have been changed or deleted since. */
  private async revalidate(cached: PostPage): Promise<void> {
    const cursors = await this.cache?.readMap(CACHED_PAGE_CURSOR_KEY);
    if (cursors?.last !== cached.last) return;
    this.show((await this.loadPage(Number(cursors.from))) ?? cached);
  }

  private show({ list, last }: PostPage): void {
    this.listed = list.map(({ postId }) => postId);
    this.cursor = last;
    this.loaded = true;
  }

  private async loadNextPage(): Promise<PostPage | undefined> {
    const page = await this.loadPage(this.cursor);
    if (page) this.cursor = page.last;
    return page;
  }

  /** Resolves to undefined on failure. The API client has already shown an error then. */
  private async loadPage(from: number): Promise<PostPage | undefined> {
    try {
      const page = await this.posts.load(this.load(from));
      if (!page) return undefined;
      if (isCacheablePage(page))
        void this.cache?.cacheReplyJson(CACHED_PAGE_CURSOR_KEY, { from, last: page.last });
      return page;
    } catch (error) {
      console.error(error);
      return undefined;
    }
  }

  private prepend(list: readonly PostPublicInfo[], isAnimated = true): void {
    const newIds = this.idsNotListed(list);
    this.listed = [...newIds, ...this.listed];
    if (isAnimated) this.animate(newIds);
  }

  private idsNotListed(list: readonly PostPublicInfo[]): number[] {
    const listed = new Set(this.listed);
    return [...new Set(list.map(({ postId }) => postId))].filter((postId) => !listed.has(postId));
  }

  private animate(ids: readonly number[]): void {
    this.newIds = new Set(ids);
    setTimeout(() => runInAction(() => (this.newIds = new Set())), NEW_POSTS_ANIMATION_MS);
  }
}
