import { makeAutoObservable, runInAction } from 'mobx';
import { type Page, PageFetcher } from './PageFetcher';

export interface PagedListOptions<Item, Cursor> {
  /**
   * Loads the page at `cursor`, or the first page if `cursor` is undefined. On failure, shows an error and
   * resolves to undefined.
   */
  load: (cursor: Cursor | undefined) => Promise<Page<Item, Cursor> | undefined>;
  /** Returns the cached first page, which is shown until the server has answered. */
  cached?: () => Promise<readonly Item[] | undefined> | readonly Item[] | undefined;
  /** Returns an item's unique key. If several pages contain the same item, the list shows it only once. */
  key?: (item: Item) => unknown;
  /**
   * Returns the items to show. This function can hide received items or add items that the server hasn't
   * listed yet.
   */
  select?(received: readonly Item[]): readonly Item[];
}

/**
 * `prependNew` loads at most this many pages. If they don't reach the items that are already shown, they
 * replace the list.
 */
const MAX_NEW_PAGES = 3;
/** `refetchLoaded` loads at most this many pages. Items further down stay as they are. */
const MAX_REFETCHED_PAGES = 10;

export type MoreState = 'idle' | 'loading' | 'ended' | 'failed';

/** The items that a list shows, and the cursor of the page after them. */
interface Content<Item, Cursor> extends Page<Item, Cursor> {
  /** The cache contains no cursor, so `loadMore` has to start with the first page. */
  isCached?: boolean;
}

/**
 * A list that loads page by page. Responses to requests that were sent before the latest refresh are ignored.
 */
export class PagedList<Item, Cursor = number> {
  /** Whether the latest refresh failed. If nothing is loaded yet, the list shows a retry button. */
  failed = false;
  /** Undefined until the first page has arrived from the cache or the server. */
  private content?: Content<Item, Cursor> = undefined;
  /** This is also "loading" during a refresh, so that `loadMore` doesn't use the old cursor. */
  private nextPage: Exclude<MoreState, 'ended'> = 'idle';
  /** Increases with every refresh. Responses to requests of an earlier generation are ignored. */
  private generation = 0;
  private firstPageRequest?: Promise<boolean> = undefined;
  private queuedPrepend?: Promise<boolean> = undefined;
  private readonly pages: PageFetcher<Item, Cursor>;

  constructor(private readonly options: PagedListOptions<Item, Cursor>) {
    this.pages = new PageFetcher(options.load, options.key ?? ((item) => item));
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get items(): readonly Item[] {
    const { select = (received) => received } = this.options;
    return select(this.received);
  }

  /** Whether there is anything to show, even if it is an empty page. Until then, a skeleton is shown. */
  get loaded(): boolean {
    return this.content !== undefined;
  }

  /** The state of the next page. */
  get more(): MoreState {
    const isLastPageLoaded = this.isCursorKnown && this.content?.nextCursor === undefined;
    return isLastPageLoaded ? 'ended' : this.nextPage;
  }

  /**
   * Whether the list has no visible items. Stays false until the last page is loaded, because the next page
   * may contain visible items.
   */
  get empty(): boolean {
    return this.loaded && this.items.length === 0 && this.more === 'ended';
  }

  private get received(): readonly Item[] {
    return this.content?.items ?? [];
  }

  private get isCursorKnown(): boolean {
    return this.content !== undefined && !this.content.isCached;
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
      if (!this.loaded && cached?.length) this.content = { items: cached, isCached: true };
    });
  }

  /** Replaces the list with a fresh first page. */
  refresh(): Promise<boolean> {
    return this.replace(this.pages.fetch());
  }

  /** Refetches all loaded pages and replaces them in one step, so that the scroll position doesn't change. */
  refetchLoaded(): Promise<boolean> {
    return this.replace(this.fetchLoadedPages());
  }

  private async fetchLoadedPages(): Promise<Page<Item, Cursor> | undefined> {
    const { length } = this.received;
    const isComplete = ({ items, nextCursor }: Page<Item, Cursor>) =>
      items.length >= length || nextCursor === undefined;
    const page = await this.pages.fetchUntil(isComplete, MAX_REFETCHED_PAGES);
    if (!page || isComplete(page)) return page;
    const remaining = this.pages.without(this.received.slice(page.items.length), page.items);
    return { items: [...page.items, ...remaining], nextCursor: this.content?.nextCursor };
  }

  private replace(response: Promise<Page<Item, Cursor> | undefined>): Promise<boolean> {
    this.generation++;
    this.nextPage = 'loading';
    return this.applyFirstPage(response, (page) => {
      if (page) this.show(page);
      else this.nextPage = this.isCursorKnown ? 'idle' : 'failed';
    });
  }

  /** Clears the list, then loads it for a changed query. */
  reset(): Promise<boolean> {
    this.content = undefined;
    return this.refresh();
  }

  /**
   * Adds new items on top and keeps the loaded ones. While a request is pending, all further calls share one
   * follow-up request.
   */
  prependNew(): Promise<boolean> {
    if (this.firstPageRequest) {
      this.queuedPrepend ??= this.firstPageRequest.then(() => {
        this.queuedPrepend = undefined;
        return this.prependNew();
      });
      return this.queuedPrepend;
    }
    if (!this.isCursorKnown) return this.refresh();
    const response = this.pages.fetchUntil(this.connectsToLoaded, MAX_NEW_PAGES);
    return this.applyFirstPage(response, (page) => {
      if (page) this.prepend(page);
    });
  }

  async loadMore(): Promise<void> {
    if (this.more === 'ended' || this.more === 'loading') return;
    if (!this.isCursorKnown) {
      await this.refresh();
      return;
    }
    const { generation } = this;
    this.nextPage = 'loading';
    const page = await this.pages.fetch(this.content?.nextCursor);
    if (generation !== this.generation) return;
    runInAction(() => {
      if (page) this.show(this.pages.join(this.received, page));
      else this.nextPage = 'failed';
    });
  }

  remove(item: Item): void {
    this.showItems(this.received.filter((other) => other !== item));
  }

  /**
   * Calls `apply` with the first page, or with undefined if the request fails. Ignores the response if the
   * list has been refreshed since. Resolves to whether the list shows the page.
   */
  private applyFirstPage(
    response: Promise<Page<Item, Cursor> | undefined>,
    apply: (page: Page<Item, Cursor> | undefined) => void,
  ): Promise<boolean> {
    const { generation } = this;
    this.failed = false;
    const request = response.then((page) =>
      runInAction(() => {
        if (this.firstPageRequest === request) this.firstPageRequest = undefined;
        if (generation !== this.generation) return false;
        apply(page);
        this.failed = !page;
        return page !== undefined;
      }),
    );
    this.firstPageRequest = request;
    return request;
  }

  /** Whether there is no gap between a new page and the loaded items below it. */
  private connectsToLoaded(page: Page<Item, Cursor>): boolean {
    const containsLastLoaded = this.pages.without(this.received.slice(-1), page.items).length === 0;
    return containsLastLoaded || this.itemsBelow(page).length > 0;
  }

  private prepend(page: Page<Item, Cursor>): void {
    const itemsBelow = this.itemsBelow(page);
    // If this is the server's last page, the items below were deleted.
    const isLastPage = page.nextCursor === undefined;
    if (itemsBelow.length > 0 && !isLastPage) {
      this.showItems([...page.items, ...itemsBelow]);
      return;
    }
    // Start over from the new page, and ignore a pending `loadMore`, which would continue the old list.
    this.generation++;
    this.show(page);
  }

  /** Returns the loaded items that follow the last item of a new page. Empty if that item isn't loaded. */
  private itemsBelow({ items }: Page<Item, Cursor>): readonly Item[] {
    const { keyOf } = this.pages;
    const lastIndex = this.received.map(keyOf).indexOf(items.map(keyOf).at(-1));
    return lastIndex < 0 ? [] : this.pages.without(this.received.slice(lastIndex + 1), items);
  }

  /** Replaces the items without changing which page is the next one. */
  private showItems(items: readonly Item[]): void {
    if (this.content) this.content = { ...this.content, items };
  }

  private show(page: Page<Item, Cursor>): void {
    this.content = page;
    this.nextPage = 'idle';
  }
}
