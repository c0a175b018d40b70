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

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);
const pageOf = (ids: number[], last: number) => ({
  last,
  list: ids.map((postId) => makePostPublicInfo({ postId, sourceId: postId })),
});

/** The pages of a server by cursor; a cursor that isn't there fails. */
function feedOf(
  pages: Record<number, ReturnType<typeof pageOf>>,
  cached?: ReturnType<typeof pageOf>,
  cachedFrom?: JsonObject,
) {
  const api = fakeApi((router) => {
    router.service(PostService, {
      getListByPublic({ last }) {
        if (!pages[last]) throw new Error('The server is away');
        return pages[last];
      },
    });
  });
  if (cached) {
    const reply = create(GetListByPublicReplySchema, cached);
    api.cached.set('public_post_list', messageToJsonMap(GetListByPublicReplySchema, reply));
  }
  const cache = {
    readMap: async () => cachedFrom,
    cacheReplyJson: async (_: string, value: JsonValue) => {
      cachedFrom = value as JsonObject;
    },
  };
  const startApp = () => {
    const posts = new PostStore(new People(api.session));
    return { feed: new HotFeed(posts, cache), posts };
  };
  return { ...startApp(), startApp, pages, asked: () => api.calls.length };
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

describe("everybody's posts", () => {
  it('are read once from the first to the last, whichever way the user asks for more', async () => {
    const { feed } = feedOf({
      0: pageOf(range(1, 20), 20),
      20: pageOf(range(21, 40), 40),
      40: pageOf(range(41, 60), 60),
      60: pageOf(range(61, 65), 0),
    });
    await feed.start();
    await feed.loadMore();
    await feed.refresh();
    expect(feed.items).toEqual([...range(41, 60), ...range(1, 40)]);
    await feed.loadMore();
    expect(feed.items).toEqual([...range(41, 60), ...range(1, 40), ...range(61, 65)]);
    await feed.loadMore();
    expect(feed.more).toBe('ended');
  });

  it('keep short pages that a pull collects before the end, and begin anew after it', async () => {
    const { feed, pages } = feedOf({ 0: pageOf([1, 2], 2), 2: pageOf([3, 4], 4), 4: pageOf([5], 0) });
    await feed.start();
    expect(feed.items).toEqual([1, 2, 3, 4, 5]);
    pages[0] = pageOf([6, 1, 2], 2);
    await feed.refresh();
    expect(feed.items).toEqual([6, 1, 2, 3, 4, 5]);
    expect([...feed.newIds]).toEqual([6]);
    vi.advanceTimersByTime(400);
    expect(feed.newIds.size).toBe(0);
  });

  it('begin anew for another language, and go on from there, also amid a pull and after their end', async () => {
    const { feed } = feedOf({ 0: pageOf(range(1, 20), 20), 20: pageOf([21], 0) });
    await feed.start();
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

  it('come with the newest on top after hours, and go on where they were', async () => {
    const { feed, pages } = feedOf({ 0: pageOf(range(1, 20), 20), 20: pageOf(range(21, 40), 40) });
    await feed.start();
    pages[0] = pageOf([50, ...range(1, 19)], 19);
    // The user comes back just as the line does.
    await Promise.all([feed.prependNew(), feed.prependNew()]);
    expect(feed).toMatchObject({ items: [50, ...range(1, 20)], more: 'idle' });
    await feed.loadMore();
    expect(feed.items).toEqual([50, ...range(1, 40)]);
  });

  it('go on behind what a pull has brought while the newest were on their way', async () => {
    const { feed } = feedOf({
      0: pageOf(range(1, 20), 20),
      20: pageOf(range(21, 40), 40),
      40: pageOf(range(41, 60), 60),
    });
    await feed.start();
    await Promise.all([feed.prependNew(), feed.prependNew(), feed.refresh()]);
    await feed.loadMore();
    expect(feed.items).toEqual([...range(21, 40), ...range(1, 20), ...range(41, 60)]);
  });

  it('go on where the last visit stopped', async () => {
    const { feed } = feedOf({ 20: pageOf(range(21, 40), 40) }, pageOf(range(1, 20), 20));
    const started = feed.start();
    await when(() => feed.loaded);
    await feed.loadMore();
    expect(feed).toMatchObject({ items: range(1, 20), more: 'loading' });
    await started;
    expect(feed).toMatchObject({ items: [...range(21, 40), ...range(1, 20)], more: 'idle' });
  });

  it('of the last visit show what became of them since', async () => {
    const now = pageOf(range(2, 20), 20);
    now.list[0]!.like = true;
    const pages = { 30: now, 20: pageOf(range(21, 40), 40) };
    const { feed, posts } = feedOf(pages, pageOf(range(1, 20), 20), { from: 30, last: 20 });
    await feed.start();
    expect(feed.items).toEqual([...range(21, 40), ...range(2, 20)]);
    expect(posts.post(2)!.like).toBe(true);
  });

  it('do so also after a visit that went on to a page too short to be kept', async () => {
    const { feed, pages, startApp } = feedOf({ 0: pageOf(range(1, 20), 20), 20: pageOf([21, 22], 0) });
    await feed.start();
    await feed.loadMore();
    pages[0] = pageOf(range(2, 20), 20);
    const next = startApp().feed;
    await next.start();
    expect(next.items).toEqual([21, 22, ...range(2, 20)]);
  });

  it('begin with the newest where the last visit had read them all', async () => {
    const { feed } = feedOf({ 20: pageOf([], 0), 0: pageOf(range(30, 49), 49) }, pageOf(range(1, 20), 20));
    await feed.start();
    expect(feed.items).toEqual([...range(30, 49), ...range(1, 20)]);
  });

  it('tell of each try that fails: their page tries again then', async () => {
    const { feed, pages } = feedOf({ 0: pageOf([1], 0) });
    await feed.start();
    delete pages[0];
    const states: boolean[] = [];
    const stop = autorun(() => states.push(feed.failed));
    for (const again of [feed.prependNew, feed.prependNew, feed.reload]) {
      const tried = again();
      await vi.advanceTimersByTimeAsync(2000);
      await tried;
    }
    stop();
    expect(states).toEqual([false, true, false, true, false, true]);
  });

  it('say that nothing could be had, and come when asked again', async () => {
    const { feed, pages } = feedOf({});
    const first = feed.start();
    await vi.advanceTimersByTimeAsync(2000);
    await first;
    expect(feed).toMatchObject({ loaded: false, failed: true });
    // Whoever sees new posts come isn't told that there are none, though the line breaks after them.
    pages[0] = pageOf([1], 1);
    await feed.refresh();
    expect(feed).toMatchObject({ loaded: true, failed: false, items: [1] });
  });

  it('stop after two stretches without a post', async () => {
    const { feed, asked } = feedOf({
      0: pageOf(range(1, 20), 20),
      20: pageOf([], 19),
      19: pageOf([], 18),
      18: pageOf([21], 0),
    });
    await feed.start();
    await feed.loadMore();
    expect(feed.more).toBe('ended');
    expect(asked()).toBe(3);
  });
});
