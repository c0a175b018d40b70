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
  /** Whether a first page, kept or new, has arrived: until then a skeleton stands in its place. */
  loaded = false;
  /** The last refresh brought nothing; with nothing to show either, the page offers to try again. */
  failed = false;
  /** While a first page is on its way, what follows it is too: whoever waits at the end asks once both are known. */
  more: MoreState = 'idle';
  /** A page that was kept isn't among them: it says nothing of what follows. */
  private latest?: Page<Item, Cursor>;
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
    this.failed = false;
    const round = this.begin();
    const page = await this.ask(undefined);
    if (round !== this.round) return false;
    runInAction(() => {
      this.failed = !page;
      if (page) {
        this.items = page.items;
        this.loaded = true;
        this.latest = page;
      }
      this.more = this.latest ? moreAfter(this.latest) : 'failed';
    });
    return page !== undefined;
  }

  async loadMore(): Promise<void> {
    if (!this.loaded || this.more === 'ended' || this.more === 'loading') return;
    if (!this.latest) {
      await this.refresh();
      return;
    }
    const round = this.begin();
    const page = await this.ask(this.latest.next);
    if (round !== this.round) return;
    runInAction(() => {
      if (page) {
        this.items = [...this.items, ...this.unknown(page.items)];
        this.latest = page;
      }
      this.more = page ? moreAfter(page) : 'failed';
    });
  }

  /** It doesn't belong here any more. */
  remove(item: Item): void {
    this.items = this.items.filter((other) => other !== item);
  }

  /** What was asked for before is not waited for any more. A list that had ended stays so until more is known. */
  private begin(): number {
    if (this.more !== 'ended') this.more = 'loading';
    return ++this.round;
  }

  private async ask(cursor: Cursor | undefined) {
    try {
      return await this.options.load(cursor);
    } catch (error) {
      console.error(error);
      return undefined;
    }
  }

  private unknown(items: Item[]) {
    const { key } = this.options;
    if (!key) return items;
    const known = new Set(this.items.map(key));
    return items.filter((item) => !known.has(key(item)));
  }
}

const moreAfter = ({ next }: Page<unknown, unknown>): MoreState => (next === undefined ? 'ended' : 'idle');
