/*
 * Checks the comment methods against a fresh test server for each test, from paging and reply
 * limits to deletion, likes and bans. Anna publishes the posts that are commented on, and the
 * other users write, like or delete comments on them. The helpers return ids, which the tests then
 * pass to service methods called as a certain user, so that each rule is checked from that user's
 * side.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { MINUTE } from '../clock';
import type { TestUser } from '../testBackend';
import { TestPosts } from './testPosts';

let server: TestPosts;
let anna: TestUser;
let ben: TestUser;
beforeEach(async () => {
  server = await TestPosts.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(() => server.end());

describe('the list of comments on a post', () => {
  const texts = (comments: { content: string }[]) => comments.map(({ content }) => content);
  // The end is excluded: a count of 3 gives '0', '1' and '2'. The texts show the order in which
  // the comments were written.
  const numbersUpTo = (count: number) => Array.from({ length: count }, (_, index) => String(index));

  test('is loaded page by page, newest first', async () => {
    const postId = await server.publish(anna);
    const contents = numbersUpTo(25);
    for (const content of contents) await server.comment(ben, postId, content);
    const first = await server.commentsAs(anna).getCommentList({ postId, size: 20 });
    const second = await server.commentsAs(anna).getCommentList({ postId, size: 20, last: first.last });
    // 25 comments don't fit into one page of 20, so the second request must continue where the
    // first ended, without gaps or duplicates. The array is reversed in place, which is fine
    // because nothing reads it afterwards.
    expect(texts([...first.list, ...second.list])).toEqual(contents.reverse());
    // A cursor of 0 means that no further page follows.
    expect(second.last).toBe(0);
  });

  test('shows two replies under each comment, and loads further replies page by page', async () => {
    const postId = await server.publish(anna);
    const commentId = await server.comment(ben, postId, 'First');
    const contents = numbersUpTo(12);
    for (const content of contents) await server.comment(ben, postId, content, commentId);
    const [thread] = await server.commentsFor(anna, postId);
    // The preview has the two oldest replies, while subCount counts all 12.
    expect(thread).toMatchObject({ commentId, subCount: 12, subList: [{ content: '0' }, { content: '1' }] });

    const request = { postId, commentId, size: 10 };
    const first = await server.commentsAs(anna).getCommentSubList(request);
    const second = await server.commentsAs(anna).getCommentSubList({ ...request, last: first.last });
    // Replies are listed from old to new, unlike the comments above them, so the contents aren't
    // reversed here.
    expect(texts([...first.list, ...second.list])).toEqual(contents);
  });
});

describe('comments on a post', () => {
  // Only PermissionDenied counts as a refusal. Any other error fails the expectation in the catch
  // block, so a broken setup can't pass for a rejected comment.
  async function canComment(user: TestUser, postId: number): Promise<boolean> {
    try {
      await server.comment(user, postId, 'Hi');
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
      // The two follows go in opposite directions and neither is mutual. This way, a mix-up of
      // FOR_FOLLOWER and FOR_FOLLOWING would fail both rows.
      await server.follow(follower, anna);
      await server.follow(anna, followed);
      const postId = await server.publish(anna, { replyPerm });
      expect(await canComment(anna, postId)).toBe(true);
      expect(await canComment(follower, postId)).toBe(forFollower);
      expect(await canComment(followed, postId)).toBe(forFollowed);
    },
  );

  test('can be deleted by their author and by the post’s author, but not by others', async () => {
    const postId = await server.publish(anna);
    const first = await server.comment(ben, postId, 'one');
    const second = await server.comment(ben, postId, 'two');
    const stranger = server.createUser();
    // The refused attempt must come while the comment still exists. Afterwards, the error would be
    // NotFound instead.
    await expect(server.commentsAs(stranger).deleteComment({ commentId: first })).rejects.toMatchObject({
      code: Code.PermissionDenied,
    });
    await server.commentsAs(ben).deleteComment({ commentId: first });
    await server.commentsAs(anna).deleteComment({ commentId: second });
    expect(await server.commentsFor(ben, postId)).toEqual([]);
  });

  test('are rejected if they reply to a comment on a different post', async () => {
    // Both posts are visible to Ben, so the error can only come from the comment's postId, which
    // differs from the post he writes on.
    const commentId = await server.comment(anna, await server.publish(anna), 'Look');
    const otherPost = await server.publish(anna);
    await expect(server.comment(ben, otherPost, 'Where?', commentId)).rejects.toMatchObject({
      code: Code.NotFound,
    });
  });

  test('can’t be liked by users who can’t see the post', async () => {
    const postId = await server.publish(anna);
    const commentId = await server.comment(anna, postId, 'Look');
    // The post becomes private after the comment was written, so the comment's id stays valid and
    // the lookup of the post is what fails.
    await server.postsAs(anna).modifyVisible({ postId, visible: PostVisible.PRIVATE });
    await expect(server.commentsAs(ben).likeComment({ commentId })).rejects.toMatchObject({
      code: Code.NotFound,
    });
  });

  test('can’t be written by users while they are banned from commenting', async () => {
    const postId = await server.publish(anna);
    // Uses the backend's clock, because the test moves that clock forward below.
    const until = server.backend.now() + 10 * MINUTE;
    server.backend.bans.set(ben.id, 'comment', { reason: '辱骂他人', until });
    await expect(server.comment(ben, postId, 'Hello')).rejects.toMatchObject({
      code: Code.PermissionDenied,
      rawMessage: expect.stringContaining('辱骂他人'),
    });
    // Bans are kept per kind: one for 'comment' doesn't stop Ben from publishing posts.
    await expect(server.publish(ben)).resolves.toBeDefined();
    // Moves one minute past the end of the ban without waiting.
    server.clockOffset += 11 * MINUTE;
    await expect(server.comment(ben, postId, 'Hello')).resolves.toBeDefined();
  });
});
