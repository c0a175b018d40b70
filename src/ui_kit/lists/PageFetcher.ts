export interface Page<Item, Cursor> {
  items: readonly Item[];
  /** The cursor of the next page. Undefined on the last page. */
  nextCursor?: Cursor;
}

/** Fetches the pages of a `PagedList`, and joins them without duplicates. */
export class PageFetcher<Item, Cursor> {
  constructor(
    private readonly load: (cursor: Cursor | undefined) => Promise<Page<Item, Cursor> | undefined>,
    /** Returns an item's unique key. */
    readonly keyOf: (item: Item) => unknown,
  ) {}

  /** Fetches the page at `cursor`, or the first page. Resolves to undefined if the request fails. */
  async fetch(cursor?: Cursor): Promise<Page<Item, Cursor> | undefined> {
    try {
      return await this.load(cursor);
    } catch (error) {
      console.error(error);
      return undefined;
    }
  }

  /**
   * Fetches pages from the top of the list until `isEnough` returns true, and joins them into one. Resolves
   * to undefined if a request fails.
   */
  async fetchUntil(
    isEnough: (page: Page<Item, Cursor>) => boolean,
    maxPages: number,
  ): Promise<Page<Item, Cursor> | undefined> {
    let page = await this.fetch();
    for (let pages = 1; pages < maxPages; pages++) {
      if (page?.nextCursor === undefined || isEnough(page)) break;
      const next = await this.fetch(page.nextCursor);
      if (!next) return undefined;
      page = this.join(page.items, next);
    }
    return page;
  }

  /**
   * Appends a page to the items of the earlier pages. Drops duplicates, which occur when new items on the
   * server push older ones to the next page.
   */
  join(items: readonly Item[], { items: nextItems, nextCursor }: Page<Item, Cursor>): Page<Item, Cursor> {
    return { items: [...items, ...this.without(nextItems, items)], nextCursor };
  }

  without(items: readonly Item[], excluded: readonly Item[]): readonly Item[] {
    const excludedKeys = new Set(excluded.map(this.keyOf));
    return items.filter((item) => !excludedKeys.has(this.keyOf(item)));
  }
}
