/*
 * Shows what a block changes for the blocker, the blocked user and a friend who has no block with
 * either. Most tests look at the same data before and after the block, so that a missing item can
 * only be due to the block. A fourth user, `anna`, owns the posts that must stay neutral ground.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { TestPosts } from '../posts/testPosts';
import type { TestUser } from '../testBackend';

let server: TestPosts;
let anna: TestUser;
// Runs before the `beforeEach` inside `describe`, which needs the server to create its users. A
// new server for each test keeps blocks from leaking into the next one.
beforeEach(async () => {
  server = await TestPosts.start();
  anna = server.createUser();
});
afterEach(() => server.end());

describe('blocking a user', () => {
  let blocker: TestUser;
  let blockedUser: TestUser;
  let friend: TestUser;
  beforeEach(() => {
    blocker = server.createUser();
    blockedUser = server.createUser();
    friend = server.createUser();
  });

  test('prevents the blocked user from following the blocker or seeing their posts and likes', async () => {
    const postId = await server.publish(blocker);
    // The liked post is Anna's, who blocks nobody. It therefore vanishes from the list because the
    // likes are the blocker's, not because of its author.
    await server.postsAs(blocker).likePost({ postId: await server.publish(anna) });
    const likesOfBlocker = async () =>
      (await server.postsAs(blockedUser).getListByLike({ userId: blocker.id, size: 20 })).list;
    expect(await server.canOpen(blockedUser, postId)).toBe(true);
    expect(await likesOfBlocker()).toHaveLength(1);

    await server.block(blocker, blockedUser);
    expect(await server.canOpen(blockedUser, postId)).toBe(false);
    expect(await likesOfBlocker()).toEqual([]);
    // `follow` refuses if either user blocks the other, so the blocked user can't restore the
    // link.
    await expect(server.follow(blockedUser, blocker)).rejects.toMatchObject({ code: Code.PermissionDenied });
  });

  test('hides the blocked user’s comments on the blocker’s posts from everybody', async () => {
    const postId = await server.publish(blocker);
    const friendsComment = await server.comment(friend, postId, 'Lovely');
    await server.comment(blockedUser, postId, 'Ugly');
    // The last argument makes this a reply to the friend's comment, so the test covers both levels
    // of a thread.
    await server.comment(blockedUser, postId, 'Are you blind?', friendsComment);
    const seenByFriend = async () => ({
      comments: (await server.commentsFor(friend, postId)).length,
      replies: (
        await server.commentsAs(friend).getCommentSubList({ postId, commentId: friendsComment, size: 20 })
      ).list.length,
      count: (await server.postsAs(friend).getDetail({ postId })).commentCount,
    });

    // Two comments (the friend's and "Ugly") and one reply make a count of 3. The block leaves
    // only the friend's comment, and the count must drop to 1 with it.
    expect(await seenByFriend()).toEqual({ comments: 2, replies: 1, count: 3 });
    await server.block(blocker, blockedUser);
    expect(await seenByFriend()).toEqual({ comments: 1, replies: 0, count: 1 });
    await server.unblock(blocker, blockedUser);
    // The old numbers return, so a block must hide comments rather than delete them.
    expect(await seenByFriend()).toEqual({ comments: 2, replies: 1, count: 3 });
  });

  test('removes the blocker’s forwarded posts from the blocked user’s profile', async () => {
    await server.postsAs(blockedUser).forward({ originalPostId: await server.publish(blocker) });
    const forwards = async () =>
      (await server.postsAs(friend).getListByUser({ sourceId: blockedUser.id, size: 20 })).list;
    expect(await forwards()).toHaveLength(1);
    await server.block(blocker, blockedUser);
    expect(await forwards()).toEqual([]);
  });

  test('prevents the blocked user from answering or liking the blocker’s comments', async () => {
    const postId = await server.publish(anna);
    const blockersComment = await server.comment(blocker, postId, 'I’m in');
    const replyToBlocker = await server.comment(friend, postId, 'So am I', blockersComment);
    await server.block(blocker, blockedUser);
    const isGone = { code: Code.NotFound };
    await expect(server.comment(blockedUser, postId, 'Me too', blockersComment)).rejects.toMatchObject(
      isGone,
    );
    // The friend wrote this reply, but it belongs to the blocker's thread, which is closed to the
    // blocked user as a whole.
    await expect(server.comment(blockedUser, postId, 'Me too', replyToBlocker)).rejects.toMatchObject(isGone);
    await expect(
      server.commentsAs(blockedUser).likeComment({ commentId: blockersComment }),
    ).rejects.toMatchObject(isGone);
  });

  test('still lets the blocker answer friends in a comment thread that the blocked user started', async () => {
    const postId = await server.publish(anna);
    const blockedComment = await server.comment(blockedUser, postId, 'Who comes?');
    const friendsReply = await server.comment(friend, postId, 'All of us', blockedComment);
    await server.block(blocker, blockedUser);
    // The reverse of the previous test: a thread started by the blocked user stays open to the
    // blocker when they answer somebody else in it.
    await expect(server.comment(blocker, postId, 'See you', friendsReply)).resolves.toBeDefined();
  });

  test('removes mentions of the blocker from the blocked user’s posts and comments', async () => {
    // The block comes before the post and the comment, so this covers new texts, not mentions that
    // were already published.
    await server.block(blocker, blockedUser);
    const text = { content: '@Her @Friend Look', mentions: { Her: blocker.id, Friend: friend.id } };
    const postId = await server.publish(blockedUser, text);
    await server.commentsAs(blockedUser).publish({ postId, ...text });
    expect((await server.postsAs(friend).getDetail({ postId })).mentions).toEqual({ Friend: friend.id });
    expect((await server.commentsFor(friend, postId))[0]!.mentions).toEqual({ Friend: friend.id });
  });
});
