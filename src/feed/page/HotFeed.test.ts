/*
 * Runs the feed against a fake API that looks up server pages by request cursor, so each test
 * decides which page follows which. A test usually starts the feed, changes the server pages or
 * calls more load methods, and then checks the order of `items`, the state of `more` or the
 * `failed` flag. The pages, the cached reply and the stored cursors live outside the feed and its
 * store, so a second `startApp()` finds what the first one left behind. The timeouts are faked, so
 * new posts stay marked until a test advances the clock.
 */
import { create, type JsonObject, type JsonValue } from '@bufbuild/protobuf';
import { autorun, when } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { messageToJsonMap } from '@/api/client/protoJson';
import { GetListByPublicReplySchema, Post as PostService } from '@/api/schema/gen/feed/v1/feed_pb';
import { People } from '@/people/People';
import { PostStore } from '../store/PostStore';
import { HotFeed } from './HotFeed';

/**
 * Both ends are included, so `range(1, 3)` is [1, 2, 3].
 */
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);
/**
 * `last` is the cursor of the following page, and 0 means that there is none.
 */
const pageOf = (ids: number[], last: number) => ({
  last,
  list: ids.map((postId) => makePostPublicInfo({ postId, sourceId: postId })),
});

/** Creates a feed whose server has the given pages by cursor. Requests with other cursors fail. */
function createFeed(
  pages: Record<number, ReturnType<typeof pageOf>>,
  cached?: ReturnType<typeof pageOf>,
  cachedFrom?: JsonObject,
) {
  const api = fakeApi((router) => {
    router.service(PostService, {
      getListByPublic({ last }) {
        // The lookup happens on each request, so a test can replace or delete a page after the
        // feed has started.
        if (!pages[last]) throw new Error('The server is away');
        return pages[last];
      },
    });
  });
  if (cached) {
    const reply = create(GetListByPublicReplySchema, cached);
    api.cached.set('public_post_list', messageToJsonMap(GetListByPublicReplySchema, reply));
  }
  // Keeps a single value and ignores the key. Writing reassigns the `cachedFrom` parameter, so
  // cursors given by the test and cursors stored by the feed are read back in the same way.
  const cache = {
    readMap: async () => cachedFrom,
    cacheReplyJson: async (_: string, value: JsonValue) => {
      cachedFrom = value as JsonObject;
    },
  };
  // A new store and feed on top of the same API and cache behave like a restarted app.
  const startApp = () => {
    const posts = new PostStore(new People(api.session));
    return { feed: new HotFeed(posts, cache), posts };
  };
  return { ...startApp(), startApp, pages, countRequests: () => api.calls.length };
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

describe('HotFeed', () => {
  it('shows each post once, whether the next page is loaded at the top or at the end', async () => {
    const { feed } = createFeed({
      0: pageOf(range(1, 20), 20),
      20: pageOf(range(21, 40), 40),
      40: pageOf(range(41, 60), 60),
      60: pageOf(range(61, 65), 0),
    });
    // These three calls move the cursor from 0 to 20, 40 and 60. Each needs one request, because
    // 20 posts are more than the 15 at which a refresh stops.
    await feed.start();
    await feed.loadMore();
    await feed.refresh();
    expect(feed.items).toEqual([...range(41, 60), ...range(1, 40)]);
    await feed.loadMore();
    expect(feed.items).toEqual([...range(41, 60), ...range(1, 40), ...range(61, 65)]);
    // The cursor is 0 after the last page, so this call only sets `ended` and requests nothing.
    await feed.loadMore();
    expect(feed.more).toBe('ended');
  });

  it('loads several short pages with one refresh, and continues with the newest posts after the last page', async () => {
    const { feed, pages } = createFeed({ 0: pageOf([1, 2], 2), 2: pageOf([3, 4], 4), 4: pageOf([5], 0) });
    await feed.start();
    expect(feed.items).toEqual([1, 2, 3, 4, 5]);
    pages[0] = pageOf([6, 1, 2], 2);
    // The cursor is back at 0, so the refresh requests 0, 2 and 4, which is the maximum of three
    // pages. Of the six posts found, only post 6 isn't listed yet.
    await feed.refresh();
    expect(feed.items).toEqual([6, 1, 2, 3, 4, 5]);
    expect([...feed.newIds]).toEqual([6]);
    vi.advanceTimersByTime(400);
    expect(feed.newIds.size).toBe(0);
  });

  it('restarts from the newest page on a reload, even during a refresh or after the last page', async () => {
    const { feed } = createFeed({ 0: pageOf(range(1, 20), 20), 20: pageOf([21], 0) });
    await feed.start();
    // The refresh sets `more` to `loading` first, so the reload waits for it. It then replaces the
    // whole list, including post 21, which the refresh has put on top.
    await Promise.all([feed.refresh(), feed.reload()]);
    expect(feed).toMatchObject({ items: range(1, 20), more: 'idle' });
    await feed.loadMore();
    await feed.loadMore();
    expect(feed.more).toBe('ended');
    await feed.reload();
    expect(feed).toMatchObject({ items: range(1, 20), more: 'idle' });
    await feed.loadMore();
    expect(feed.items).toEqual(range(1, 21));
  });

  it('adds the newest posts on top and continues at the end from the same cursor', async () => {
    const { feed, pages } = createFeed({ 0: pageOf(range(1, 20), 20), 20: pageOf(range(21, 40), 40) });
    await feed.start();
    pages[0] = pageOf([50, ...range(1, 19)], 19);
    // The app returns to the foreground and the connection returns at the same time.
    await Promise.all([feed.prependNew(), feed.prependNew()]);
    expect(feed).toMatchObject({ items: [50, ...range(1, 20)], more: 'idle' });
    // The new first page names 19 as its next cursor, but the feed must continue from 20. The
    // server has no page for 19, so following it would fail.
    await feed.loadMore();
    expect(feed.items).toEqual([50, ...range(1, 40)]);
  });

  it('skips no page if the user refreshes while the newest posts are loading', async () => {
    const { feed } = createFeed({
      0: pageOf(range(1, 20), 20),
      20: pageOf(range(21, 40), 40),
      40: pageOf(range(41, 60), 60),
    });
    await feed.start();
    // The refresh doesn't wait for `prependNew`. It takes page 20 and moves the cursor to 40. If
    // `prependNew` wrote the cursor too, `loadMore` could request page 20 again and add nothing.
    await Promise.all([feed.prependNew(), feed.prependNew(), feed.refresh()]);
    await feed.loadMore();
    expect(feed.items).toEqual([...range(21, 40), ...range(1, 20), ...range(41, 60)]);
  });

  it('shows the cached page of the last visit, then adds the next page above it', async () => {
    const { feed } = createFeed({ 20: pageOf(range(21, 40), 40) }, pageOf(range(1, 20), 20));
    const isStarted = feed.start();
    await when(() => feed.loaded);
    // This returns without a request, because `more` stays `loading` until the start has finished.
    await feed.loadMore();
    expect(feed).toMatchObject({ items: range(1, 20), more: 'loading' });
    await isStarted;
    expect(feed).toMatchObject({ items: [...range(21, 40), ...range(1, 20)], more: 'idle' });
  });

  it('updates likes and removes deleted posts in the cached page', async () => {
    const now = pageOf(range(2, 20), 20);
    now.list[0]!.like = true;
    const pages = { 30: now, 20: pageOf(range(21, 40), 40) };
    // The stored cursors say that a request from 30 returned the page ending with 20, which
    // matches the cached page. So the feed requests 30 again, and the answer without post 1
    // replaces the cached list.
    const { feed, posts } = createFeed(pages, pageOf(range(1, 20), 20), { from: 30, last: 20 });
    await feed.start();
    expect(feed.items).toEqual([...range(21, 40), ...range(2, 20)]);
    expect(posts.post(2)!.like).toBe(true);
  });

  it('updates the cached page even if the last visit continued with a page that was too short to be cached', async () => {
    const { feed, pages, startApp } = createFeed({ 0: pageOf(range(1, 20), 20), 20: pageOf([21, 22], 0) });
    await feed.start();
    await feed.loadMore();
    pages[0] = pageOf(range(2, 20), 20);
    // The stored cursors are still 0 and 20, so the new feed first repeats the request for page 0,
    // which no longer has post 1, and then puts page 20 on top.
    const next = startApp().feed;
    await next.start();
    expect(next.items).toEqual([21, 22, ...range(2, 20)]);
  });

  it('starts with the newest posts if the last visit had reached the end', async () => {
    const { feed } = createFeed(
      { 20: pageOf([], 0), 0: pageOf(range(30, 49), 49) },
      pageOf(range(1, 20), 20),
    );
    // Page 20 is empty and also the last one. As nothing has been found yet, the same start goes
    // on with cursor 0.
    await feed.start();
    expect(feed.items).toEqual([...range(30, 49), ...range(1, 20)]);
  });

  it('reports each failed request separately, so that the page retries each time', async () => {
    const { feed, pages } = createFeed({ 0: pageOf([1], 0) });
    await feed.start();
    delete pages[0];
    const states: boolean[] = [];
    const stop = autorun(() => states.push(feed.failed));
    for (const load of [feed.prependNew, feed.prependNew, feed.reload]) {
      const loaded = load();
      // The clock must advance while the load is pending, because the retries of the API client
      // wait for faked timeouts.
      await vi.advanceTimersByTimeAsync(2000);
      await loaded;
    }
    stop();
    // The first `false` comes from the initial run of `autorun`. The first load then sets a flag
    // that is already false, which MobX doesn't report, so only the later loads add a `false` of
    // their own.
    expect(states).toEqual([false, true, false, true, false, true]);
  });

  it('reports a failure if no page can be loaded, and shows the posts after a successful refresh', async () => {
    const { feed, pages } = createFeed({});
    const first = feed.start();
    await vi.advanceTimersByTimeAsync(2000);
    await first;
    expect(feed).toMatchObject({ loaded: false, failed: true });
    // Only the first page can be loaded. This isn't a failure, because the user sees new posts.
    pages[0] = pageOf([1], 1);
    await feed.refresh();
    expect(feed).toMatchObject({ loaded: true, failed: false, items: [1] });
  });

  it('ends after two empty pages in a row', async () => {
    const { feed, countRequests } = createFeed({
      0: pageOf(range(1, 20), 20),
      20: pageOf([], 19),
      19: pageOf([], 18),
      18: pageOf([21], 0),
    });
    await feed.start();
    // Requests 20 and 19, which are both empty, and gives up before 18. Together with the start,
    // that makes three requests, and post 21 is never loaded.
    await feed.loadMore();
    expect(feed.more).toBe('ended');
    expect(countRequests()).toBe(3);
  });
});
