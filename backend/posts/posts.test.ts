/*
 * Exercises posts, comments, likes, forwards and reports through the same client calls that the
 * app makes, against a back end that starts afresh for each test. Most tests publish as one user
 * and then read as another, since what a reader gets depends on who asks. Posts published through
 * the server's own helper are approved at once, whereas those sent through a client still wait for
 * approval. A few tests reach into the back end's state or move its clock to set up situations
 * that requests alone can't produce.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { Search } from '@/api/schema/gen/search/v1/search_pb';
import { UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { DAY } from '../clock';
import type { TestUser } from '../testBackend';
import { TestPosts } from './testPosts';

const shanghai = { lat: 31.2642, lng: 121.467 };

let server: TestPosts;
let anna: TestUser;
let ben: TestUser;
// Each test gets its own server, so stored posts, users and the clock offset don't carry over.
// Expectations such as a list with exactly one post rely on that.
beforeEach(async () => {
  server = await TestPosts.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(() => server.end());

describe('a feed', () => {
  /** Reads a feed to its end like the app, which ignores the posts of a later page if its cursor is 0. */
  async function readFeed(reader: TestUser, betweenPages = async () => {}): Promise<number[]> {
    const ids: number[] = [];
    // Cursor 0 means both "from the start" and "no more pages", so `isFirstPage` is needed to
    // enter the loop at all.
    for (let cursor = 0, isFirstPage = true; isFirstPage || cursor !== 0; isFirstPage = false) {
      const page = await server.postsAs(reader).getListByPublic({ last: cursor, size: 20 });
      if (isFirstPage || page.last !== 0) ids.push(...page.list.map(({ postId }) => postId));
      cursor = page.last;
      // Runs after the last page too, not just between two pages.
      await betweenPages();
    }
    return ids;
  }

  async function publishMany(count: number): Promise<number[]> {
    const ids = [];
    for (let n = 0; n < count; n++) ids.push(await server.publish(anna));
    return ids;
  }

  // The counts lie on both sides of the page size of 20: 20 fills a page exactly, and 21 leaves
  // one post over.
  test.each([3, 14, 20, 21, 34, 36, 55])(
    'of %i posts is complete and sorted from new to old',
    async (count) => {
      const ids = await publishMany(count);
      expect(await readFeed(ben)).toEqual(ids.reverse());
    },
  );

  test('is sorted by time, even if the post ids have another order', async () => {
    const [first, second] = await publishMany(2);
    // Makes the post with the higher id the older one. Sorting by id alone would put it first.
    server.backend.posts.all.patch(second!, { at: 1 });
    expect(await readFeed(ben)).toEqual([first, second]);
  });

  test('has no gaps or duplicates if posts are added and deleted while a user scrolls through it', async () => {
    const ids = (await publishMany(45)).reverse();
    // Runs after each page, so when the feed takes several pages the same post is deleted
    // repeatedly, and the author's repeated request must not fail.
    const publishAndDelete = async () => {
      await server.publish(anna);
      // `ids[1]` is the second newest post, so it has been read on the first page before it
      // disappears. That's why the expected list still contains it, while the posts added during
      // scrolling must not show up.
      await server.postsAs(anna).deletePost({ postId: ids[1]! });
    };
    expect(await readFeed(ben, publishAndDelete)).toEqual(ids);
  });
});

test('a post without a position isn’t in the feed of the city where its author was last located', async () => {
  // Gives the author a known location, so that the post without a position could wrongly inherit
  // it.
  server.backend.users.setPresence(anna.id, Date.now(), shanghai);
  const postInShanghai = await server.publish(anna, shanghai);
  await server.publish(anna);
  const { list } = await server.postsAs(ben).getListByCodeAll({ code: '310000', size: 20 });
  expect(list.map(({ postId }) => postId)).toEqual([postInShanghai]);
});

describe('a post', () => {
  let follower: TestUser;
  let stranger: TestUser;
  beforeEach(async () => {
    follower = server.createUser();
    stranger = server.createUser();
    await server.follow(follower, anna);
  });

  test.each([
    ['everybody', { visible: PostVisible.PUBLIC, forFollower: true, forStranger: true }],
    ['followers', { visible: PostVisible.ONLY_FOLLOWERS, forFollower: true, forStranger: false }],
    ['the author', { visible: PostVisible.PRIVATE, forFollower: false, forStranger: false }],
  ])('is visible to %s if the author chooses that', async (_, { visible, forFollower, forStranger }) => {
    // The helper also approves the post, which leaves visibility as the only thing that can keep a
    // reader out.
    const postId = await server.publish(anna, { visible });
    const isListedFor = async (reader: TestUser) => {
      const { list } = await server.postsAs(reader).getListByUser({ sourceId: anna.id, size: 20 });
      return list.length === 1;
    };

    expect(await server.canOpen(anna, postId)).toBe(true);
    expect(await server.canOpen(follower, postId)).toBe(forFollower);
    expect(await server.canOpen(stranger, postId)).toBe(forStranger);

    expect(await isListedFor(anna)).toBe(true);
    expect(await isListedFor(follower)).toBe(forFollower);
    expect(await isListedFor(stranger)).toBe(forStranger);
  });

  test('can be read only by its author until it is approved', async () => {
    // Publishes through the client because `server.publish` would approve the post immediately.
    const { postId } = await server.postsAs(anna).publish({ content: 'Not reviewed yet' });
    expect(await server.canOpen(anna, postId)).toBe(true);
    expect(await server.canOpen(follower, postId)).toBe(false);
  });

  test('can’t be shared or forwarded if only followers may see it', async () => {
    const postId = await server.publish(anna, { visible: PostVisible.ONLY_FOLLOWERS });
    const refusal = { code: Code.PermissionDenied };
    // The follower may read this post, so the refusal concerns passing it on, not access to it.
    await expect(server.postsAs(follower).sharePost({ postId })).rejects.toMatchObject(refusal);
    await expect(server.postsAs(follower).forward({ originalPostId: postId })).rejects.toMatchObject(refusal);
  });

  test('hides its content from others if the post is private', async () => {
    const postId = await server.publish(anna, { visible: PostVisible.PRIVATE, content: 'My #secret' });
    await server.comment(anna, postId, 'A note to myself');
    // Others get an answer without the content instead of an error. The comments and the search by
    // tag have to keep quiet as well, because both could give away what the post says.
    expect(await server.postsAs(follower).getDetail({ postId })).toMatchObject({
      visible: PostVisible.PRIVATE,
      author: { userId: anna.id },
      content: '',
    });
    expect(await server.commentsFor(follower, postId)).toEqual([]);
    const topic = { tag: 'secret', page: 1, pageSize: 20 };
    expect((await server.client(Search, follower.token).queryUsersByTags(topic)).list).toEqual([]);
  });

  test('is rejected as empty if it consists of invisible characters', async () => {
    // `trim()` would remove only the plain space here. The zero-width space, the Hangul filler and
    // the blank Braille pattern don't count as white space in JavaScript.
    const content = ' \u200b\u3164\u2800';
    await expect(server.postsAs(anna).publish({ content })).rejects.toMatchObject({
      code: Code.InvalidArgument,
    });
    // The post itself has ordinary content, so it's the comment that is rejected.
    await expect(server.comment(anna, await server.publish(anna), content)).rejects.toMatchObject({
      code: Code.InvalidArgument,
    });
  });

  test('can be changed and deleted only by its author', async () => {
    const postId = await server.publish(anna);
    const refusal = { code: Code.PermissionDenied };
    await expect(server.postsAs(ben).deletePost({ postId })).rejects.toMatchObject(refusal);
    await expect(
      server.postsAs(ben).modifyVisible({ postId, visible: PostVisible.PRIVATE }),
    ).rejects.toMatchObject(refusal);
  });
});

describe('the location of a post', () => {
  // Roughly 400 m north and 300 m east of the other position, close enough that both must become
  // the same approximate position.
  const nearby = { lat: 31.2678, lng: 121.4702 };
  let stranger: TestUser;
  beforeEach(() => {
    stranger = server.createUser();
  });

  /** The position that a stranger finds in the post itself and on the map. */
  async function positionsOf(postId: number) {
    const { lat, lng } = await server.postsAs(stranger).getDetail({ postId });
    const wholeWorld = { latMin: -90, latMax: 90, lngMin: -180, lngMax: 180 };
    const { postList } = await server.client(Search, stranger.token).queryMapHome(wholeWorld);
    // A post that isn't on the map has no marker, which makes `onMap` undefined.
    const marker = postList.find(({ id }) => id === postId);
    return { inPost: { lat, lng }, onMap: marker && { lat: marker.lat, lng: marker.lng } };
  }
  const hidden = { inPost: { lat: 0, lng: 0 }, onMap: undefined };

  test.each([
    ['without an address', ''],
    ['with an address', 'Shanghai'],
  ])('is only approximate for a post %s', async (_, address) => {
    const { inPost, onMap } = await positionsOf(await server.publish(anna, shanghai));
    expect(inPost).not.toEqual(shanghai);
    expect(onMap).toEqual(inPost);
    const postNearby = await server.publish(anna, { ...nearby, address });
    // The approximate position must not depend on the individual post. A random offset for each
    // post would fail here.
    expect(await positionsOf(postNearby)).toEqual({ inPost, onMap });
  });

  test('is hidden if the author excludes the post from the map', async () => {
    expect(await positionsOf(await server.publish(anna, { ...shanghai, hiddenInMap: true }))).toEqual(hidden);
  });

  test('is hidden if the author has hidden themselves from the map', async () => {
    const postId = await server.publish(anna, shanghai);
    // The setting changes after the post was published, so it has to affect existing posts too.
    await server.client(UserSetting, anna.token).updateUserSetting({ hiddenMap: true });
    expect(await positionsOf(postId)).toEqual(hidden);
  });
});

describe('a forwarded post', () => {
  test('has its own id, but the content of the original post', async () => {
    const source = await server.publish(anna, { content: 'Worth passing on' });
    const { postId } = await server.postsAs(ben).forward({ originalPostId: source });
    const { list } = await server.postsAs(anna).getListByUser({ sourceId: ben.id, size: 20 });
    // The stored forward has empty content and refers to the original by `sourceId`, so content
    // and author must be taken from the original on reading. The count is 1 because one available
    // post has this source.
    expect(list).toMatchObject([
      {
        postId,
        sourceId: source,
        content: 'Worth passing on',
        forwardCount: 1,
        author: { userId: anna.id },
        forwardUser: { userId: ben.id },
      },
    ]);
  });

  test('disappears when the original post is deleted', async () => {
    const source = await server.publish(anna);
    await server.postsAs(ben).forward({ originalPostId: source });
    await server.postsAs(anna).deletePost({ postId: source });
    expect((await server.postsAs(anna).getListByUser({ sourceId: ben.id, size: 20 })).list).toEqual([]);
    // The original can still be requested after its deletion, but it reports its status and no
    // longer its content.
    expect(await server.postsAs(ben).getDetail({ postId: source })).toMatchObject({
      status: PostStatus.RECYCLED_BY_AUTHOR,
      content: '',
    });
  });
});

describe('if the app repeats a request', () => {
  test('a post is published only once', async () => {
    const request = { content: 'Did this arrive?' };
    const first = await server.postsAs(anna).publish(request);
    // Both requests arrive well within the 10 seconds in which `Posts.publish` returns the
    // existing post for identical values. The status is left out of that comparison, so a change
    // of status by itself doesn't lead to a second post.
    expect(await server.postsAs(anna).publish(request)).toEqual(first);
  });

  test('a post that has been deleted since the first request is published again', async () => {
    const request = { content: 'Did this arrive?' };
    const { postId } = await server.postsAs(anna).publish(request);
    await server.postsAs(anna).deletePost({ postId });
    // `Posts.publish` ignores a latest post that is recycled, so the same content gets a new id
    // even within the 10 seconds.
    expect((await server.postsAs(anna).publish(request)).postId).not.toBe(postId);
  });

  test('a comment is published only once', async () => {
    const postId = await server.publish(anna);
    const first = await server.comment(ben, postId, 'Yes');
    expect(await server.comment(ben, postId, 'Yes')).toBe(first);
  });

  test('a like is counted only once', async () => {
    const postId = await server.publish(anna);
    await server.postsAs(ben).likePost({ postId });
    await server.postsAs(ben).likePost({ postId });
    expect((await server.postsAs(ben).getDetail({ postId })).likeCount).toBe(1);
  });

  test('a second report about the same post is ignored if it arrives within a day', async () => {
    const report = { postId: await server.publish(anna), category: 'Spam' };
    await server.postsAs(ben).reportPost(report);
    await server.postsAs(ben).reportPost(report);
    expect(server.backend.reports.list()).toHaveLength(1);
    // Moves the server's clock instead of waiting. Two days are clearly beyond the period in which
    // a repeated report is ignored.
    server.clockOffset += 2 * DAY;
    await server.postsAs(ben).reportPost(report);
    expect(server.backend.reports.list()).toHaveLength(2);
  });
});
