import { observable, reaction, runInAction } from 'mobx';
import { describe, expect, it, vi } from 'vitest';
import { type Page, PagedList } from './PagedList';

type Reply = Page<string, number> | undefined;

/** Requests stay pending until the test answers them. */
function slowPages() {
  const requests: { cursor?: number; answer: (page: Reply) => void }[] = [];
  const load = (cursor?: number) => new Promise<Reply>((answer) => requests.push({ cursor, answer }));
  return { requests, load };
}

const flushPromises = () => new Promise((resolve) => setTimeout(resolve));

const permute = <Step>(steps: readonly Step[]): Step[][] =>
  steps.length === 0
    ? [[]]
    : steps.flatMap((step, index) => permute(steps.toSpliced(index, 1)).map((others) => [step, ...others]));

describe('PagedList', () => {
  it('shows the cached items until the first page arrives, then appends the next pages', async () => {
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

  it('loads every page while its end is in view, in whatever order requests succeed, fail and restart', async () => {
    const pages: Page<string, number>[] = [
      { items: ['a'], nextCursor: 1 },
      { items: ['b'], nextCursor: 2 },
      { items: ['c'] },
    ];
    for (const order of permute(['refresh', 'answer', 'answer the latest', 'fail', 'scroll'] as const)) {
      const { requests, load } = slowPages();
      const list = new PagedList({ load, cached: () => ['a'], key: (item) => item });
      const isEndInSight = observable.box(false);
      // Does what the list's footer does, including its retry after a failure.
      const stop = reaction(
        () => isEndInSight.get() && list.loaded && list.more,
        (more) => (more === 'idle' || more === 'failed') && void list.loadMore(),
      );
      const answer = (request = requests.shift()) => request?.answer(pages[request.cursor ?? 0]);
      const steps = {
        refresh: () => void list.refresh(),
        answer: () => answer(),
        'answer the latest': () => answer(requests.pop()),
        fail: () => requests.shift()?.answer(undefined),
        scroll: () => runInAction(() => isEndInSight.set(true)),
      };
      void list.start();
      for (const step of order) {
        await flushPromises();
        steps[step]();
      }
      for (await flushPromises(); requests.length > 0; await flushPromises()) answer();
      expect(list, order.join(', ')).toMatchObject({ items: ['a', 'b', 'c'], more: 'ended' });
      stop();
    }
  });

  it('adds new items on top of the loaded pages without losing its place in the pagination', async () => {
    const { requests, load } = slowPages();
    const list = new PagedList({ load, key: (item) => item });
    const answer = async (request: Promise<unknown>, page: Reply) => {
      requests.pop()!.answer(page);
      await request;
    };
    await answer(list.prependNew(), { items: ['e', 'd'], nextCursor: 4 });
    await answer(list.loadMore(), { items: ['c', 'b'], nextCursor: 2 });
    await answer(list.prependNew(), { items: ['f', 'e'], nextCursor: 5 });
    expect(list).toMatchObject({ items: ['f', 'e', 'd', 'c', 'b'], more: 'idle' });
    // "e" was deleted, and "c" has moved to the top.
    await answer(list.prependNew(), { items: ['c', 'f', 'd'], nextCursor: 4 });
    expect(list.items).toEqual(['c', 'f', 'd', 'b']);

    const more = list.loadMore();
    await answer(list.prependNew(), undefined);
    expect(list).toMatchObject({ items: ['c', 'f', 'd', 'b'], more: 'loading' });
    await answer(more, { items: ['a'] });
    expect(list).toMatchObject({ items: ['c', 'f', 'd', 'b', 'a'], more: 'ended' });
    await answer(list.prependNew(), { items: ['c', 'f', 'd', 'b', 'a'], nextCursor: 1 });
    expect(list.more).toBe('idle');
    const updates = list.prependNew();
    for (const page of ['ml', 'kj', 'ih']) {
      await flushPromises();
      requests.pop()!.answer({ items: [...page], nextCursor: 8 });
    }
    await updates;
    expect(list).toMatchObject({ items: ['m', 'l', 'k', 'j', 'i', 'h'], more: 'idle' });
  });

  it('keeps the loaded items when an update brings new ones that belong between them', async () => {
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

    // After a deletion, the first page reaches beyond the loaded items, so no second page is requested.
    await list.refresh();
    written.shift();
    load.mockClear();
    await list.prependNew();
    expect(list.items).toEqual(['8', '7']);
    expect(load).toHaveBeenCalledOnce();
  });

  it('refetches at most ten loaded pages and keeps the items below them', async () => {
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

  it('replaces refetched pages in one step, and not at all if one of them fails', async () => {
    const { requests, load } = slowPages();
    const list = new PagedList({ load, key: (item) => item });
    const answer = async (page: Reply) => {
      await flushPromises();
      requests.pop()!.answer(page);
    };
    void list.refresh();
    await answer({ items: ['a', 'b'], nextCursor: 2 });
    await flushPromises();
    void list.loadMore();
    await answer({ items: ['c', 'd'], nextCursor: 3 });
    await flushPromises();
    const lost = list.refetchLoaded();
    await answer({ items: ['c', 'a'], nextCursor: 2 });
    await answer(undefined);
    expect(await lost).toBe(false);
    const refetched = list.refetchLoaded();
    await answer({ items: ['c', 'a'], nextCursor: 2 });
    await flushPromises();
    expect(list.items).toEqual(['a', 'b', 'c', 'd']);
    await answer({ items: ['d', 'e'], nextCursor: 3 });
    await refetched;
    expect(list).toMatchObject({ items: ['c', 'a', 'd', 'e'], more: 'idle' });
    expect(requests).toEqual([]);
  });

  it('merges updates that are requested while another one is pending, and can load more meanwhile', async () => {
    const { requests, load } = slowPages();
    const list = new PagedList({ load, key: (item) => item });
    const started = list.start();
    const updates = [list.prependNew(), list.prependNew()];
    requests[0]!.answer({ items: ['b'], nextCursor: 1 });
    await started;
    expect(list.items).toEqual(['b']);
    const more = list.loadMore();
    updates.push(list.prependNew());
    expect(requests.map(({ cursor }) => cursor)).toEqual([undefined, undefined, 1]);
    requests[2]!.answer({ items: ['a'] });
    await more;
    requests[1]!.answer({ items: ['c', 'b'], nextCursor: 1 });
    await flushPromises();
    expect(list.items).toEqual(['c', 'b', 'a']);
    requests[3]!.answer({ items: ['d', 'c'], nextCursor: 2 });
    await Promise.all(updates);
    expect(list).toMatchObject({ items: ['d', 'c', 'b', 'a'], more: 'ended' });
    expect(requests).toHaveLength(4);
  });

  it('removes an item when it gets hidden and shows it again when it no longer is', async () => {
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

  it('is not empty while all loaded items are hidden but another page remains', async () => {
    const pages: Page<string, number>[] = [{ items: ['a'], nextCursor: 1 }, { items: ['b'] }];
    const load = async (page = 0) => pages[page];
    const list = new PagedList({ load, select: (items) => items.filter((item) => item !== 'a') });
    await list.refresh();
    expect(list.empty).toBe(false);
    await list.loadMore();
    expect(list.items).toEqual(['b']);
  });

  it('ignores responses to requests from before the latest refresh', async () => {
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

  it('loads the next page after a failed refresh', async () => {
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

  it('clears the items of the previous query even if the request for the new one fails', async () => {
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

  it('keeps the loaded items when a page fails to load, and continues with that page on retry', async () => {
    const replies: (() => Reply)[] = [
      () => undefined,
      () => ({ items: ['a', 'b'], nextCursor: 2 }),
      () => {
        throw new Error('a reply that nobody can read');
      },
      () => ({ items: ['b', 'c'] }),
      () => undefined,
    ];
    const consoleError = vi.spyOn(console, 'error').mockImplementation(() => {});
    const list = new PagedList({ load: async () => replies.shift()!(), key: (item) => item });
    await list.refresh();
    expect(list).toMatchObject({ loaded: false, failed: true, empty: false });
    await list.refresh();
    expect(list).toMatchObject({ loaded: true, failed: false });
    await list.loadMore();
    expect(list).toMatchObject({ items: ['a', 'b'], more: 'failed' });
    expect(consoleError).toHaveBeenCalledOnce();
    await list.loadMore();
    expect(list.items).toEqual(['a', 'b', 'c']);
    await list.refresh();
    expect(list).toMatchObject({ items: ['a', 'b', 'c'], failed: true });
  });
});
