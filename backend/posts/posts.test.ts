import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Comment, Post, PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { Search } from '@/api/schema/gen/search/v1/search_pb';
import { Blacklist, Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { DAY, MINUTE } from '../clock';
import { TestBackend, type TestUser } from '../testBackend';

let server: TestBackend;
let anna: TestUser;
let ben: TestUser;
beforeEach(async () => {
  server = await TestBackend.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(() => server.end());

const postsAs = ({ token }: TestUser) => server.client(Post, token);
const commentsAs = ({ token }: TestUser) => server.client(Comment, token);

const follow = (follower: TestUser, followed: TestUser) =>
  server.client(Relation, follower.token).follow({ sourceId: followed.id });
const block = (user: TestUser, blocked: TestUser) =>
  server.client(Blacklist, user.token).add({ sourceId: blocked.id });
const unblock = (user: TestUser, blocked: TestUser) =>
  server.client(Blacklist, user.token).delete({ sourceId: blocked.id });

let postCount = 0;

/** Publishes and approves a post. */
async function publish(author: TestUser, fields: object = {}): Promise<number> {
  postCount += 1;
  const { postId } = await postsAs(author).publish({ content: `Post ${postCount}`, ...fields });
  server.approve('post', postId);
  return postId;
}

async function comment(author: TestUser, postId: number, content: string, replyId = 0): Promise<number> {
  return (await commentsAs(author).publish({ postId, content, replyId })).commentId;
}

const commentsFor = async (reader: TestUser, postId: number) =>
  (await commentsAs(reader).getCommentList({ postId, size: 20 })).list;

const canOpen = (reader: TestUser, postId: number) =>
  postsAs(reader)
    .getDetail({ postId })
    .then(
      ({ content }) => content !== '',
      () => false,
    );

describe('a feed', () => {
  /** Reads a feed to its end like the app, which ignores the posts of a later page if its cursor is 0. */
  async function readFeed(reader: TestUser, betweenPages = async () => {}): Promise<number[]> {
    const ids: number[] = [];
    for (let cursor = 0, isFirstPage = true; isFirstPage || cursor !== 0; isFirstPage = false) {
      const page = await postsAs(reader).getListByPublic({ last: cursor, size: 20 });
      if (isFirstPage || page.last !== 0) ids.push(...page.list.map(({ postId }) => postId));
      cursor = page.last;
      await betweenPages();
    }
    return ids;
  }

  async function publishMany(count: number): Promise<number[]> {
    const ids = [];
    for (let n = 0; n < count; n++) ids.push(await publish(anna));
    return ids;
  }

  test.each([3, 14, 20, 21, 34, 36, 55])(
    'of %i posts is complete and sorted from new to old',
    async (count) => {
      const ids = await publishMany(count);
      expect(await readFeed(ben)).toEqual(ids.reverse());
    },
  );

  test('is sorted by time, even if the post ids have another order', async () => {
    const [first, second] = await publishMany(2);
    server.backend.posts.all.patch(second!, { at: 1 });
    expect(await readFeed(ben)).toEqual([first, second]);
  });

  test('has no gaps or duplicates if posts are added and deleted while a user scrolls through it', async () => {
    const ids = (await publishMany(45)).reverse();
    const publishAndDelete = async () => {
      await publish(anna);
      await postsAs(anna).deletePost({ postId: ids[1]! });
    };
    expect(await readFeed(ben, publishAndDelete)).toEqual(ids);
  });
});

describe('the list of comments on a post', () => {
  const texts = (comments: { content: string }[]) => comments.map(({ content }) => content);
  const numbersUpTo = (count: number) => Array.from({ length: count }, (_, index) => String(index));

  test('is loaded page by page, newest first', async () => {
    const postId = await publish(anna);
    const contents = numbersUpTo(25);
    for (const content of contents) await comment(ben, postId, content);
    const first = await commentsAs(anna).getCommentList({ postId, size: 20 });
    const second = await commentsAs(anna).getCommentList({ postId, size: 20, last: first.last });
    expect(texts([...first.list, ...second.list])).toEqual(contents.reverse());
    expect(second.last).toBe(0);
  });

  test('contains two replies to each comment, and loads the others page by page, oldest first', async () => {
    const postId = await publish(anna);
    const commentId = await comment(ben, postId, 'First');
    const contents = numbersUpTo(12);
    for (const content of contents) await comment(ben, postId, content, commentId);
    const [thread] = await commentsFor(anna, postId);
    expect(thread).toMatchObject({ commentId, subCount: 12, subList: [{ content: '0' }, { content: '1' }] });

    const request = { postId, commentId, size: 10 };
    const first = await commentsAs(anna).getCommentSubList(request);
    const second = await commentsAs(anna).getCommentSubList({ ...request, last: first.last });
    expect(texts([...first.list, ...second.list])).toEqual(contents);
  });
});

describe('a post', () => {
  let follower: TestUser;
  let stranger: TestUser;
  beforeEach(async () => {
    follower = server.createUser();
    stranger = server.createUser();
    await follow(follower, anna);
  });

  test.each([
    ['everybody', { visible: PostVisible.PUBLIC, forFollower: true, forStranger: true }],
    ['followers', { visible: PostVisible.ONLY_FOLLOWERS, forFollower: true, forStranger: false }],
    ['the author', { visible: PostVisible.PRIVATE, forFollower: false, forStranger: false }],
  ])('is visible to %s if the author chooses that', async (_, { visible, forFollower, forStranger }) => {
    const postId = await publish(anna, { visible });
    const isListedFor = async (reader: TestUser) => {
      const { list } = await postsAs(reader).getListByUser({ sourceId: anna.id, size: 20 });
      return list.length === 1;
    };

    expect(await canOpen(anna, postId)).toBe(true);
    expect(await canOpen(follower, postId)).toBe(forFollower);
    expect(await canOpen(stranger, postId)).toBe(forStranger);

    expect(await isListedFor(anna)).toBe(true);
    expect(await isListedFor(follower)).toBe(forFollower);
    expect(await isListedFor(stranger)).toBe(forStranger);
  });

  test('can be read only by its author until it is approved', async () => {
    const { postId } = await postsAs(anna).publish({ content: 'Not reviewed yet' });
    expect(await canOpen(anna, postId)).toBe(true);
    expect(await canOpen(follower, postId)).toBe(false);
  });

  test('can’t be shared or forwarded by followers if it is only for followers', async () => {
    const postId = await publish(anna, { visible: PostVisible.ONLY_FOLLOWERS });
    const refusal = { code: Code.PermissionDenied };
    await expect(postsAs(follower).sharePost({ postId })).rejects.toMatchObject(refusal);
    await expect(postsAs(follower).forward({ originalPostId: postId })).rejects.toMatchObject(refusal);
  });

  test('doesn’t reveal its content to others if it is private', async () => {
    const postId = await publish(anna, { visible: PostVisible.PRIVATE, content: 'My #secret' });
    await comment(anna, postId, 'A note to myself');
    expect(await postsAs(follower).getDetail({ postId })).toMatchObject({
      visible: PostVisible.PRIVATE,
      author: { userId: anna.id },
      content: '',
    });
    expect(await commentsFor(follower, postId)).toEqual([]);
    const topic = { tag: 'secret', page: 1, pageSize: 20 };
    expect((await server.client(Search, follower.token).queryUsersByTags(topic)).list).toEqual([]);
  });

  test('is rejected as empty if it consists of invisible characters', async () => {
    const content = ' \u200b\u3164\u2800';
    await expect(postsAs(anna).publish({ content })).rejects.toMatchObject({ code: Code.InvalidArgument });
    await expect(comment(anna, await publish(anna), content)).rejects.toMatchObject({
      code: Code.InvalidArgument,
    });
  });

  test('can be changed and deleted only by its author', async () => {
    const postId = await publish(anna);
    const refusal = { code: Code.PermissionDenied };
    await expect(postsAs(ben).deletePost({ postId })).rejects.toMatchObject(refusal);
    await expect(postsAs(ben).modifyVisible({ postId, visible: PostVisible.PRIVATE })).rejects.toMatchObject(
      refusal,
    );
  });
});

describe('the position of a post', () => {
  const home = { lat: 31.2642, lng: 121.467 };
  const nearHome = { lat: 31.2678, lng: 121.4702 };
  let stranger: TestUser;
  beforeEach(() => {
    stranger = server.createUser();
  });

  /** The position that a stranger finds in the post itself and on the map. */
  async function positionsOf(postId: number) {
    const { lat, lng } = await postsAs(stranger).getDetail({ postId });
    const wholeWorld = { latMin: -90, latMax: 90, lngMin: -180, lngMax: 180 };
    const { postList } = await server.client(Search, stranger.token).queryMapHome(wholeWorld);
    const marker = postList.find(({ id }) => id === postId);
    return { inPost: { lat, lng }, onMap: marker && { lat: marker.lat, lng: marker.lng } };
  }
  const hidden = { inPost: { lat: 0, lng: 0 }, onMap: undefined };

  test.each([
    ['without an address', ''],
    ['with an address', 'Shanghai'],
  ])('is only approximate, %s', async (_, address) => {
    const { inPost, onMap } = await positionsOf(await publish(anna, home));
    expect(inPost).not.toEqual(home);
    expect(onMap).toEqual(inPost);
    const postNearby = await publish(anna, { ...nearHome, address });
    expect(await positionsOf(postNearby)).toEqual({ inPost, onMap });
  });

  test('is hidden if the author hides the post on the map', async () => {
    expect(await positionsOf(await publish(anna, { ...home, hiddenInMap: true }))).toEqual(hidden);
  });

  test('is hidden if the author hides from the map', async () => {
    const postId = await publish(anna, home);
    await server.client(UserSetting, anna.token).updateUserSetting({ hiddenMap: true });
    expect(await positionsOf(postId)).toEqual(hidden);
  });
});

describe('a forwarded post', () => {
  test('has an id of its own and the content of the original', async () => {
    const source = await publish(anna, { content: 'Worth passing on' });
    const { postId } = await postsAs(ben).forward({ originalPostId: source });
    const { list } = await postsAs(anna).getListByUser({ sourceId: ben.id, size: 20 });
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

  test('disappears when the original is deleted', async () => {
    const source = await publish(anna);
    await postsAs(ben).forward({ originalPostId: source });
    await postsAs(anna).deletePost({ postId: source });
    expect((await postsAs(anna).getListByUser({ sourceId: ben.id, size: 20 })).list).toEqual([]);
    expect(await postsAs(ben).getDetail({ postId: source })).toMatchObject({
      status: PostStatus.RECYCLED_BY_AUTHOR,
      content: '',
    });
  });
});

describe('blocking a user', () => {
  let blocker: TestUser;
  let blockedUser: TestUser;
  let friend: TestUser;
  beforeEach(() => {
    blocker = server.createUser();
    blockedUser = server.createUser();
    friend = server.createUser();
  });

  test('hides the blocker’s posts and likes from the blocked user, who can’t follow the blocker', async () => {
    const postId = await publish(blocker);
    await postsAs(blocker).likePost({ postId: await publish(anna) });
    const likesOfBlocker = async () =>
      (await postsAs(blockedUser).getListByLike({ userId: blocker.id, size: 20 })).list;
    expect(await canOpen(blockedUser, postId)).toBe(true);
    expect(await likesOfBlocker()).toHaveLength(1);

    await block(blocker, blockedUser);
    expect(await canOpen(blockedUser, postId)).toBe(false);
    expect(await likesOfBlocker()).toEqual([]);
    await expect(follow(blockedUser, blocker)).rejects.toMatchObject({ code: Code.PermissionDenied });
  });

  test('hides the user’s comments on the blocker’s posts from everybody, until the block ends', async () => {
    const postId = await publish(blocker);
    const friendsComment = await comment(friend, postId, 'Lovely');
    await comment(blockedUser, postId, 'Ugly');
    await comment(blockedUser, postId, 'Are you blind?', friendsComment);
    const seenByFriend = async () => ({
      comments: (await commentsFor(friend, postId)).length,
      replies: (await commentsAs(friend).getCommentSubList({ postId, commentId: friendsComment, size: 20 }))
        .list.length,
      count: (await postsAs(friend).getDetail({ postId })).commentCount,
    });

    expect(await seenByFriend()).toEqual({ comments: 2, replies: 1, count: 3 });
    await block(blocker, blockedUser);
    expect(await seenByFriend()).toEqual({ comments: 1, replies: 0, count: 1 });
    await unblock(blocker, blockedUser);
    expect(await seenByFriend()).toEqual({ comments: 2, replies: 1, count: 3 });
  });

  test('hides the blocked user’s forwards of the blocker’s posts from everybody', async () => {
    await postsAs(blockedUser).forward({ originalPostId: await publish(blocker) });
    const forwards = async () =>
      (await postsAs(friend).getListByUser({ sourceId: blockedUser.id, size: 20 })).list;
    expect(await forwards()).toHaveLength(1);
    await block(blocker, blockedUser);
    expect(await forwards()).toEqual([]);
  });

  test('prevents the blocked user from answering or liking the blocker’s comments', async () => {
    const postId = await publish(anna);
    const blockersComment = await comment(blocker, postId, 'I’m in');
    const replyToBlocker = await comment(friend, postId, 'So am I', blockersComment);
    await block(blocker, blockedUser);
    const isGone = { code: Code.NotFound };
    await expect(comment(blockedUser, postId, 'Me too', blockersComment)).rejects.toMatchObject(isGone);
    await expect(comment(blockedUser, postId, 'Me too', replyToBlocker)).rejects.toMatchObject(isGone);
    await expect(commentsAs(blockedUser).likeComment({ commentId: blockersComment })).rejects.toMatchObject(
      isGone,
    );
  });

  test('doesn’t prevent the blocker from answering others below the blocked user’s comments', async () => {
    const postId = await publish(anna);
    const blockedComment = await comment(blockedUser, postId, 'Who comes?');
    const friendsReply = await comment(friend, postId, 'All of us', blockedComment);
    await block(blocker, blockedUser);
    await expect(comment(blocker, postId, 'See you', friendsReply)).resolves.toBeDefined();
  });

  test('removes mentions of the blocker from the blocked user’s posts and comments', async () => {
    await block(blocker, blockedUser);
    const text = { content: '@Her @Friend Look', mentions: { Her: blocker.id, Friend: friend.id } };
    const postId = await publish(blockedUser, text);
    await commentsAs(blockedUser).publish({ postId, ...text });
    expect((await postsAs(friend).getDetail({ postId })).mentions).toEqual({ Friend: friend.id });
    expect((await commentsFor(friend, postId))[0]!.mentions).toEqual({ Friend: friend.id });
  });
});

describe('comments on a post', () => {
  async function canComment(user: TestUser, postId: number): Promise<boolean> {
    try {
      await comment(user, postId, 'Hi');
      return true;
    } catch (error) {
      expect(error).toMatchObject({ code: Code.PermissionDenied });
      return false;
    }
  }

  test.each([
    ['everybody', { replyPerm: PostReplyPerm.UNLIMITED, forFollower: true, forFollowed: true }],
    ['followers', { replyPerm: PostReplyPerm.FOR_FOLLOWER, forFollower: true, forFollowed: false }],
    ['followed users', { replyPerm: PostReplyPerm.FOR_FOLLOWING, forFollower: false, forFollowed: true }],
    ['the author', { replyPerm: PostReplyPerm.FOR_SELF, forFollower: false, forFollowed: false }],
  ])(
    'are accepted from %s if the post’s author chooses that',
    async (_, { replyPerm, forFollower, forFollowed }) => {
      const follower = server.createUser();
      const followed = server.createUser();
      await follow(follower, anna);
      await follow(anna, followed);
      const postId = await publish(anna, { replyPerm });
      expect(await canComment(anna, postId)).toBe(true);
      expect(await canComment(follower, postId)).toBe(forFollower);
      expect(await canComment(followed, postId)).toBe(forFollowed);
    },
  );

  test('can be deleted by their author and by the post’s author, but not by others', async () => {
    const postId = await publish(anna);
    const first = await comment(ben, postId, 'one');
    const second = await comment(ben, postId, 'two');
    const stranger = server.createUser();
    await expect(commentsAs(stranger).deleteComment({ commentId: first })).rejects.toMatchObject({
      code: Code.PermissionDenied,
    });
    await commentsAs(ben).deleteComment({ commentId: first });
    await commentsAs(anna).deleteComment({ commentId: second });
    expect(await commentsFor(ben, postId)).toEqual([]);
  });

  test('can’t be answered under the id of another post', async () => {
    const commentId = await comment(anna, await publish(anna), 'Look');
    const otherPost = await publish(anna);
    await expect(comment(ben, otherPost, 'Where?', commentId)).rejects.toMatchObject({
      code: Code.NotFound,
    });
  });

  test('can’t be liked by users who don’t see the post', async () => {
    const postId = await publish(anna);
    const commentId = await comment(anna, postId, 'Look');
    await postsAs(anna).modifyVisible({ postId, visible: PostVisible.PRIVATE });
    await expect(commentsAs(ben).likeComment({ commentId })).rejects.toMatchObject({ code: Code.NotFound });
  });

  test('are rejected from a user who is banned from commenting, until the ban ends', async () => {
    const postId = await publish(anna);
    const until = server.backend.now() + 10 * MINUTE;
    server.backend.bans.set(ben.id, 'comment', { reason: '辱骂他人', until });
    await expect(comment(ben, postId, 'Hello')).rejects.toMatchObject({
      code: Code.PermissionDenied,
      rawMessage: expect.stringContaining('辱骂他人'),
    });
    await expect(publish(ben)).resolves.toBeDefined();
    server.clockOffset += 11 * MINUTE;
    await expect(comment(ben, postId, 'Hello')).resolves.toBeDefined();
  });
});

describe('if the app repeats a request', () => {
  test('a post is published only once', async () => {
    const request = { content: 'Did this arrive?' };
    const first = await postsAs(anna).publish(request);
    expect(await postsAs(anna).publish(request)).toEqual(first);
  });

  test('a post is published again if the first one is already deleted', async () => {
    const request = { content: 'Did this arrive?' };
    const { postId } = await postsAs(anna).publish(request);
    await postsAs(anna).deletePost({ postId });
    expect((await postsAs(anna).publish(request)).postId).not.toBe(postId);
  });

  test('a comment is published only once', async () => {
    const postId = await publish(anna);
    const first = await comment(ben, postId, 'Yes');
    expect(await comment(ben, postId, 'Yes')).toBe(first);
  });

  test('a like is counted only once', async () => {
    const postId = await publish(anna);
    await postsAs(ben).likePost({ postId });
    await postsAs(ben).likePost({ postId });
    expect((await postsAs(ben).getDetail({ postId })).likeCount).toBe(1);
  });

  test('a report is stored again only after a day', async () => {
    const report = { postId: await publish(anna), category: 'Spam' };
    await postsAs(ben).reportPost(report);
    await postsAs(ben).reportPost(report);
    expect(server.backend.reports.list()).toHaveLength(1);
    server.clockOffset += 2 * DAY;
    await postsAs(ben).reportPost(report);
    expect(server.backend.reports.list()).toHaveLength(2);
  });
});
