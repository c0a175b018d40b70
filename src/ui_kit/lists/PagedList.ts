import { makeAutoObservable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';

export interface Page<Item, Cursor> {
  items: readonly Item[];
  /** Where the next page begins; without it the list has ended. */
  nextCursor?: Cursor;
}

export interface PagedListOptions<Item, Cursor> {
  /** The page at a cursor, the first one without it. Nothing when it could not be had: whoever asked has said so. */
  load: (cursor: Cursor | undefined) => Promise<Page<Item, Cursor> | undefined>;
  /** The first page of the last visit, shown until the new one is there. */
  cached?: () => Promise<readonly Item[] | undefined> | readonly Item[] | undefined;
  /** Pages shift while people write: an item that stands in the list already is not added again. */
  key?: (item: Item) => unknown;
  /** What is to be seen just now of all that has come: without what is hidden, and with what the user has added. */
  select?(received: readonly Item[]): readonly Item[];
}

/**
 * Pages of the back end, by the request at a cursor and what its reply holds. The first page of the last visit comes
 * with them, wherever the request keeps it:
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
 * So many pages of news are asked for until they meet what is loaded: they may fill more than one, or stand among the
 * rest, as the posts of somebody followed since.
 */
const PAGES_OF_NEWS = 3;
/** What whoever has read on further has there beyond them stays as it is. */
const PAGES_ANEW = 10;

export type MoreState = 'idle' | 'loading' | 'ended' | 'failed';

/** A list that arrives page by page. A reply that was asked for before the latest refresh changes nothing. */
export class PagedList<Item, Cursor = number> {
  /** Whether a first page, kept or new, has arrived: until then a skeleton stands in its place. */
  loaded = false;
  /** The last refresh brought nothing; with nothing to show either, the page offers to try again. */
  failed = false;
  /** While a first page is on its way, what follows it is too: whoever waits at the end asks once both are known. */
  more: MoreState = 'idle';
  private received: readonly Item[] = [];
  private nextCursor?: Cursor;
  /** What the phone has kept says nothing of what follows. */
  private knowsNext = false;
  private round = 0;
  /** The first page that is on its way. */
  private first?: Promise<boolean> = undefined;
  private nextUpdate?: Promise<boolean> = undefined;

  constructor(private readonly options: PagedListOptions<Item, Cursor>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get items(): readonly Item[] {
    const { select = (received) => received } = this.options;
    return select(this.received);
  }

  /** To its end: where all of a page is hidden, the next one may hold something to see. */
  get empty(): boolean {
    return this.loaded && this.items.length === 0 && this.more === 'ended';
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
      this.received = cached;
      this.loaded = true;
    });
  }

  /** What was asked for before is not waited for any more. */
  refresh(): Promise<boolean> {
    return this.begin(this.loadPage(undefined));
  }

  /** All anew that is loaded, and at once: nothing moves for whoever has read on and didn't ask for it. */
  refetchLoaded(): Promise<boolean> {
    const { length } = this.received;
    const isWhole = ({ items, nextCursor }: Page<Item, Cursor>) =>
      items.length >= length || nextCursor === undefined;
    const answer = this.askUntil(isWhole, PAGES_ANEW);
    return this.begin(answer.then((page) => (page && !isWhole(page) ? this.withRest(page) : page)));
  }

  private withRest({ items }: Page<Item, Cursor>): Page<Item, Cursor> {
    const rest = this.unknown(this.received.slice(items.length), items);
    return { items: [...items, ...rest], nextCursor: this.nextCursor };
  }

  private begin(answer: Promise<Page<Item, Cursor> | undefined>): Promise<boolean> {
    const round = ++this.round;
    // A list that had ended stays so until more is known.
    if (this.more !== 'ended') this.more = 'loading';
    return this.askFirst((page) => {
      if (round !== this.round) return false;
      if (page) this.take(page);
      else this.more = this.knowsNext ? this.rest : 'failed';
      return true;
    }, answer);
  }

  /** For another question: what answered the last one is no answer to it. */
  reset(): Promise<boolean> {
    this.received = [];
    this.loaded = false;
    this.knowsNext = false;
    return this.refresh();
  }

  /**
   * Puts what is new on top. What is loaded stays, and so does whoever reads it and goes on. News may come faster than
   * answers: once there is one, the list asks once more for all that has come meanwhile.
   */
  prependNew(): Promise<boolean> {
    if (this.first) {
      this.nextUpdate ??= this.first.then(() => {
        this.nextUpdate = undefined;
        return this.prependNew();
      });
      return this.nextUpdate;
    }
    if (!this.knowsNext) return this.refresh();
    const { round } = this;
    return this.askFirst(
      (page) => {
        if (round !== this.round) return false;
        if (page) this.putOnTop(page);
        return true;
      },
      this.askUntil(this.meets, PAGES_OF_NEWS),
    );
  }

  async loadMore(): Promise<void> {
    if (this.more === 'ended' || this.more === 'loading') return;
    if (!this.knowsNext) {
      await this.refresh();
      return;
    }
    const { round } = this;
    this.more = 'loading';
    const page = await this.loadPage(this.nextCursor);
    if (round !== this.round) return;
    runInAction(() => {
      if (page) this.take({ ...page, items: [...this.received, ...this.unknown(page.items, this.received)] });
      else this.more = 'failed';
    });
  }

  /** It doesn't belong here any more. */
  remove(item: Item): void {
    this.received = this.received.filter((other) => other !== item);
  }

  /** `show` tells whether the page is still wanted. */
  private askFirst(
    show: (page: Page<Item, Cursor> | undefined) => boolean,
    answer: Promise<Page<Item, Cursor> | undefined>,
  ): Promise<boolean> {
    this.failed = false;
    const asked = answer.then((page) =>
      runInAction(() => {
        if (this.first === asked) this.first = undefined;
        if (!show(page)) return false;
        this.failed = !page;
        return page !== undefined;
      }),
    );
    this.first = asked;
    return asked;
  }

  /** The first page, with those after it until they are enough. Nothing when one is missing: what is loaded is more. */
  private async askUntil(
    isEnough: (page: Page<Item, Cursor>) => boolean,
    most: number,
  ): Promise<Page<Item, Cursor> | undefined> {
    let page = await this.loadPage(undefined);
    for (let pages = 1; pages < most; pages++) {
      if (page?.nextCursor === undefined || isEnough(page)) break;
      const further = await this.loadPage(page.nextCursor);
      if (!further) return undefined;
      page = { ...further, items: [...page.items, ...this.unknown(further.items, page.items)] };
    }
    return page;
  }

  /** Whether a page ends among what is loaded, or goes on beyond it: where some of that is gone, or there was none. */
  private meets(page: Page<Item, Cursor>): boolean {
    return this.endOf(page) >= 0 || this.unknown(this.received.slice(-1), page.items).length === 0;
  }

  /** Where a page ends among what is loaded. */
  private endOf({ items }: Page<Item, Cursor>): number {
    return this.received.map(this.keyOf).indexOf(items.map(this.keyOf).at(-1));
  }

  private putOnTop(page: Page<Item, Cursor>): void {
    const end = this.endOf(page);
    const older = this.unknown(this.received.slice(end + 1), page.items);
    // What had ended may go on now: with older posts of somebody followed since.
    const isKnownBeyond = older.length > 0 || this.more !== 'ended';
    if (end >= 0 && isKnownBeyond) {
      this.received = [...page.items, ...older];
      return;
    }
    // More is new than these pages hold: what follows is another page, too.
    this.round++;
    this.take(page);
  }

  private async loadPage(cursor: Cursor | undefined) {
    try {
      return await this.options.load(cursor);
    } catch (error) {
      console.error(error);
      return undefined;
    }
  }

  private take({ items, nextCursor }: Page<Item, Cursor>): void {
    this.received = items;
    this.loaded = true;
    this.nextCursor = nextCursor;
    this.knowsNext = true;
    this.more = this.rest;
  }

  private get rest(): MoreState {
    return this.nextCursor === undefined ? 'ended' : 'idle';
  }

  private unknown(items: readonly Item[], known: readonly Item[]): readonly Item[] {
    const keys = new Set(known.map(this.keyOf));
    return items.filter((item) => !keys.has(this.keyOf(item)));
  }

  private keyOf(item: Item): unknown {
    return this.options.key ? this.options.key(item) : item;
  }
}
