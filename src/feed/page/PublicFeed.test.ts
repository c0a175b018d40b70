import { create, type JsonObject, type JsonValue } from '@bufbuild/protobuf';
import { autorun, when } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { FeedPost } from '@/api/client/feed';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { messageToJsonMap } from '@/api/client/protoJson';
import { GetListByPublicReplySchema, Post as PostService } from '@/api/schema/gen/feed/v1/feed_pb';
import { People } from '@/people/People';
import type { PostPage } from '../store/makePostList';
import { PostStore } from '../store/PostStore';
import { PublicFeed } from './PublicFeed';

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);

const pageOf = (postIds: number[], nextCursor: number): PostPage => ({
  last: nextCursor,
  list: postIds.map((postId) => makePostPublicInfo({ postId, sourceId: postId })),
});

/** The cursor after the last page. */
const END = 0;
/** After this time, the API client has stopped retrying a failed request. */
const RETRIES_MS = 2000;

interface FakeServer {
  /** The server's pages by cursor. Requests with other cursors fail. */
  pages: Record<number, PostPage>;
  /** The page that was cached during the last visit. */
  cachedPage?: PostPage;
  /** The stored cursors of the cached page (`from`) and of the page after it (`last`). */
  cachedCursors?: JsonObject;
}

function createFeed({ pages, cachedPage, cachedCursors }: FakeServer) {
  const api = fakeApi((router) => {
    router.service(PostService, {
      getListByPublic({ last }) {
        if (!pages[last]) throw new Error('The server is away');
        return pages[last];
      },
    });
  });
  if (cachedPage) {
    const reply = create(GetListByPublicReplySchema, cachedPage);
    api.cached.set('public_post_list', messageToJsonMap(GetListByPublicReplySchema, reply));
  }
  let storedCursors = cachedCursors;
  const cache = {
    readMap: async () => storedCursors,
    cacheReplyJson: async (_key: string, value: JsonValue) => {
      storedCursors = value as JsonObject;
    },
  };
  const startApp = () => {
    const posts = new PostStore(new People(api.session));
    return { posts, feed: new PublicFeed(posts, { load: FeedPost.getListByPublic, cache }) };
  };
  return { ...startApp(), restartApp: startApp, countRequests: () => api.calls.length };
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

describe('the public feed', () => {
  it('shows each post only once', async () => {
    const { feed } = createFeed({
      pages: {
        0: pageOf(range(1, 20), 20),
        20: pageOf(range(21, 40), 40),
        40: pageOf(range(41, 60), 60),
        60: pageOf(range(61, 65), END),
      },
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

  it('loads more pages at the start if the first page has only a few posts', async () => {
    const pages = { 0: pageOf([1, 2], 2), 2: pageOf([3, 4], 4), 4: pageOf([5], END) };
    const { feed } = createFeed({ pages });
    await feed.start();
    expect(feed.items).toEqual([1, 2, 3, 4, 5]);
  });

  it('continues with the same page after older posts failed to load', async () => {
    const pages: Record<number, PostPage> = { 0: pageOf(range(1, 20), 20) };
    const { feed } = createFeed({ pages });
    await feed.start();
    const loaded = feed.loadMore();
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await loaded;
    expect(feed).toMatchObject({ items: range(1, 20), more: 'failed' });
    pages[20] = pageOf([21], END);
    await feed.loadMore();
    expect(feed).toMatchObject({ items: range(1, 21), more: 'idle' });
  });

  it('stops loading more after two empty pages in a row', async () => {
    const { feed, countRequests } = createFeed({
      pages: {
        0: pageOf(range(1, 20), 20),
        20: pageOf([], 19),
        19: pageOf([], 18),
        18: pageOf([21], END),
      },
    });
    await feed.start();
    await feed.loadMore();
    expect(feed.more).toBe('ended');
    expect(countRequests()).toBe(3);
  });
});

describe('a refresh of the public feed', () => {
  it('adds newly published posts on top', async () => {
    const pages = { 0: pageOf([1, 2], END) };
    const { feed } = createFeed({ pages });
    await feed.start();
    pages[0] = pageOf([6, 1, 2], END);
    await feed.refresh();
    expect(feed.items).toEqual([6, 1, 2]);
  });

  it('marks the added posts as new until their animation has ended', async () => {
    const pages = { 0: pageOf([1, 2], END) };
    const { feed } = createFeed({ pages });
    await feed.start();
    pages[0] = pageOf([6, 1, 2], END);
    await feed.refresh();
    expect([...feed.newIds]).toEqual([6]);
    vi.advanceTimersByTime(400);
    expect(feed.newIds.size).toBe(0);
  });

  it('animates its posts fully, even if it follows shortly after another refresh', async () => {
    const pages = { 0: pageOf([1, 2], END) };
    const { feed } = createFeed({ pages });
    await feed.start();
    vi.advanceTimersByTime(300);
    pages[0] = pageOf([6, 1, 2], END);
    await feed.refresh();
    vi.advanceTimersByTime(300);
    expect([...feed.newIds]).toEqual([6]);
  });

  it('doesn’t skip posts if several refreshes run at the same time', async () => {
    const { feed } = createFeed({
      pages: {
        0: pageOf(range(1, 20), 20),
        20: pageOf(range(21, 40), 40),
        40: pageOf(range(41, 60), 60),
      },
    });
    await feed.start();
    await Promise.all([feed.prependNew(), feed.prependNew(), feed.refresh()]);
    await feed.loadMore();
    expect(feed.items).toEqual([...range(21, 40), ...range(1, 20), ...range(41, 60)]);
  });
});

describe('a full reload of the public feed', () => {
  const pages = { 0: pageOf(range(1, 20), 20), 20: pageOf([21], END) };

  it('replaces all posts with the newest page, even while other posts are loading', async () => {
    const { feed } = createFeed({ pages });
    await feed.start();
    await Promise.all([feed.refresh(), feed.reload()]);
    expect(feed).toMatchObject({ items: range(1, 20), more: 'idle' });
  });

  it('allows loading older posts again after the feed had reached its end', async () => {
    const { feed } = createFeed({ pages });
    await feed.start();
    await feed.loadMore();
    await feed.loadMore();
    expect(feed.more).toBe('ended');
    await feed.reload();
    expect(feed).toMatchObject({ items: range(1, 20), more: 'idle' });
    await feed.loadMore();
    expect(feed.items).toEqual(range(1, 21));
  });
});

it('the public feed loads older posts without gaps after new posts were added on top', async () => {
  const pages = { 0: pageOf(range(1, 20), 20), 20: pageOf(range(21, 40), 40) };
  const { feed } = createFeed({ pages });
  await feed.start();
  pages[0] = pageOf([50, ...range(1, 19)], 19);
  // The app returns to the foreground and the connection returns at the same time.
  await Promise.all([feed.prependNew(), feed.prependNew()]);
  expect(feed).toMatchObject({ items: [50, ...range(1, 20)], more: 'idle' });
  await feed.loadMore();
  expect(feed.items).toEqual([50, ...range(1, 40)]);
});

describe('after a restart, the public feed', () => {
  const cachedPage = pageOf(range(1, 20), 20);

  it('shows cached posts immediately, and adds more posts on top when the server answers', async () => {
    const { feed } = createFeed({ pages: { 20: pageOf(range(21, 40), 40) }, cachedPage });
    const started = feed.start();
    await when(() => feed.loaded);
    await feed.loadMore();
    expect(feed).toMatchObject({ items: range(1, 20), more: 'loading' });
    await started;
    expect(feed).toMatchObject({ items: [...range(21, 40), ...range(1, 20)], more: 'idle' });
  });

  it('updates the likes on cached posts, and removes deleted posts', async () => {
    const currentPage = pageOf(range(2, 20), 20);
    currentPage.list[0]!.like = true;
    const { feed, posts } = createFeed({
      pages: { 30: currentPage, 20: pageOf(range(21, 40), 40) },
      cachedPage,
      cachedCursors: { from: 30, last: 20 },
    });
    await feed.start();
    expect(feed.items).toEqual([...range(21, 40), ...range(2, 20)]);
    expect(posts.post(2)!.like).toBe(true);
  });

  it('updates the cached posts, even if the user had scrolled past them before the restart', async () => {
    const pages = { 0: pageOf(range(1, 20), 20), 20: pageOf([21, 22], END) };
    const { feed, restartApp } = createFeed({ pages });
    await feed.start();
    await feed.loadMore();
    pages[0] = pageOf(range(2, 20), 20);
    const { feed: restartedFeed } = restartApp();
    await restartedFeed.start();
    expect(restartedFeed.items).toEqual([21, 22, ...range(2, 20)]);
  });

  it('adds the newest posts above the cached posts', async () => {
    const pages = { 20: pageOf([], END), 0: pageOf(range(30, 49), 49) };
    const { feed } = createFeed({ pages, cachedPage });
    await feed.start();
    expect(feed.items).toEqual([...range(30, 49), ...range(1, 20)]);
  });
});

describe('the `failed` flag of the public feed', () => {
  it('is cleared during each retry, and set again if the retry fails', async () => {
    const pages: Record<number, PostPage> = { 0: pageOf([1], END) };
    const { feed } = createFeed({ pages });
    await feed.start();
    delete pages[0];
    const failedStates: boolean[] = [];
    const stop = autorun(() => failedStates.push(feed.failed));
    for (const load of [feed.prependNew, feed.prependNew, feed.reload]) {
      const loaded = load();
      await vi.advanceTimersByTimeAsync(RETRIES_MS);
      await loaded;
    }
    stop();
    expect(failedStates).toEqual([false, true, false, true, false, true]);
  });

  it('stays set until a refresh succeeds', async () => {
    const pages: Record<number, PostPage> = {};
    const { feed } = createFeed({ pages });
    const started = feed.start();
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await started;
    expect(feed).toMatchObject({ loaded: false, failed: true });
    pages[0] = pageOf([1], END);
    await feed.refresh();
    expect(feed).toMatchObject({ loaded: true, failed: false, items: [1] });
  });

  it('isn’t set if the first page of posts loads but the second page fails', async () => {
    const { feed } = createFeed({ pages: { 0: pageOf([1], 1) } });
    const started = feed.start();
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await started;
    expect(feed).toMatchObject({ loaded: true, failed: false, items: [1] });
  });
});
