/*
 * Tests how likes and deletions show up in the lists of replies and likes. The first group calls
 * `like` and reads `isLiked` while the request is refused, repeated or followed by a lost
 * connection. The second builds one scenario with two people, opens both lists, then deletes a
 * post or a comment. Expectations without `eventually` check what the user sees before the server
 * has answered.
 */
import { create } from '@bufbuild/protobuf';
import { describe, expect, it, vi } from 'vitest';
import { FeedComment } from '@/api/client/feed';
import { Comment } from '@/api/schema/gen/feed/v1/feed_pb';
import { SdReplySchema } from '@/api/schema/gen/sns/v1/sns_pb';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { commentStoreOf } from '@/post/comments/Comment';
import { PostComments } from '@/post/comments/PostComments';
import { ann, eventually, world } from '@/test/testWorld';
import { likes } from './likes';
import { Replies } from './Replies';
import { app, openPage, publishPost, startAppForEachTest } from './testNotices';

startAppForEachTest();

describe('a like of a reply', () => {
  // The nonzero `commentId` makes this a like of a comment, so it goes through `likeComment`,
  // which the tests below replace. `isLiking` isn't set and defaults to false.
  const reply = create(SdReplySchema, { postId: 1, commentId: 2, userId: 3 });

  it('is undone if the server refuses the request', async () => {
    const replies = openPage(() => new Replies(app.services)).controller;
    // A refusal is a request that resolves to `false`, not one that throws.
    vi.spyOn(FeedComment, 'likeComment').mockResolvedValue(false);
    replies.like(reply);
    // Checked without waiting: the like shows at once and is taken back later.
    expect(replies.isLiked(reply)).toBe(true);
    await eventually(() => expect(replies.isLiked(reply)).toBe(false));
  });

  it('is sent only once if the user taps twice', async () => {
    const replies = openPage(() => new Replies(app.services)).controller;
    const request = vi.spyOn(FeedComment, 'likeComment').mockResolvedValue(true);
    replies.like(reply);
    // `isLiked` is already true here, so `like` returns before it reaches the queue.
    replies.like(reply);
    await mutationQueueOf(app.services).flush();
    expect(replies.isLiked(reply)).toBe(true);
    expect(request).toHaveBeenCalledOnce();
  });

  it('is still shown when the user reopens the page offline', async () => {
    const postId = await publishPost('有人吗');
    await world.client(Comment, world.person('本')).publish({ postId, content: '在' });
    const replies = openPage(() => new Replies(app.services)).controller;
    // `isLiked` is taken off its object, which works because `Replies` binds its methods with
    // `autoBind`.
    const areLiked = ({ notices, isLiked }: Replies) => notices.list.items.map(isLiked);
    // Until the list has loaded, there is no first item to like.
    await eventually(() => expect(areLiked(replies)).toEqual([false]));
    replies.like(replies.notices.list.items[0]!);
    await mutationQueueOf(app.services).flush();

    app.network.fault = 'offline';
    // This controller starts with an empty `likes` map of its own, so what the first page recorded
    // there doesn't help. `isLiked` can fall back to the reply's `isLiking`, which `reconcileLike`
    // fills.
    const next = openPage(() => new Replies(app.services)).controller;
    await eventually(() => expect(areLiked(next)).toEqual([true]));
  });
});

describe('the lists of received replies and likes', () => {
  /**
   * Ben replies to two posts of the user. He also replies to the user's comment below the second post, and
   * likes it. Opens the lists of replies and likes.
   */
  async function openWithReplies() {
    const bensComments = world.client(Comment, world.person('本'));
    const sunsetId = await publishPost('日落');
    const questionId = await publishPost('有人吗');
    await bensComments.publish({ postId: sunsetId, content: '真美' });
    await bensComments.publish({ postId: questionId, content: '在' });
    // The user's own comment never shows up among her replies. It is there to be answered and
    // liked by Ben.
    const { commentId } = await world.client(Comment, ann).publish({ postId: questionId, content: '谁' });
    await bensComments.publish({ postId: questionId, replyId: commentId, content: '我' });
    await bensComments.likeComment({ commentId });

    const replies = openPage(() => new Replies(app.services)).controller.notices.list;
    const likedItems = openPage(() => likes(app.services)).controller.list;
    const shown = () => ({
      replies: replies.items.map(({ content }) => content),
      liked: likedItems.items.map(({ content }) => content),
    });
    // Newest first: `我` was published last and `真美` first.
    await eventually(() => expect(shown()).toEqual({ replies: ['我', '在', '真美'], liked: ['谁'] }));
    return { shown, sunsetId, questionId, commentId };
  }

  it('drop the replies to a post as soon as the user deletes the post', async () => {
    const { shown, sunsetId } = await openWithReplies();
    // Awaited after the check, because the replies have to vanish before the server confirms.
    // `isRemovedFromLists` filters them out.
    const deleting = postStoreOf(app.services).delete(sunsetId);
    expect(shown()).toEqual({ replies: ['我', '在'], liked: ['谁'] });
    await deleting;
  });

  it('drop a comment’s likes and replies when the user deletes the comment', async () => {
    const { shown, questionId, commentId } = await openWithReplies();
    const comments = new PostComments(app.services, questionId);
    // The `!` in the next line relies on the comment being in the store.
    await comments.load();
    const deleting = comments.remove(commentStoreOf(app.services).get(commentId)!);
    // Just the likes are checked here, as `likes` filters by the deleted comment itself. Ben's
    // answer `我` is a comment of its own and goes when the list reloads after the deletion has
    // settled.
    expect(shown().liked).toEqual([]);
    await deleting;
    await eventually(() => expect(shown()).toEqual({ replies: ['在', '真美'], liked: [] }));
    comments.close();
  });
});
