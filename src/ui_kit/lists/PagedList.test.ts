import { observable, reaction, runInAction } from 'mobx';
import { describe, expect, it, vi } from 'vitest';
import { type Page, PagedList } from './PagedList';

type Reply = Page<string, number> | undefined;

/** Pages that answer when the test says so. */
function slowPages() {
  const requests: { cursor?: number; answer: (page: Reply) => void }[] = [];
  const load = (cursor?: number) => new Promise<Reply>((answer) => requests.push({ cursor, answer }));
  return { requests, load };
}

/** Everything that waits for an answer has gone on. */
const settled = () => new Promise((resolve) => setTimeout(resolve));

/** All orders in which some things can happen. */
const ordersOf = <Step>(steps: readonly Step[]): Step[][] =>
  steps.length === 0
    ? [[]]
    : steps.flatMap((step, index) => ordersOf(steps.toSpliced(index, 1)).map((others) => [step, ...others]));

describe('PagedList', () => {
  it('shows what the last visit left until the first page is there, then grows to its end', async () => {
    const { requests, load } = slowPages();
    const list = new PagedList({ load, cached: () => ['old'] });
    const started = list.start();
    await vi.waitFor(() => expect(list.items).toEqual(['old']));
    requests[0]!.answer({ items: ['a', 'b'], nextCursor: 2 });
    await started;
    expect(list).toMatchObject({ items: ['a', 'b'], more: 'idle', loaded: true });

    const grown = list.loadMore();
    void list.loadMore();
    expect(list.more).toBe('loading');
    expect(requests.map(({ cursor }) => cursor)).toEqual([undefined, 2]);
    requests[1]!.answer({ items: ['c'] });
    await grown;
    expect(list).toMatchObject({ items: ['a', 'b', 'c'], more: 'ended' });
  });

  it('ends with its last page whoever waits at its end, in whichever order all happens', async () => {
    const pages: Page<string, number>[] = [
      { items: ['a'], nextCursor: 1 },
      { items: ['b'], nextCursor: 2 },
      { items: ['c'] },
    ];
    for (const order of ordersOf(['refresh', 'answer', 'answer the latest', 'fail', 'scroll'] as const)) {
      const { requests, load } = slowPages();
      const list = new PagedList({ load, cached: () => ['a'], key: (item) => item });
      const isEndInSight = observable.box(false);
      // As the footer does, which asks again after a failure once the line is back.
      const stop = reaction(
        () => isEndInSight.get() && list.loaded && list.more,
        (more) => (more === 'idle' || more === 'failed') && void list.loadMore(),
      );
      const answer = (asking = requests.shift()) => asking?.answer(pages[asking.cursor ?? 0]);
      const steps = {
        refresh: () => void list.refresh(),
        answer: () => answer(),
        'answer the latest': () => answer(requests.pop()),
        fail: () => requests.shift()?.answer(undefined),
        scroll: () => runInAction(() => isEndInSight.set(true)),
      };
      void list.start();
      for (const step of order) {
        await settled();
        steps[step]();
      }
      for (await settled(); requests.length > 0; await settled()) answer();
      expect(list, order.join(', ')).toMatchObject({ items: ['a', 'b', 'c'], more: 'ended' });
      stop();
    }
  });

  it('puts what is new on top of all that is loaded, and goes on where it was', async () => {
    const { requests, load } = slowPages();
    const list = new PagedList({ load, key: (item) => item });
    const answer = async (asking: Promise<unknown>, page: Reply) => {
      requests.pop()!.answer(page);
      await asking;
    };
    await answer(list.prependNew(), { items: ['e', 'd'], nextCursor: 4 });
    await answer(list.loadMore(), { items: ['c', 'b'], nextCursor: 2 });
    await answer(list.prependNew(), { items: ['f', 'e'], nextCursor: 5 });
    expect(list).toMatchObject({ items: ['f', 'e', 'd', 'c', 'b'], more: 'idle' });
    // Somebody took back "e", and what "c" tells of happened once more.
    await answer(list.prependNew(), { items: ['c', 'f', 'd'], nextCursor: 4 });
    expect(list.items).toEqual(['c', 'f', 'd', 'b']);

    const more = list.loadMore();
    await answer(list.prependNew(), undefined);
    expect(list).toMatchObject({ items: ['c', 'f', 'd', 'b'], more: 'loading' });
    await answer(more, { items: ['a'] });
    expect(list).toMatchObject({ items: ['c', 'f', 'd', 'b', 'a'], more: 'ended' });
    await answer(list.prependNew(), { items: ['c', 'f', 'd', 'b', 'a'], nextCursor: 1 });
    expect(list.more).toBe('idle');
    const news = list.prependNew();
    for (const page of ['ml', 'kj', 'ih']) {
      await settled();
      requests.pop()!.answer({ items: [...page], nextCursor: 8 });
    }
    await news;
    expect(list).toMatchObject({ items: ['m', 'l', 'k', 'j', 'i', 'h'], more: 'idle' });
  });

  it('keeps what is loaded also when new items stand among the old ones, as of somebody followed since', async () => {
    const written = ['9', '7', '5', '3', '1'];
    const load = vi.fn(async (from = 0) => ({
      items: written.slice(from, from + 2),
      nextCursor: from + 2 < written.length ? from + 2 : undefined,
    }));
    const list = new PagedList({ load, key: (item) => item });
    await list.refresh();
    await list.loadMore();
    written.splice(1, 0, '8');
    await list.prependNew();
    expect(list.items).toEqual(['9', '8', '7', '5', '3']);
    await list.loadMore();
    expect(list).toMatchObject({ items: ['9', '8', '7', '5', '3', '1'], more: 'ended' });

    // Where some are gone the first page goes on beyond what was loaded: one is enough.
    await list.refresh();
    written.shift();
    load.mockClear();
    await list.prependNew();
    expect(list.items).toEqual(['8', '7']);
    expect(load).toHaveBeenCalledOnce();
  });

  it('leaves whoever has read on for many pages where he is when it is renewed', async () => {
    const numbers = Array.from({ length: 30 }, (_, index) => index);
    const load = vi.fn(async (from = 0) => ({
      items: numbers.slice(from, from + 2),
      nextCursor: from + 2 < numbers.length ? from + 2 : undefined,
    }));
    const list = new PagedList({ load, key: (item) => item });
    await list.refresh();
    while (list.items.length < 26) await list.loadMore();
    numbers.splice(0, 1, 30);
    load.mockClear();
    await list.refetchLoaded();
    expect(load).toHaveBeenCalledTimes(10);
    expect(list.items).toEqual(numbers.slice(0, 26));
    while (list.more === 'idle') await list.loadMore();
    expect(list.items).toEqual(numbers);
  });

  it('is renewed as far as it was loaded, and at once', async () => {
    const { requests, load } = slowPages();
    const list = new PagedList({ load, key: (item) => item });
    const answer = async (page: Reply) => {
      await settled();
      requests.pop()!.answer(page);
    };
    void list.refresh();
    await answer({ items: ['a', 'b'], nextCursor: 2 });
    await settled();
    void list.loadMore();
    await answer({ items: ['c', 'd'], nextCursor: 3 });
    await settled();
    const lost = list.refetchLoaded();
    await answer({ items: ['c', 'a'], nextCursor: 2 });
    await answer(undefined);
    expect(await lost).toBe(false);
    const renewed = list.refetchLoaded();
    await answer({ items: ['c', 'a'], nextCursor: 2 });
    await settled();
    expect(list.items).toEqual(['a', 'b', 'c', 'd']);
    await answer({ items: ['d', 'e'], nextCursor: 3 });
    await renewed;
    expect(list).toMatchObject({ items: ['c', 'a', 'd', 'e'], more: 'idle' });
    expect(requests).toEqual([]);
  });

  it('shows what is new, and what follows, also while news comes faster than answers', async () => {
    const { requests, load } = slowPages();
    const list = new PagedList({ load, key: (item) => item });
    const started = list.start();
    const news = [list.prependNew(), list.prependNew()];
    requests[0]!.answer({ items: ['b'], nextCursor: 1 });
    await started;
    expect(list.items).toEqual(['b']);
    const more = list.loadMore();
    news.push(list.prependNew());
    expect(requests.map(({ cursor }) => cursor)).toEqual([undefined, undefined, 1]);
    requests[2]!.answer({ items: ['a'] });
    await more;
    requests[1]!.answer({ items: ['c', 'b'], nextCursor: 1 });
    await settled();
    expect(list.items).toEqual(['c', 'b', 'a']);
    requests[3]!.answer({ items: ['d', 'c'], nextCursor: 2 });
    await Promise.all(news);
    expect(list).toMatchObject({ items: ['d', 'c', 'b', 'a'], more: 'ended' });
    expect(requests).toHaveLength(4);
  });

  it('leaves out what is hidden, for as long as it is', async () => {
    const hidden = observable.set(['a']);
    const list = new PagedList<string>({
      load: async () => ({ items: ['a', 'b'] }),
      select: (items) => items.filter((item) => !hidden.has(item)),
    });
    await list.refresh();
    expect(list.items).toEqual(['b']);
    runInAction(() => hidden.replace(['a', 'b']));
    expect(list.empty).toBe(true);
    runInAction(() => hidden.clear());
    expect(list.items).toEqual(['a', 'b']);
  });

  it('isn’t empty as long as more may come than what is hidden', async () => {
    const pages: Page<string, number>[] = [{ items: ['a'], nextCursor: 1 }, { items: ['b'] }];
    const load = async (page = 0) => pages[page];
    const list = new PagedList({ load, select: (items) => items.filter((item) => item !== 'a') });
    await list.refresh();
    expect(list.empty).toBe(false);
    await list.loadMore();
    expect(list.items).toEqual(['b']);
  });

  it('drops pages that were asked for before the latest refresh', async () => {
    const { requests, load } = slowPages();
    const list = new PagedList({ load });
    const first = list.refresh();
    const second = list.refresh();
    requests[1]!.answer({ items: ['new'], nextCursor: 1 });
    await second;
    requests[0]!.answer({ items: ['late'] });
    await first;
    expect(list.items).toEqual(['new']);

    const more = list.loadMore();
    const refreshed = list.refresh();
    requests[3]!.answer({ items: ['newest'], nextCursor: 5 });
    await refreshed;
    requests[2]!.answer({ items: ['of the old list'] });
    await more;
    expect(list).toMatchObject({ items: ['newest'], more: 'idle' });
  });

  it('can be asked for more after a refresh that failed', async () => {
    const { requests, load } = slowPages();
    const list = new PagedList({ load, cached: () => ['old'] });
    const started = list.start();
    await vi.waitFor(() => expect(list.loaded).toBe(true));
    requests[0]!.answer(undefined);
    await started;
    expect(list).toMatchObject({ items: ['old'], more: 'failed' });
    const first = list.loadMore();
    requests[1]!.answer({ items: ['a'], nextCursor: 1 });
    await first;
    expect(list).toMatchObject({ items: ['a'], more: 'idle' });

    const cutOff = list.loadMore();
    const refreshed = list.refresh();
    requests[3]!.answer(undefined);
    await refreshed;
    requests[2]!.answer({ items: ['b'] });
    await cutOff;
    const again = list.loadMore();
    requests[4]!.answer({ items: ['b'] });
    await again;
    expect(list).toMatchObject({ items: ['a', 'b'], more: 'ended' });
  });

  it('shows nothing that answered another question, also when the new one gets no answer', async () => {
    const { requests, load } = slowPages();
    const list = new PagedList({ load });
    const found = list.refresh();
    requests[0]!.answer({ items: ['a', 'b'], nextCursor: 2 });
    await found;
    const lost = list.reset();
    expect(list).toMatchObject({ items: [], loaded: false, failed: false });
    requests[1]!.answer(undefined);
    await lost;
    expect(list).toMatchObject({ items: [], loaded: false, failed: true });
    const again = list.refresh();
    requests[2]!.answer({ items: ['b'] });
    await again;
    expect(list).toMatchObject({ items: ['b'], more: 'ended' });
  });

  it('keeps what it shows when a page cannot be had, and goes on from there when asked again', async () => {
    const replies: (() => Reply)[] = [
      () => undefined,
      () => ({ items: ['a', 'b'], nextCursor: 2 }),
      () => {
        throw new Error('a reply that nobody can read');
      },
      () => ({ items: ['b', 'c'] }),
      () => undefined,
    ];
    const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
    const list = new PagedList({ load: async () => replies.shift()!(), key: (item) => item });
    await list.refresh();
    expect(list).toMatchObject({ loaded: false, failed: true, empty: false });
    await list.refresh();
    expect(list).toMatchObject({ loaded: true, failed: false });
    await list.loadMore();
    expect(list).toMatchObject({ items: ['a', 'b'], more: 'failed' });
    expect(logged).toHaveBeenCalledOnce();
    await list.loadMore();
    expect(list.items).toEqual(['a', 'b', 'c']);
    await list.refresh();
    expect(list).toMatchObject({ items: ['a', 'b', 'c'], failed: true });
  });
});
