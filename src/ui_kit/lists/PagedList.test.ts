/*
 * Tests `PagedList` against scripted replies instead of a server. Many tests hold each request in
 * a queue and answer it by hand, so that they control the order in which replies arrive; others
 * serve an array in pages or let `load` settle at once. Calls on the list are often left unawaited
 * with `void`, because the reply that they wait for comes only later in the test. Expectations
 * therefore follow an answer, which also lets pending promise callbacks run.
 */
import { observable, reaction, runInAction } from 'mobx';
import { describe, expect, it, vi } from 'vitest';
import { PagedList, type PagedListOptions } from './PagedList';
import type { Page } from './PageFetcher';

type Reply = Page<string, number> | undefined;

/**
 * `load` reports a failed request by resolving to undefined. `PageFetcher` turns a thrown error
 * into the same value.
 */
const FAILED = undefined;

/**
 * A timeout callback runs only after all queued promise callbacks, so a whole chain of `await`s
 * inside the list has finished by then.
 */
const flushPromises = () => new Promise((resolve) => setTimeout(resolve));

/** Creates a list whose requests stay pending until the test answers them. */
function createList(options: Partial<PagedListOptions<string, number>> = {}) {
  // Holds only unanswered requests, oldest first, because answering removes the entry. Its length
  // therefore tells how many are still pending.
  const requests: { cursor?: number; answer: (reply: Reply) => void }[] = [];
  // The promise's executor runs synchronously, so a request is in the queue as soon as `load` is
  // called, without flushing.
  const load = (cursor?: number) => new Promise<Reply>((answer) => requests.push({ cursor, answer }));
  const list = new PagedList<string, number>({ load, key: (item) => item, ...options });
  /** Answers the oldest pending request. */
  const answer = async (reply: Reply) => {
    // Throws if nothing is pending, so a test also fails when the list didn't send the request
    // that it should have sent.
    requests.shift()!.answer(reply);
    await flushPromises();
  };
  /** Answers the newest pending request. */
  const answerNewest = async (reply: Reply) => {
    requests.pop()!.answer(reply);
    await flushPromises();
  };
  return { list, requests, answer, answerNewest };
}

async function createLoadedList(firstPage: Page<string, number>) {
  const created = createList();
  // Awaiting this would hang, because the reply is given only in the next statement.
  void created.list.refresh();
  await created.answer(firstPage);
  return created;
}

/** Returns a `load` function that serves an array in pages of two items. The array may change. */
function servePages<Item>(items: readonly Item[]) {
  const PAGE_SIZE = 2;
  // A cursor is an index into the array. With five items, the pages start at 0, 2 and 4, and the
  // last has no cursor because 6 is past the end. The slice is taken at the time of the call, so
  // an inserted item shifts later ones towards the next page.
  return vi.fn(async (from = 0) => {
    const end = from + PAGE_SIZE;
    return { items: items.slice(from, end), nextCursor: end < items.length ? end : undefined };
  });
}

describe('PagedList.start', () => {
  it('shows the cached items until the first page arrives', async () => {
    const { list, answer } = createList({ cached: () => ['old'] });
    void list.start();
    await flushPromises();
    expect(list).toMatchObject({ items: ['old'], loaded: true });
    await answer({ items: ['a', 'b'], nextCursor: 2 });
    expect(list).toMatchObject({ items: ['a', 'b'], more: 'idle', loaded: true });
  });

  it('replaces the cached items only after a request has succeeded', async () => {
    const { list, answer } = createList({ cached: () => ['old'] });
    void list.start();
    await answer(FAILED);
    expect(list).toMatchObject({ items: ['old'], more: 'failed' });
    // After the failed start, this requests the first page again. Its items replace the cached
    // ones, so the result is "a" and not "old", "a".
    void list.loadMore();
    await answer({ items: ['a'], nextCursor: 1 });
    expect(list).toMatchObject({ items: ['a'], more: 'idle' });
  });
});

describe('PagedList.loadMore', () => {
  it('appends the next page', async () => {
    const { list, requests, answer } = await createLoadedList({ items: ['a', 'b'], nextCursor: 2 });
    void list.loadMore();
    expect(list.more).toBe('loading');
    expect(requests).toMatchObject([{ cursor: 2 }]);
    await answer({ items: ['c'] });
    expect(list).toMatchObject({ items: ['a', 'b', 'c'], more: 'ended' });
  });

  it('sends no second request while the next page is loading', async () => {
    const { list, requests } = await createLoadedList({ items: ['a'], nextCursor: 1 });
    void list.loadMore();
    void list.loadMore();
    expect(requests).toHaveLength(1);
  });

  it('keeps the loaded items if the next page fails, and adds no duplicates on retry', async () => {
    const { list, answer } = await createLoadedList({ items: ['a', 'b'], nextCursor: 2 });
    void list.loadMore();
    await answer(FAILED);
    expect(list).toMatchObject({ items: ['a', 'b'], more: 'failed' });
    void list.loadMore();
    // The page overlaps the loaded items, as if a new item on the server had pushed "b" onto it.
    // Only "c" may be appended.
    await answer({ items: ['b', 'c'] });
    expect(list.items).toEqual(['a', 'b', 'c']);
  });

  it('reports a failure if `load` throws an error, and logs the error', async () => {
    const consoleError = vi.spyOn(console, 'error').mockImplementation(() => {});
    const error = new Error('invalid reply');
    const list = new PagedList<string>({ load: () => Promise.reject(error) });
    await list.refresh();
    expect(list.failed).toBe(true);
    expect(consoleError).toHaveBeenCalledExactlyOnceWith(error);
  });

  it('can load the next page even after a refresh has failed', async () => {
    const { list, answer, answerNewest } = await createLoadedList({ items: ['a'], nextCursor: 1 });
    void list.loadMore();
    void list.refresh();
    await answerNewest(FAILED);
    // This answers `loadMore`, whose page is outdated since the refresh began, even though that
    // refresh failed. Dropping it must not leave the list stuck in loading, or the next `loadMore`
    // would send nothing.
    await answer({ items: ['b'] });
    expect(list.items).toEqual(['a']);
    void list.loadMore();
    await answer({ items: ['b'] });
    expect(list).toMatchObject({ items: ['a', 'b'], more: 'ended' });
  });

  // Takes each step in turn as the first and puts it before every order of the others. The empty
  // list must give one empty order, since with none `flatMap` would have nothing to extend.
  const permute = <Step>(steps: readonly Step[]): Step[][] =>
    steps.length === 0
      ? [[]]
      : steps.flatMap((step, index) => permute(steps.toSpliced(index, 1)).map((others) => [step, ...others]));

  it('reaches the last page regardless of the order in which requests succeed or fail', async () => {
    const pages: Page<string, number>[] = [
      { items: ['a'], nextCursor: 1 },
      { items: ['b'], nextCursor: 2 },
      { items: ['c'] },
    ];
    // Five steps give 120 orders, each run on a fresh list.
    for (const order of permute(['refresh', 'answer', 'answer the latest', 'fail', 'scroll'] as const)) {
      const { list, requests } = createList({ cached: () => ['a'] });
      const isEndInSight = observable.box(false);
      // Imitates the list's footer, which loads the next page and retries after a failure.
      const stopFooter = reaction(
        () => isEndInSight.get() && list.loaded && list.more,
        (more) => {
          // A reaction runs only when its value changes. If the list stayed idle or failed after a
          // dropped reply, nothing would call `loadMore` again, and the expectation below would
          // fail.
          if (more === 'idle' || more === 'failed') void list.loadMore();
        },
      );
      // The cursor selects the reply, and a request without one gets the first page. In some
      // orders nothing is pending at this step; the optional call then does nothing. An undefined
      // result of `pop` falls back to `shift`, which finds the same empty queue.
      const answer = (request = requests.shift()) => request?.answer(pages[request.cursor ?? 0]);
      const steps = {
        refresh: () => void list.refresh(),
        answer: () => answer(),
        'answer the latest': () => answer(requests.pop()),
        fail: () => requests.shift()?.answer(FAILED),
        scroll: () => runInAction(() => isEndInSight.set(true)),
      };

      void list.start();
      for (const step of order) {
        // Lets the cache and earlier replies take effect first, so that each step meets a settled
        // list.
        await flushPromises();
        steps[step]();
      }
      await flushPromises();
      // Each answer can make the footer request another page, so this goes on until the queue
      // stays empty.
      while (requests.length > 0) {
        answer();
        await flushPromises();
      }

      expect(list, order.join(', ')).toMatchObject({ items: ['a', 'b', 'c'], more: 'ended' });
      stopFooter();
    }
  });
});

describe('PagedList.refresh', () => {
  it('ignores the response to an earlier refresh', async () => {
    const { list, answer, answerNewest } = createList();
    void list.refresh();
    void list.refresh();
    await answerNewest({ items: ['new'], nextCursor: 1 });
    await answer({ items: ['late'] });
    expect(list.items).toEqual(['new']);
  });

  it('ignores a page that `loadMore` has requested before the refresh', async () => {
    const { list, answer, answerNewest } = await createLoadedList({ items: ['old'], nextCursor: 1 });
    void list.loadMore();
    void list.refresh();
    await answerNewest({ items: ['new'], nextCursor: 5 });
    await answer({ items: ['of the old list'] });
    // The late page had no cursor. If it had been applied, `more` would be "ended" instead of
    // "idle".
    expect(list).toMatchObject({ items: ['new'], more: 'idle' });
  });

  it('leaves `failed` true until a retry succeeds', async () => {
    const { list, answer } = createList();
    void list.refresh();
    await answer(FAILED);
    // Nothing is listed, but `empty` stays false, because a failed request doesn't show that the
    // server has no items.
    expect(list).toMatchObject({ loaded: false, failed: true, empty: false });
    void list.refresh();
    await answer({ items: ['a'] });
    expect(list).toMatchObject({ loaded: true, failed: false });
  });

  it('keeps the loaded items if the request fails', async () => {
    const { list, answer } = await createLoadedList({ items: ['a', 'b'] });
    void list.refresh();
    await answer(FAILED);
    expect(list).toMatchObject({ items: ['a', 'b'], failed: true });
  });
});

describe('PagedList.reset', () => {
  it('clears the old items even if the new request fails', async () => {
    const { list, answer } = await createLoadedList({ items: ['a', 'b'], nextCursor: 2 });
    void list.reset();
    // Checked before any reply: unlike `refresh`, `reset` drops the items immediately.
    expect(list).toMatchObject({ items: [], loaded: false, failed: false });
    await answer(FAILED);
    expect(list).toMatchObject({ items: [], loaded: false, failed: true });
    void list.refresh();
    await answer({ items: ['b'] });
    expect(list).toMatchObject({ items: ['b'], more: 'ended' });
  });
});

describe('PagedList.prependNew', () => {
  it('loads the first page if nothing is loaded yet', async () => {
    const { list, answer } = createList();
    void list.prependNew();
    await answer({ items: ['b', 'a'], nextCursor: 1 });
    expect(list).toMatchObject({ items: ['b', 'a'], more: 'idle' });
  });

  it('adds new items on top without changing which page `loadMore` loads next', async () => {
    const { list, requests, answer } = await createLoadedList({ items: ['e', 'd'], nextCursor: 4 });
    void list.loadMore();
    await answer({ items: ['c', 'b'], nextCursor: 2 });
    void list.prependNew();
    await answer({ items: ['f', 'e'], nextCursor: 5 });
    expect(list).toMatchObject({ items: ['f', 'e', 'd', 'c', 'b'], more: 'idle' });
    void list.loadMore();
    // Cursor 2 came with the page that ends in "b". Cursor 5 of the refetched top page would load
    // "d" and "c" again.
    expect(requests).toMatchObject([{ cursor: 2 }]);
  });

  it('removes an item that the server has deleted', async () => {
    const { list, answer } = await createLoadedList({ items: ['e', 'd', 'c', 'b'], nextCursor: 2 });
    void list.prependNew();
    await answer({ items: ['d', 'c'], nextCursor: 3 });
    // The page reaches from the top down to "c". "e" was above "c" but is missing from the page,
    // so it goes. "b" comes after "c", where the page says nothing, so it stays.
    expect(list.items).toEqual(['d', 'c', 'b']);
  });

  it('removes the last items if the server has deleted them', async () => {
    const { list, answer } = await createLoadedList({ items: ['c', 'b', 'a'] });
    void list.prependNew();
    // Without a cursor, this page is the server's whole list, so the loaded "b" and "a" no longer
    // exist.
    await answer({ items: ['d', 'c'] });
    expect(list).toMatchObject({ items: ['d', 'c'], more: 'ended' });
  });

  it('moves an item to the top without listing it twice', async () => {
    const { list, answer } = await createLoadedList({ items: ['e', 'd', 'c', 'b'], nextCursor: 2 });
    void list.prependNew();
    await answer({ items: ['c', 'e'], nextCursor: 5 });
    // The page ends with "e", so the items that followed "e" are kept, except "c", which is
    // already on top.
    expect(list.items).toEqual(['c', 'e', 'd', 'b']);
  });

  it('doesn’t interrupt `loadMore` if the request for new items fails', async () => {
    const { list, answer, answerNewest } = await createLoadedList({ items: ['c', 'b'], nextCursor: 2 });
    void list.loadMore();
    void list.prependNew();
    await answerNewest(FAILED);
    expect(list).toMatchObject({ items: ['c', 'b'], more: 'loading' });
    await answer({ items: ['a'] });
    expect(list).toMatchObject({ items: ['c', 'b', 'a'], more: 'ended' });
  });

  it('re-enables `loadMore` at the end of the list if the server now reports another page', async () => {
    const { list, answer } = await createLoadedList({ items: ['b', 'a'] });
    expect(list.more).toBe('ended');
    void list.prependNew();
    await answer({ items: ['b', 'a'], nextCursor: 1 });
    expect(list.more).toBe('idle');
  });

  it('replaces the whole list if the first three pages contain only new items', async () => {
    const { list, requests, answer } = await createLoadedList({ items: ['b', 'a'], nextCursor: 1 });
    void list.prependNew();
    await answer({ items: ['m', 'l'], nextCursor: 8 });
    await answer({ items: ['k', 'j'], nextCursor: 8 });
    await answer({ items: ['i', 'h'], nextCursor: 8 });
    // None of the three pages meets a loaded item, so unknown items may lie between them and "b".
    // Keeping the old items would hide that gap. The empty queue shows that no fourth page is
    // requested.
    expect(list).toMatchObject({ items: ['m', 'l', 'k', 'j', 'i', 'h'], more: 'idle' });
    expect(requests).toEqual([]);
  });

  it('also inserts new items between the loaded ones, and `loadMore` still skips no item', async () => {
    const written = ['9', '7', '5', '3', '1'];
    const list = new PagedList({ load: servePages(written), key: (item) => item });
    await list.refresh();
    await list.loadMore();
    written.splice(1, 0, '8');
    await list.prependNew();
    expect(list.items).toEqual(['9', '8', '7', '5', '3']);
    // The next cursor is 4, where "3" now stands because the insertion moved it by one. The page
    // is "3", "1", and the repeated "3" is dropped.
    await list.loadMore();
    expect(list).toMatchObject({ items: ['9', '8', '7', '5', '3', '1'], more: 'ended' });
  });

  it('requests only one page if that page reaches the bottom of the loaded list', async () => {
    const written = ['9', '8', '7', '5'];
    const load = servePages(written);
    const list = new PagedList({ load, key: (item) => item });
    await list.refresh();
    written.shift();
    // Forgets the call made by `refresh`, so that only those of `prependNew` are counted.
    load.mockClear();
    await list.prependNew();
    expect(list.items).toEqual(['8', '7']);
    expect(load).toHaveBeenCalledOnce();
  });

  it('sends only one request if it is called several times during a refresh', async () => {
    const { list, requests, answer } = createList();
    void list.refresh();
    // Both calls wait for the running refresh and then share one request, which is why the queue
    // holds a single entry before and after the first answer.
    const updates = [list.prependNew(), list.prependNew()];
    expect(requests).toHaveLength(1);
    await answer({ items: ['a'] });
    expect(requests).toHaveLength(1);
    await answer({ items: ['b', 'a'] });
    await Promise.all(updates);
    expect(list.items).toEqual(['b', 'a']);
    expect(requests).toEqual([]);
  });

  it('can run at the same time as `loadMore`', async () => {
    const { list, answer, answerNewest } = await createLoadedList({ items: ['b'], nextCursor: 1 });
    void list.prependNew();
    void list.loadMore();
    await answerNewest({ items: ['a'] });
    // This page has a cursor, but `loadMore` has already reached the end beyond it, so `more` must
    // stay "ended".
    await answer({ items: ['c', 'b'], nextCursor: 1 });
    expect(list).toMatchObject({ items: ['c', 'b', 'a'], more: 'ended' });
  });
});

describe('PagedList.refetchLoaded', () => {
  it('refetches only the first ten pages and keeps the other items', async () => {
    const numbers = Array.from({ length: 30 }, (_, index) => index);
    const load = servePages(numbers);
    const list = new PagedList({ load, key: (item) => item });
    await list.refresh();
    // Two items per page make 13 loaded pages, more than the ten that are refetched.
    while (list.items.length < 26) await list.loadMore();
    numbers[0] = 100;
    load.mockClear();
    await list.refetchLoaded();
    expect(load).toHaveBeenCalledTimes(10);
    // The ten pages cover the first 20 items, including the changed one. The other six stay as
    // they were loaded.
    expect(list.items).toEqual(numbers.slice(0, 26));
    while (list.more === 'idle') await list.loadMore();
    expect(list.items).toEqual(numbers);
  });

  it('replaces the items only after all pages have arrived', async () => {
    const { list, answer } = await createLoadedList({ items: ['a', 'b', 'c', 'd'], nextCursor: 3 });
    void list.refetchLoaded();
    // Two items don't yet cover the four loaded ones, so a second page is requested at cursor 2.
    await answer({ items: ['c', 'a'], nextCursor: 2 });
    expect(list.items).toEqual(['a', 'b', 'c', 'd']);
    await answer({ items: ['d', 'e'], nextCursor: 3 });
    expect(list).toMatchObject({ items: ['c', 'a', 'd', 'e'], more: 'idle' });
  });

  it('keeps the old items if one of the requests fails', async () => {
    const { list, answer } = await createLoadedList({ items: ['a', 'b', 'c', 'd'], nextCursor: 3 });
    const refetched = list.refetchLoaded();
    await answer({ items: ['c', 'a'], nextCursor: 2 });
    await answer(FAILED);
    expect(await refetched).toBe(false);
    expect(list.items).toEqual(['a', 'b', 'c', 'd']);
  });
});

describe('PagedList.select', () => {
  it('hides and shows items without a new request to the server', async () => {
    const hidden = observable.set(['a']);
    const list = new PagedList<string>({
      load: async () => ({ items: ['a', 'b'] }),
      select: (items) => items.filter((item) => !hidden.has(item)),
    });
    await list.refresh();
    expect(list.items).toEqual(['b']);
    runInAction(() => hidden.replace(['a', 'b']));
    // `empty` judges the selected items: two are loaded, but none is visible.
    expect(list.empty).toBe(true);
    runInAction(() => hidden.clear());
    expect(list.items).toEqual(['a', 'b']);
  });

  it('leaves `empty` false if all loaded items are hidden but more pages remain', async () => {
    const list = new PagedList({
      load: servePages(['hidden', 'hidden', 'visible']),
      select: (items) => items.filter((item) => item !== 'hidden'),
    });
    await list.refresh();
    // The first page holds only hidden items, but its cursor promises more, so calling the list
    // empty would be premature.
    expect(list.empty).toBe(false);
    await list.loadMore();
    expect(list.items).toEqual(['visible']);
  });
});
