import { makeAutoObservable, observableShallow, runInAction } from 'mobx';
import { keptReply } from '@/api/client/callApi';

export interface Page<Item, Cursor> {
  items: Item[];
  /** Where the next page begins; without it the list has ended. */
  next?: Cursor;
}

interface PagedListOptions<Item, Cursor> {
  /** The page at a cursor, the first one without it. Nothing when it could not be had: whoever asked has said so. */
  load: (cursor: Cursor | undefined) => Promise<Page<Item, Cursor> | undefined>;
  /** The first page of the last visit, shown until the new one is there. */
  cached?: () => Promise<Item[] | undefined> | Item[] | undefined;
  /** Pages shift while people write: an item that stands in the list already is not added again. */
  key?: (item: Item) => unknown;
}

/**
 * Pages of the back end, by the request at a cursor and what its reply holds. The first page of the last visit comes
 * with them, wherever the request keeps it:
 * `new PagedList({ ...pagesOf((last = 0) => SnsLike.getLikedList(last), readPage), key })`
 */
export function pagesOf<Reply, Item, Cursor = number>(
  ask: (cursor: Cursor | undefined) => Promise<Reply | undefined>,
  read: (reply: Reply, cursor: Cursor | undefined) => Page<Item, Cursor>,
): Pick<PagedListOptions<Item, Cursor>, 'load' | 'cached'> {
  return {
    async load(cursor) {
      const reply = await ask(cursor);
      return reply && read(reply, cursor);
    },
    async cached() {
      const kept = await keptReply(() => ask(undefined));
      return kept && read(kept, undefined).items;
    },
  };
}

export type MoreState = 'idle' | 'loading' | 'ended' | 'failed';

/** A list that arrives page by page. A reply that was asked for before the latest refresh changes nothing. */
export class PagedList<Item, Cursor = number> {
  items: Item[] = [];
  /** Whether a first page, cached or new, has arrived: until then a skeleton stands in its place. */
  loaded = false;
  refreshing = false;
  /** The last refresh brought nothing; with nothing to show either, the page offers to try again. */
  failed = false;
  more: MoreState = 'idle';
  private next?: Cursor;
  private round = 0;

  constructor(private readonly options: PagedListOptions<Item, Cursor>) {
    makeAutoObservable(this, { items: observableShallow }, { autoBind: true, deep: false });
  }

  get empty(): boolean {
    return this.loaded && this.items.length === 0;
  }

  /** Shows what the last visit left, then the newest first page. */
  async start(): Promise<void> {
    const refreshed = this.refresh();
    await this.restore();
    await refreshed;
  }

  /** Shows what the last visit left, for a list that will start once it is seen. */
  async restore(): Promise<void> {
    const cached = await this.options.cached?.();
    runInAction(() => {
      if (this.loaded || !cached?.length) return;
      this.items = cached;
      this.loaded = true;
    });
  }

  async refresh(): Promise<boolean> {
    const round = ++this.round;
    this.refreshing = true;
    this.failed = false;
    const page = await this.ask(undefined);
    if (round !== this.round) return false;
    runInAction(() => {
      this.refreshing = false;
      this.failed = !page;
      if (!page) {
        // The list's end offers to ask again for what this has cut off, or should have brought.
        if (this.more === 'loading' || (this.more === 'idle' && this.next === undefined))
          this.more = 'failed';
        return;
      }
      this.items = page.items;
      this.loaded = true;
      this.take(page);
    });
    return page !== undefined;
  }

  async loadMore(): Promise<void> {
    if (!this.loaded || this.refreshing || this.more === 'ended' || this.more === 'loading') return;
    this.more = 'loading';
    // What the last visit left says nothing of what follows: the first page does.
    if (this.next === undefined) {
      await this.refresh();
      return;
    }
    const { round } = this;
    const page = await this.ask(this.next);
    if (round !== this.round) return;
    runInAction(() => {
      if (!page) {
        this.more = 'failed';
        return;
      }
      this.items = [...this.items, ...this.unknown(page.items)];
      this.take(page);
    });
  }

  /** It doesn't belong here any more. */
  remove(item: Item): void {
    this.items = this.items.filter((other) => other !== item);
  }

  private async ask(cursor: Cursor | undefined) {
    try {
      return await this.options.load(cursor);
    } catch (error) {
      console.error(error);
      return undefined;
    }
  }

  private take({ next }: Page<Item, Cursor>) {
    this.next = next;
    this.more = next === undefined ? 'ended' : 'idle';
  }

  private unknown(items: Item[]) {
    const { key } = this.options;
    if (!key) return items;
    const known = new Set(this.items.map(key));
    return items.filter((item) => !known.has(key(item)));
  }
}
