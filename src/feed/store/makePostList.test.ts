/*
 * Checks how `makePostList` merges two sources: the pages that `load` returns and the posts that
 * the user adds to the `PostStore`. Each test feeds pages in by cursor, where a `last` of 0 ends
 * the list, and compares the ids in `items`. The order of publishing and refreshing matters,
 * because a refresh of the first page decides which published posts still have to be put on top.
 */
import { describe, expect, it } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { createDeferred } from '@/app/createDeferred';
import { People } from '@/people/People';
import { makePostList, type PostPage } from './makePostList';
import { PostStore } from './PostStore';

/**
 * Equal ids make this an original post. A forward has its own `postId` and names the original in
 * `sourceId`.
 */
const listedPost = (postId: number) => makePostPublicInfo({ postId, sourceId: postId });

/**
 * A new store for each test keeps published posts from leaking into the next one. Post pages come
 * from each list's `load`, so the fake API has nothing to answer.
 */
const createStore = () => new PostStore(new People(fakeApi(() => {}).session));

describe('a list of posts', () => {
  it('shows posts that the user has just published or forwarded at the top, newest first', async () => {
    const posts = createStore();
    const list = makePostList(posts, {
      load: async () => ({ last: 0, list: [listedPost(10), listedPost(11)] }),
      includesPublished: () => true,
    });
    await list.refresh();
    posts.addPublished(listedPost(30));
    posts.addForward({ postId: 31, sourceId: 11, forwarderId: 7, releasedAt: '' });
    // The store appends, and `select` reverses: 30 and then 31 become 31, 30, ahead of the loaded
    // 10 and 11.
    expect(list.items).toEqual([31, 30, 10, 11]);
  });

  it('still shows the user’s new post after older posts have loaded', async () => {
    const posts = createStore();
    const pages: Record<number, PostPage> = {
      0: { last: 9, list: [listedPost(10)] },
      9: { last: 0, list: [listedPost(11)] },
    };
    const list = makePostList(posts, {
      load: async (cursor) => pages[cursor],
      includesPublished: () => true,
    });
    await list.refresh();
    posts.addPublished(listedPost(30));
    // Loading cursor 9 must leave the count of synced posts alone. Only cursor 0 updates it, so 30
    // stays on top.
    await list.loadMore();
    expect(list.items).toEqual([30, 10, 11]);
  });

  it('moves the user’s new post to its place when a refresh returns newer posts', async () => {
    const posts = createStore();
    let page: PostPage = { last: 0, list: [listedPost(10)] };
    const list = makePostList(posts, { load: async () => page, includesPublished: () => true });
    await list.refresh();
    posts.addPublished(listedPost(30));
    page = { last: 0, list: [listedPost(40), listedPost(30), listedPost(10)] };
    // One post is already published when this refresh starts, so the synced count becomes 1 and
    // `select` no longer puts 30 on top. The server's order then decides, with 40 first.
    await list.refresh();
    expect(list.items).toEqual([40, 30, 10]);
  });

  it('shows the user’s new post only once, even if the server returns the post as well', async () => {
    const posts = createStore();
    // The held-back reply lets the user publish while the refresh is still pending. Post 30 can
    // then come from both the store and the page, and the set in `select` keeps only its first
    // position.
    const response = createDeferred<PostPage>();
    const list = makePostList(posts, { load: () => response.promise, includesPublished: () => true });
    const loaded = list.refresh();
    posts.addPublished(listedPost(30));
    response.resolve({ last: 0, list: [listedPost(30), listedPost(10)] });
    await loaded;
    expect(list.items).toEqual([30, 10]);
  });

  it('loads further posts even after an empty page', async () => {
    const pages: Record<number, PostPage> = {
      0: { last: 9, list: [listedPost(10)] },
      9: { last: 8, list: [] },
      8: { last: 0, list: [listedPost(11)] },
    };
    const list = makePostList(createStore(), { load: async (cursor) => pages[cursor] });
    await list.refresh();
    // A single call gets past the gap: cursor 9 gives an empty page whose `last` is 8, so page 8
    // is loaded at once. Its `last` of 0 ends the list.
    await list.loadMore();
    expect(list).toMatchObject({ items: [10, 11], more: 'ended' });
  });

  it('shows a post only once, even if two pages contain the post', async () => {
    const pages: Record<number, PostPage> = {
      0: { last: 9, list: [listedPost(10)] },
      9: { last: 0, list: [listedPost(10), listedPost(11)] },
    };
    const list = makePostList(createStore(), { load: async (cursor) => pages[cursor] });
    await list.refresh();
    // Post 10 keeps the position from the first page, and only 11 is added.
    await list.loadMore();
    expect(list.items).toEqual([10, 11]);
  });
});
