import { makeAutoObservable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';

export interface Page<Item, Cursor> {
  items: readonly Item[];
  /** The cursor of the next page. Undefined on the last page. */
  nextCursor?: Cursor;
}

export interface PagedListOptions<Item, Cursor> {
  /** Loads the page at a cursor, or the first page. Resolves to undefined on failure, after showing an error. */
  load: (cursor: Cursor | undefined) => Promise<Page<Item, Cursor> | undefined>;
  /** Returns the first page of the last visit. It is shown until the new one arrives. */
  cached?: () => Promise<readonly Item[] | undefined> | readonly Item[] | undefined;
  /** Identifies an item. New items shift the pages, so the next page may repeat some. These are dropped. */
  key?: (item: Item) => unknown;
  /** Derives the visible items from the loaded ones, for example by removing hidden and adding local ones. */
  select?(received: readonly Item[]): readonly Item[];
}

/**
 * Creates the options of a `PagedList` from an API call and a function that reads its reply. If the API client caches
 * the call, the list starts with the cached first page:
 * `new PagedList({ ...pagedListOptions((last = 0) => SnsLike.getLikedList(last), readPage), key })`
 */
export function pagedListOptions<Reply, Item, Cursor = number>(
  request: (cursor: Cursor | undefined) => Promise<Reply | undefined>,
  read: (reply: Reply, cursor: Cursor | undefined, requestedAt: number) => Page<Item, Cursor>,
): Pick<PagedListOptions<Item, Cursor>, 'load' | 'cached'> {
  return {
    async load(cursor) {
      const requestedAt = nextTimestamp();
      const reply = await request(cursor);
      return reply && read(reply, cursor, requestedAt);
    },
    async cached() {
      const cached = await cachedReply(() => request(undefined));
      return cached && read(cached, undefined, FROM_CACHE).items;
    },
  };
}

/**
 * `prependNew` loads at most this many pages to reach the items that are already shown. New items can fill more than
 * one page, or appear between the old ones, for example the earlier posts of a newly followed user.
 */
const MAX_NEW_PAGES = 3;
/** At most this many of the loaded pages are refetched. Items further down stay as they are. */
const MAX_REFETCHED_PAGES = 10;

export type MoreState = 'idle' | 'loading' | 'ended' | 'failed';

/** A list that loads page by page. Responses to requests from before the latest refresh are ignored. */
export class PagedList<Item, Cursor = number> {
  /** False until the first page arrives, from the cache or the server. The list shows a skeleton until then. */
  loaded = false;
  /** Whether the latest refresh failed. If nothing is loaded either, the list shows a retry button. */
  failed = false;
  /** State of the next page. Also 'loading' during a refresh, because the next page needs the refreshed cursor. */
  more: MoreState = 'idle';
  private received: readonly Item[] = [];
  private nextCursor?: Cursor;
  /** False while only cached items are shown: the cache holds no cursor. */
  private isCursorKnown = false;
  /** Increases with every refresh. Responses to requests of an earlier generation are ignored. */
  private generation = 0;
  private firstPageRequest?: Promise<boolean> = undefined;
  private queuedPrepend?: Promise<boolean> = undefined;

  constructor(private readonly options: PagedListOptions<Item, Cursor>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get items(): readonly Item[] {
    const { select = (received) => received } = this.options;
    return select(this.received);
  }

  /** True only once the last page is loaded: if all items so far are hidden, the next page may have visible ones. */
  get empty(): boolean {
    return this.loaded && this.items.length === 0 && this.more === 'ended';
  }

  /** Loads the first page, and shows the cached one until it arrives. */
  async start(): Promise<void> {
    const refreshed = this.refresh();
    await this.restore();
    await refreshed;
  }

  /** Shows the cached first page without a request, for a list that isn't visible yet. */
  async restore(): Promise<void> {
    const cached = await this.options.cached?.();
    runInAction(() => {
      if (this.loaded || !cached?.length) return;
      this.received = cached;
      this.loaded = true;
    });
  }

  /** Replaces the list with a fresh first page. */
  refresh(): Promise<boolean> {
    return this.replace(this.loadPage(undefined));
  }

  /** Refetches all loaded pages and replaces them in one step, so that the scroll position stays. */
  refetchLoaded(): Promise<boolean> {
    const { length } = this.received;
    const isWhole = ({ items, nextCursor }: Page<Item, Cursor>) =>
      items.length >= length || nextCursor === undefined;
    const response = this.loadPagesUntil(isWhole, MAX_REFETCHED_PAGES);
    return this.replace(response.then((page) => (page && !isWhole(page) ? this.withOlderItems(page) : page)));
  }

  private withOlderItems({ items }: Page<Item, Cursor>): Page<Item, Cursor> {
    const rest = this.without(this.received.slice(items.length), items);
    return { items: [...items, ...rest], nextCursor: this.nextCursor };
  }

  private replace(response: Promise<Page<Item, Cursor> | undefined>): Promise<boolean> {
    const generation = ++this.generation;
    // An ended list stays 'ended' during the request: its footer and its empty placeholder would flicker otherwise.
    if (this.more !== 'ended') this.more = 'loading';
    return this.trackFirstPage((page) => {
      if (generation !== this.generation) return false;
      if (page) this.show(page);
      else this.more = this.isCursorKnown ? this.idleOrEnded : 'failed';
      return true;
    }, response);
  }

  /** Clears the list, then loads it for a changed query. */
  reset(): Promise<boolean> {
    this.received = [];
    this.loaded = false;
    this.isCursorKnown = false;
    return this.refresh();
  }

  /** Adds new items on top and keeps the loaded ones. Calls during a pending request share one request after it. */
  prependNew(): Promise<boolean> {
    if (this.firstPageRequest) {
      this.queuedPrepend ??= this.firstPageRequest.then(() => {
        this.queuedPrepend = undefined;
        return this.prependNew();
      });
      return this.queuedPrepend;
    }
    if (!this.isCursorKnown) return this.refresh();
    const { generation } = this;
    return this.trackFirstPage(
      (page) => {
        if (generation !== this.generation) return false;
        if (page) this.prepend(page);
        return true;
      },
      this.loadPagesUntil(this.connectsToLoaded, MAX_NEW_PAGES),
    );
  }

  async loadMore(): Promise<void> {
    if (this.more === 'ended' || this.more === 'loading') return;
    if (!this.isCursorKnown) {
      await this.refresh();
      return;
    }
    const { generation } = this;
    this.more = 'loading';
    const page = await this.loadPage(this.nextCursor);
    if (generation !== this.generation) return;
    runInAction(() => {
      if (page) this.show({ ...page, items: [...this.received, ...this.without(page.items, this.received)] });
      else this.more = 'failed';
    });
  }

  remove(item: Item): void {
    this.received = this.received.filter((other) => other !== item);
  }

  /** Tracks a request for the first page. `apply` returns false if the page is outdated. */
  private trackFirstPage(
    apply: (page: Page<Item, Cursor> | undefined) => boolean,
    response: Promise<Page<Item, Cursor> | undefined>,
  ): Promise<boolean> {
    this.failed = false;
    const request = response.then((page) =>
      runInAction(() => {
        if (this.firstPageRequest === request) this.firstPageRequest = undefined;
        if (!apply(page)) return false;
        this.failed = !page;
        return page !== undefined;
      }),
    );
    this.firstPageRequest = request;
    return request;
  }

  /**
   * Loads and merges pages until `isEnough`. Resolves to undefined if one fails, so that the list keeps its items.
   */
  private async loadPagesUntil(
    isEnough: (page: Page<Item, Cursor>) => boolean,
    maxPages: number,
  ): Promise<Page<Item, Cursor> | undefined> {
    let page = await this.loadPage(undefined);
    for (let pages = 1; pages < maxPages; pages++) {
      if (page?.nextCursor === undefined || isEnough(page)) break;
      const further = await this.loadPage(page.nextCursor);
      if (!further) return undefined;
      page = { ...further, items: [...page.items, ...this.without(further.items, page.items)] };
    }
    return page;
  }

  /** Whether a new page connects to the loaded items: it ends with one of them, or contains the last one. */
  private connectsToLoaded(page: Page<Item, Cursor>): boolean {
    return this.indexOfEnd(page) >= 0 || this.without(this.received.slice(-1), page.items).length === 0;
  }

  /** The index of a page's last item among the loaded ones, or -1. */
  private indexOfEnd({ items }: Page<Item, Cursor>): number {
    return this.received.map(this.keyOf).indexOf(items.map(this.keyOf).at(-1));
  }

  private prepend(page: Page<Item, Cursor>): void {
    const end = this.indexOfEnd(page);
    const older = this.without(this.received.slice(end + 1), page.items);
    // An ended list may have more pages now, for example with posts of a newly followed user. Use the new cursor
    // then.
    const keepsCursor = older.length > 0 || this.more !== 'ended';
    if (end >= 0 && keepsCursor) {
      this.received = [...page.items, ...older];
      return;
    }
    // Start over from the new page, and ignore a pending `loadMore`, which would continue the old list.
    this.generation++;
    this.show(page);
  }

  private async loadPage(cursor: Cursor | undefined) {
    try {
      return await this.options.load(cursor);
    } catch (error) {
      console.error(error);
      return undefined;
    }
  }

  private show({ items, nextCursor }: Page<Item, Cursor>): void {
    this.received = items;
    this.loaded = true;
    this.nextCursor = nextCursor;
    this.isCursorKnown = true;
    this.more = this.idleOrEnded;
  }

  private get idleOrEnded(): MoreState {
    return this.nextCursor === undefined ? 'ended' : 'idle';
  }

  private without(items: readonly Item[], known: readonly Item[]): readonly Item[] {
    const keys = new Set(known.map(this.keyOf));
    return items.filter((item) => !keys.has(this.keyOf(item)));
  }

  private keyOf(item: Item): unknown {
    return this.options.key ? this.options.key(item) : item;
  }
}
