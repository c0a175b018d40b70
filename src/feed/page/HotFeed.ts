import { makeAutoObservable, observable, runInAction, when } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import { FeedPost, isCacheablePage } from '@/api/client/feed';
import type { PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { LocalCacheService } from '@/app/stores/LocalCacheService';
import type { MoreState } from '@/ui_kit/lists/PagedList';
import type { RefreshableList } from '@/ui_kit/lists/RefreshListView';
import { findPosts, type PostPage } from '../store/makePostList';
import type { PostStore } from '../store/PostStore';

/** A pull at the top asks until it has so many posts, but no more often than this. */
const ENOUGH = 15;
const REQUESTS = 3;
/** As long as a new post takes to rise into its place, and a little more. */
const NEW_FOR = 400;
/** The cached page holds the cursor after it; here is the one that it was asked with. */
const CACHED_FROM = 'public_post_list_from';

/**
 * Everybody's posts, or all of a region. There is one way through them, from a cursor that outlives the app: reading
 * on at the end adds what comes next below, a pull at the top puts it above. After the last post the way begins anew,
 * and what is new since then shows up.
 */
export class HotFeed implements RefreshableList {
  loaded = false;
  failed = false;
  more: MoreState = 'idle';
  /** Posts that have just come with a pull and may move into place. */
  newIds: ReadonlySet<number> = new Set();
  private listed: number[] = [];
  private cursor = 0;

  constructor(
    private readonly posts: PostStore,
    /** Keeps the way from one start of the app to the next. */
    private readonly cache?: Pick<LocalCacheService, 'readMap' | 'cacheReplyJson'>,
    private readonly load: (last: number) => Promise<PostPage | undefined> = FeedPost.getListByPublic,
  ) {
    makeAutoObservable<this, 'listed'>(this, { listed: observable }, { autoBind: true, deep: false });
  }

  get items(): number[] {
    return this.listed.filter((postId) => !this.posts.isHidden(postId));
  }

  get empty(): boolean {
    return this.loaded && this.items.length === 0;
  }

  /** Shows what the last visit left, then what comes after it. */
  async start(): Promise<void> {
    const cached = await cachedReply(() => this.load(0));
    const page = cached && { ...cached, list: this.posts.addCached(cached.list) };
    if (page?.list.length) {
      runInAction(() => {
        this.show(page);
        // Whoever is at the end already waits: what is renewed now would take the place of what came below it.
        this.more = 'loading';
      });
      await this.revalidate(page);
    }
    // Posts that rise into place would leave the screen empty for a moment where others stand already.
    await this.askForNew(this.listed.length === 0);
  }

  refresh(): Promise<void> {
    return this.askForNew(true);
  }

  /** From the newest on, in place of all that is listed, and of what is on its way. */
  async reload(): Promise<void> {
    await this.askNewest((page) => {
      this.show(page);
      this.more = 'idle';
    });
  }

  /** Puts the newest on top. The way goes on where it was, and so does whoever reads. */
  async prependNew(): Promise<void> {
    if (!this.loaded) return this.refresh();
    await this.askNewest(({ list }) => this.putOnTop(list));
  }

  async loadMore(): Promise<void> {
    if (this.more === 'loading') return;
    this.more = 'loading';
    const page = this.cursor === 0 ? { list: [], last: 0 } : await findPosts(this.loadPage, this.cursor);
    runInAction(() => {
      if (page) this.listed.push(...this.unlisted(page.list));
      this.cursor = page?.last ?? this.cursor;
      this.more = !page ? 'failed' : page.list.length > 0 ? 'idle' : 'ended';
    });
  }

  private async askForNew(rises: boolean): Promise<void> {
    this.failed = false;
    if (this.more !== 'ended') this.more = 'loading';
    const found: PostPublicInfo[] = [];
    let page: PostPage | undefined;
    for (let requests = 0; requests < REQUESTS && found.length < ENOUGH; requests++) {
      const isFirst = this.cursor === 0;
      page = await this.goOn();
      found.push(...(page?.list ?? []));
      // Whoever had read them all doesn't pull in vain: the way begins anew at once.
      if (!page || (page.last === 0 && (isFirst || found.length > 0))) break;
    }
    runInAction(() => {
      this.putOnTop(found, rises);
      this.failed = !page && found.length === 0;
      this.loaded ||= !this.failed;
      this.more = 'idle';
    });
  }

  private async askNewest(take: (page: PostPage) => void): Promise<void> {
    while (this.more === 'loading') await when(() => this.more !== 'loading');
    const { more } = this;
    // Whoever reads on at the end waits, or a stretch would be missing there.
    this.more = 'loading';
    this.failed = false;
    const page = await this.loadPage(0);
    runInAction(() => {
      this.more = more;
      this.failed = !page;
      if (page) take(page);
    });
  }

  /** The cached posts are asked for once more: they know nothing of later likes and deletions. */
  private async revalidate(cached: PostPage): Promise<void> {
    const cachedFrom = await this.cache?.readMap(CACHED_FROM);
    if (cachedFrom?.last !== cached.last) return;
    this.show((await this.loadPage(Number(cachedFrom.from))) ?? cached);
  }

  private show({ list, last }: PostPage): void {
    this.listed = list.map(({ postId }) => postId);
    this.cursor = last;
    this.loaded = true;
  }

  /** The next stretch of the way. */
  private async goOn(): Promise<PostPage | undefined> {
    const page = await this.loadPage(this.cursor);
    if (page) this.cursor = page.last;
    return page;
  }

  /** Nothing when it could not be had: whoever asked has told the user. */
  private async loadPage(from: number): Promise<PostPage | undefined> {
    try {
      const page = await this.posts.load(this.load(from));
      if (!page) return undefined;
      if (isCacheablePage(page)) void this.cache?.cacheReplyJson(CACHED_FROM, { from, last: page.last });
      return page;
    } catch (error) {
      console.error(error);
      return undefined;
    }
  }

  private putOnTop(list: readonly PostPublicInfo[], rises = true): void {
    const fresh = this.unlisted(list);
    this.listed = [...fresh, ...this.listed];
    if (rises) this.markNew(fresh);
  }

  private unlisted(list: readonly PostPublicInfo[]): number[] {
    const listed = new Set(this.listed);
    return [...new Set(list.map(({ postId }) => postId))].filter((postId) => !listed.has(postId));
  }

  private markNew(ids: readonly number[]): void {
    this.newIds = new Set(ids);
    setTimeout(() => runInAction(() => (this.newIds = new Set())), NEW_FOR);
  }
}
