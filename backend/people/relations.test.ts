/*
 * Tests how bans, blocks and account deletion change what others see in follow lists, suggestions,
 * counts, likes, album guests and comments. Each test gets a fresh server with two users: Anna
 * looks on, while Ben is banned, blocked or deleted. Most steps are ordinary service requests with
 * a user's token; bans and the test message go through `server.control`. The last group runs every
 * test twice, once for a block and once for a deletion.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Like, Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { AlbumPermission, User } from '@/api/schema/gen/user/v1/user_pb';
import { imUidOf } from '../accounts/users';
import { TestPosts } from '../posts/testPosts';
import type { TestUser } from '../testBackend';

/**
 * These get new values before each test, so helpers that read them may only run inside tests and
 * hooks.
 */
let server: TestPosts;
let anna: TestUser;
let ben: TestUser;
beforeEach(async () => {
  server = await TestPosts.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(() => server.end());

async function usersFollowedByAnna() {
  const { list } = await server.client(Relation, anna.token).getFollowing({ last: 0, size: 9 });
  return list;
}

describe('a banned user', () => {
  // Runs after the outer `beforeEach`, so Ben already exists.
  beforeEach(async () => {
    await server.control('ban', { userId: ben.id, kind: 'account', minutes: 1 });
  });

  async function idsMentionableByAnna(): Promise<number[]> {
    // Without a keyword, suggestions come from follow links only, so Ben can't appear unless Anna
    // follows him.
    const { users } = await server.client(Relation, anna.token).getMentionList({});
    return users.map(({ userId }) => userId);
  }

  test('can still be followed', async () => {
    await server.follow(anna, ben);
    expect(await usersFollowedByAnna()).toEqual([
      expect.objectContaining({ userId: ben.id, isInvalid: false }),
    ]);
  });

  test('can still receive messages', async () => {
    await server.control('say', { from: anna.id, to: ben.id, text: 'See you soon' });
    expect(server.chatOf(ben.id, imUidOf(anna.id))).toHaveLength(1);
  });

  test('isn’t suggested for @mentions until the ban ends', async () => {
    await server.follow(anna, ben);
    // The follow link already exists here, so the list is empty because of the ban. Ben's return
    // after `unban`, without a new follow, confirms this.
    expect(await idsMentionableByAnna()).toEqual([]);
    await server.control('unban', { userId: ben.id, kind: 'account' });
    expect(await idsMentionableByAnna()).toEqual([ben.id]);
  });
});

test('the list of followed users marks deleted users as invalid', async () => {
  await server.follow(anna, ben);
  await server.client(User, ben.token).deregister({});
  // The link outlives the account: Ben is still listed, and only `isInvalid` tells that he is
  // gone.
  expect(await usersFollowedByAnna()).toEqual([expect.objectContaining({ userId: ben.id, isInvalid: true })]);
});

/**
 * Pairs the word for the group's title with the action. The actions must be functions, because
 * this table is built while the file loads, before `server`, `anna` and `ben` have values.
 */
const waysToLeave: [string, () => Promise<unknown>][] = [
  ['blocked', () => server.block(anna, ben)],
  ['deleted', () => server.client(User, ben.token).deregister({})],
];

describe.each(waysToLeave)('a user who was %s', (_, removeBen) => {
  let postId: number;
  beforeEach(async () => {
    postId = await server.publish(anna);
  });

  test('isn’t counted among the followers and the followed users', async () => {
    const counts = async () => {
      const statistics = await server.client(Relation, anna.token).getStatistics({ userId: anna.id });
      return [statistics.followerCount, statistics.followingCount];
    };
    await server.follow(ben, anna);
    await server.follow(anna, ben);
    // Both counts start at 1, so that the zeros below mean something. `getStatistics` leaves out
    // only deleted users, so after a block the counts reach 0 only if the links in both directions
    // are gone.
    expect(await counts()).toEqual([1, 1]);
    await removeBen();
    expect(await counts()).toEqual([0, 0]);
  });

  test('disappears from the list of received likes', async () => {
    const likers = async () => {
      const { list } = await server.client(Like, anna.token).getLikedList({ size: 20 });
      return list.map(({ userId }) => userId);
    };
    await server.postsAs(ben).likePost({ postId });
    expect(await likers()).toEqual([ben.id]);
    await removeBen();
    expect(await likers()).toEqual([]);
  });

  test('disappears from the list of users who may see the private album', async () => {
    const album = server.client(AlbumPermission, anna.token);
    const guests = async () =>
      (await album.getAllowedUserList({ size: 20 })).list.map(({ userId }) => userId);
    await album.addAllowedUser({ allowedUserId: ben.id });
    expect(await guests()).toEqual([ben.id]);
    await removeBen();
    expect(await guests()).toEqual([]);
  });

  test('disappears from comment threads, both as an author and as the recipient of replies', async () => {
    const friend = server.createUser();
    const readComments = async () => {
      const [thread] = await server.commentsFor(anna, postId);
      const { commentCount } = await server.postsAs(anna).getDetail({ postId });
      // Keeps only the text and the recipient's id. `to` is undefined if the reply names no
      // recipient.
      const replies = thread!.subList.map(({ content, replyUser }) => ({ content, to: replyUser?.userId }));
      return { replies, commentCount };
    };
    // Builds one thread: the friend's comment, Ben's reply to it, and the friend's answer to Ben.
    // Both replies end up in the same `subList`, and the count of 3 includes the first comment.
    const first = await server.comment(friend, postId, 'First');
    const bensReply = await server.comment(ben, postId, 'Me too', first);
    await server.comment(friend, postId, 'Welcome', bensReply);
    expect(await readComments()).toEqual({
      replies: [
        { content: 'Me too', to: friend.id },
        { content: 'Welcome', to: ben.id },
      ],
      commentCount: 3,
    });
    await removeBen();
    // Ben's reply is gone, which lowers the count from 3 to 2. The friend's answer to him stays,
    // but no longer says whom it answers.
    expect(await readComments()).toEqual({
      replies: [{ content: 'Welcome', to: undefined }],
      commentCount: 2,
    });
  });
});
