/*
 * Checks the public feed from the outside, against a fake API where the cursor of a page is its
 * index in an array. Most tests start a feed, modify that array as if the server had changed, load
 * again and compare the resulting order of posts. The API with its cached replies and the stored
 * cursors outlive a feed, so `restartApp` can create a second one that begins with what the first
 * one cached. Timeouts are faked, so tests with failing pages must advance the clock while the
 * load is still pending.
 */
import type { JsonObject, JsonValue } from '@bufbuild/protobuf';
import { autorun, when } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { FeedPost } from '@/api/client/feed';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { Post as PostService } from '@/api/schema/gen/feed/v1/feed_pb';
import { People } from '@/people/People';
import { PostStore } from '../store/PostStore';
import { PublicFeed } from './PublicFeed';

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);

/** After this time, the API client has stopped retrying a failed request. */
const RETRIES_MS = 2000;

/** The ids of the posts on a page of the server. With "fails", requests for the page fail. */
type FakePage = number[] | 'fails';

/**
 * Creates a feed. The first page of the server contains the newest posts. Tests can change `pages` later, as if
 * posts were published or deleted.
 */
function createFeed(pages: FakePage[]) {
  // Read when a page is requested, so a like added later shows up only in replies after that.
  const likedIds = new Set<number>();
  const api = fakeApi((router) => {
    router.service(PostService, {
      // The cursor of each page is its index.
      getListByPublic({ last: index }) {
        // Tests keep a reference to the same array, so an element they replace is served from the
        // next request on.
        const postIds = pages[index]!;
        if (postIds === 'fails') throw new Error('The server is away');
        const list = postIds.map((postId) =>
          makePostPublicInfo({ postId, sourceId: postId, like: likedIds.has(postId) }),
        );
        // The last page returns 0, which is also the cursor of the first page. With three pages,
        // the returned cursors are 1, 2 and 0.
        return { list, last: index + 1 < pages.length ? index + 1 : 0 };
      },
    });
  });
  // Declared outside `startApp`, so that the cursors survive a restart. The cache below holds just
  // this one value and ignores the key.
  let storedCursors: JsonObject | undefined;
  const cache = {
    readMap: async () => storedCursors,
    cacheReplyJson: async (_key: string, value: JsonValue) => {
      storedCursors = value as JsonObject;
    },
  };
  // Each call creates a new store and feed, so posts can get from one run to the next only through
  // the shared API and cache.
  const startApp = () => {
    const posts = new PostStore(new People(api.session));
    return { posts, feed: new PublicFeed(posts, { load: FeedPost.getListByPublic, cache }) };
  };
  return {
    ...startApp(),
    restartApp: startApp,
    likedIds,
    // Forgets the cursors but not the cached page itself, which the fake API holds.
    loseStoredCursors: () => {
      storedCursors = undefined;
    },
    countRequests: () => api.calls.length,
  };
}

beforeEach(() => {
  // Promises and other timers stay real, so awaiting a load works as usual unless it depends on a
  // timeout.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

describe('the public feed', () => {
  it('continues with the next page after a refresh, which has added a page on top', async () => {
    const { feed } = createFeed([range(1, 20), range(21, 40), range(41, 60), range(61, 65)]);
    await feed.start();
    await feed.loadMore();
    // The start and `loadMore` have used up pages 0 and 1, so the refresh puts page 2 on top and
    // leaves page 3 for the next `loadMore`.
    await feed.refresh();
    expect(feed.items).toEqual([...range(41, 60), ...range(1, 40)]);
    await feed.loadMore();
    expect(feed.items).toEqual([...range(41, 60), ...range(1, 40), ...range(61, 65)]);
    // Page 3 was the last one, but reaching the end shows only in this further call, which finds
    // nothing to add.
    await feed.loadMore();
    expect(feed.more).toBe('ended');
  });

  it('loads more pages at the start if the first page has only a few posts', async () => {
    const { feed } = createFeed([[1, 2], [3, 4], [5]]);
    await feed.start();
    expect(feed.items).toEqual([1, 2, 3, 4, 5]);
  });

  it('continues with the same page after older posts failed to load', async () => {
    const pages: FakePage[] = [range(1, 20), 'fails'];
    const { feed } = createFeed(pages);
    await feed.start();
    // The promise is awaited only after the clock has advanced. Awaiting it here would block the
    // test, because the retries wait for faked timeouts.
    const loaded = feed.loadMore();
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await loaded;
    expect(feed).toMatchObject({ items: range(1, 20), more: 'failed' });
    pages[1] = [21];
    await feed.loadMore();
    // Post 21 shows that page 1 was requested again after the failure. The state is `idle`
    // although this was the last page, since the page did contain a post.
    expect(feed).toMatchObject({ items: range(1, 21), more: 'idle' });
  });

  it('stops loading more after two empty pages in a row', async () => {
    const { feed, countRequests } = createFeed([range(1, 20), [], [], [21]]);
    await feed.start();
    await feed.loadMore();
    expect(feed.more).toBe('ended');
    // One request for the start and two for the empty pages. Page 3 with post 21 is never
    // requested.
    expect(countRequests()).toBe(3);
  });
});

describe('a refresh of the public feed', () => {
  it('adds newly published posts on top', async () => {
    const pages = [[1, 2]];
    const { feed } = createFeed(pages);
    await feed.start();
    // With a single page, the next cursor is 0, so the refresh requests this page again. Posts 1
    // and 2 are already listed, and only 6 is added.
    pages[0] = [6, 1, 2];
    await feed.refresh();
    expect(feed.items).toEqual([6, 1, 2]);
  });

  it('marks the added posts as new until their animation has ended', async () => {
    const pages = [[1, 2]];
    const { feed } = createFeed(pages);
    await feed.start();
    pages[0] = [6, 1, 2];
    await feed.refresh();
    expect([...feed.newIds]).toEqual([6]);
    vi.advanceTimersByTime(400);
    expect(feed.newIds.size).toBe(0);
  });

  it('animates its posts fully, even if it follows shortly after another refresh', async () => {
    const pages = [[1, 2]];
    const { feed } = createFeed(pages);
    await feed.start();
    vi.advanceTimersByTime(300);
    pages[0] = [6, 1, 2];
    await feed.refresh();
    // 600 ms have now passed since the start, but only 300 since the refresh. A 400 ms timer left
    // over from the start would have ended in between, and must not clear the mark of post 6.
    vi.advanceTimersByTime(300);
    expect([...feed.newIds]).toEqual([6]);
  });

  it('doesn’t skip posts if several refreshes run at the same time', async () => {
    const { feed } = createFeed([range(1, 20), range(21, 40), range(41, 60)]);
    await feed.start();
    // Both `prependNew` calls find only posts that are already listed, while the refresh adds page
    // 1 on top. The next `loadMore` must therefore continue with page 2.
    await Promise.all([feed.prependNew(), feed.prependNew(), feed.refresh()]);
    await feed.loadMore();
    expect(feed.items).toEqual([...range(21, 40), ...range(1, 20), ...range(41, 60)]);
  });
});

describe('a full reload of the public feed', () => {
  it('replaces all posts with the newest page, even while other posts are loading', async () => {
    const { feed } = createFeed([range(1, 20), [21]]);
    await feed.start();
    // The refresh alone would put post 21 on top. Its absence below shows that the reload has the
    // last word.
    await Promise.all([feed.refresh(), feed.reload()]);
    expect(feed).toMatchObject({ items: range(1, 20), more: 'idle' });
  });

  it('allows loading older posts again after the feed had reached its end', async () => {
    const { feed } = createFeed([range(1, 20), [21]]);
    await feed.start();
    await feed.loadMore();
    await feed.loadMore();
    expect(feed.more).toBe('ended');
    await feed.reload();
    expect(feed).toMatchObject({ items: range(1, 20), more: 'idle' });
    // The reload also moves the feed back to the start of the server's pages, so page 1 with post
    // 21 is loaded a second time.
    await feed.loadMore();
    expect(feed.items).toEqual(range(1, 21));
  });
});

it('the public feed loads older posts without gaps after new posts were added on top', async () => {
  const pages = [range(1, 20), range(21, 40)];
  const { feed } = createFeed(pages);
  await feed.start();
  pages[0] = [50, ...range(1, 19)];
  // The app returns to the foreground and the connection returns at the same time.
  await Promise.all([feed.prependNew(), feed.prependNew()]);
  // Post 50 appears once although two calls received it. Post 20 has dropped out of the first page
  // but stays in the list, because adding on top removes nothing.
  expect(feed).toMatchObject({ items: [50, ...range(1, 20)], more: 'idle' });
  await feed.loadMore();
  expect(feed.items).toEqual([50, ...range(1, 40)]);
});

describe('after a restart, the public feed', () => {
  it('shows cached posts immediately, and adds the next page on top when the server answers', async () => {
    const { feed, restartApp } = createFeed([range(1, 20), range(21, 40), range(41, 60)]);
    await feed.start();
    const { feed: restartedFeed } = restartApp();
    const started = restartedFeed.start();
    await when(() => restartedFeed.loaded);
    // Must not add anything, because the start is still running and `more` is `loading`.
    await restartedFeed.loadMore();
    expect(restartedFeed).toMatchObject({ items: range(1, 20), more: 'loading' });
    await started;
    expect(restartedFeed).toMatchObject({ items: [...range(21, 40), ...range(1, 20)], more: 'idle' });
  });

  it('updates the likes on cached posts, and removes deleted posts', async () => {
    const pages = [range(1, 20), range(21, 40), range(41, 60)];
    const { feed, restartApp, likedIds } = createFeed(pages);
    await feed.start();
    // The cache contains only the page that was loaded last.
    await feed.loadMore();
    // Post 21 is now deleted on the server, and post 22 is liked. The restarted feed can learn
    // both only by requesting page 1 again.
    pages[1] = range(22, 40);
    likedIds.add(22);
    const { feed: restartedFeed, posts } = restartApp();
    await restartedFeed.start();
    // Page 2 follows the cached page, so it goes on top. Posts 1 to 20 are missing because their
    // page was no longer cached.
    expect(restartedFeed.items).toEqual([...range(41, 60), ...range(22, 40)]);
    expect(posts.post(22)!.like).toBe(true);
  });

  it('updates the cached posts, even if the user had scrolled past them before the restart', async () => {
    // The second page is too short for the cache, so the first page stays cached.
    const pages = [range(1, 20), [21, 22]];
    const { feed, restartApp } = createFeed(pages);
    await feed.start();
    await feed.loadMore();
    pages[0] = range(2, 20);
    const { feed: restartedFeed } = restartApp();
    await restartedFeed.start();
    // Post 1 is gone because page 0 was requested again, and the short second page is added above
    // it.
    expect(restartedFeed.items).toEqual([21, 22, ...range(2, 20)]);
  });

  it('keeps the cached posts if the app was closed before it could store their cursor', async () => {
    const { feed, restartApp, loseStoredCursors } = createFeed([range(1, 20), range(21, 40)]);
    await feed.start();
    loseStoredCursors();
    const { feed: restartedFeed } = restartApp();
    await restartedFeed.start();
    // Without the stored cursors, the feed can't tell which request returned the cached page. The
    // page still contains the cursor of the next one, so posts 21 to 40 are added as usual.
    expect(restartedFeed.items).toEqual([...range(21, 40), ...range(1, 20)]);
  });

  it('adds the newest posts above the cached posts if there are no older posts', async () => {
    const pages = [range(1, 20), range(21, 40), []];
    const { feed, restartApp } = createFeed(pages);
    await feed.start();
    await feed.loadMore();
    // Page 1 is cached at this point, and page 2 after it is empty. The restarted feed then has to
    // go on from cursor 0, where it finds posts 50 to 69.
    pages[0] = range(50, 69);
    const { feed: restartedFeed } = restartApp();
    await restartedFeed.start();
    expect(restartedFeed.items).toEqual([...range(50, 69), ...range(21, 40)]);
  });
});

describe('the `failed` flag of the public feed', () => {
  it('is cleared during each retry, and set again if the retry fails', async () => {
    const pages: FakePage[] = [[1]];
    const { feed } = createFeed(pages);
    await feed.start();
    pages[0] = 'fails';
    const failedStates: boolean[] = [];
    const stop = autorun(() => failedStates.push(feed.failed));
    // The methods are called without their object, so this also relies on them being bound to the
    // feed.
    for (const load of [feed.prependNew, feed.prependNew, feed.reload]) {
      const loaded = load();
      await vi.advanceTimersByTimeAsync(RETRIES_MS);
      await loaded;
    }
    stop();
    // The first value is the initial run of `autorun`. It reruns only when the flag changes, so
    // the first load adds just `true`, and the other two add `false` and `true`.
    expect(failedStates).toEqual([false, true, false, true, false, true]);
  });

  it('stays set until a refresh succeeds', async () => {
    const pages: FakePage[] = ['fails'];
    const { feed } = createFeed(pages);
    const started = feed.start();
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await started;
    expect(feed).toMatchObject({ loaded: false, failed: true });
    pages[0] = [1];
    // The server now has a single page with one post, and loading it is enough to set `loaded` and
    // clear `failed`.
    await feed.refresh();
    expect(feed).toMatchObject({ loaded: true, failed: false, items: [1] });
  });

  it('isn’t set if the first page of posts loads but the second page fails', async () => {
    const { feed } = createFeed([[1], 'fails']);
    const started = feed.start();
    // One post is too few for a start, so the feed also requests page 1. The clock must advance
    // until the retries of that request are over.
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await started;
    expect(feed).toMatchObject({ loaded: true, failed: false, items: [1] });
  });
});
