/*
 * Runs the app as Ann against a test back end while Ben, the post's author, writes and deletes
 * through his own client. Ben's changes reach Ann's list only when a test calls
 * `list.refetchLoaded()`, so each test changes the server first, then refetches and compares the
 * visible texts.
 */
import { describe, expect, it, onTestFinished } from 'vitest';
import { Comment, Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { ann, ben, startWorldForEachTest, world } from '@/test/testWorld';
import { PostDetailController } from '../page/PostDetailController';

startWorldForEachTest();

/** Ben publishes a post, and Ann opens it in the app. */
async function openBensPost() {
  const { postId } = await world.client(Post, ben).publish({ content: '早' });
  world.backend.reviews.decide('post', String(postId), true);
  const { services } = await world.openApp(ann);
  const page = new PostDetailController(services, { postId });
  onTestFinished(() => page.close());
  const { comments, panel } = page;
  const { list } = comments;
  // Ben's post has no comments yet, so the list is empty after this. A test that needs Ben's
  // comments in Ann's app has to refetch.
  await Promise.all([comments.load(), page.loadDetail()]);
  const bensPhone = world.client(Comment, ben);
  return {
    list,
    /** Ben writes a comment, or a reply to the comment with the given id. */
    async writeAsBen(content: string, replyId?: number) {
      return (await bensPhone.publish({ postId, content, replyId })).commentId;
    },
    /** Ann writes a comment, or a reply to the first comment. */
    async writeAsAnn(content: string, { isReply = false } = {}) {
      // A reply needs a loaded comment, because `list.items[0]` is read without a check.
      await panel.open(isReply ? list.items[0]!.comment : undefined);
      panel.draft.input.append(content);
      await panel.send();
    },
    async deleteAnnsCommentAsBen() {
      // Takes Ann's first comment or reply, so a test should let her write just one before calling
      // this.
      const [comment] = world.backend.posts.commentsBy(ann.id);
      await bensPhone.deleteComment({ commentId: comment!.id });
    },
    /** The texts that Ann sees: each comment with its replies. */
    visibleTexts: () =>
      list.items.map(({ comment, replies }) => [comment, ...replies].map(({ content }) => content)),
  };
}

describe('after the author of an open post has deleted a comment, a refresh', () => {
  it('removes the comment', async () => {
    const { list, writeAsAnn, deleteAnnsCommentAsBen, visibleTexts } = await openBensPost();
    await writeAsAnn('早安');
    expect(visibleTexts()).toEqual([['早安']]);
    await deleteAnnsCommentAsBen();
    // Ann's comment is kept in `TopThreads`, so an empty server page alone wouldn't hide it.
    // `removeDeleted` drops it because it is older than this request and missing from a page that
    // has no successor.
    await list.refetchLoaded();
    expect(visibleTexts()).toEqual([]);
  });

  it('removes the comment from its thread, and shows a newer reply', async () => {
    const { list, writeAsBen, writeAsAnn, deleteAnnsCommentAsBen, visibleTexts } = await openBensPost();
    const questionId = await writeAsBen('去哪儿？');
    await writeAsBen('海边', questionId);
    await writeAsBen('山上', questionId);
    // Without this, Ann's list would still be empty and there would be no first comment to reply
    // to.
    await list.refetchLoaded();
    await writeAsAnn('公园', { isReply: true });
    expect(visibleTexts()).toEqual([['去哪儿？', '公园', '海边', '山上']]);
    await deleteAnnsCommentAsBen();
    await writeAsBen('湖边', questionId);
    await list.refetchLoaded();
    // The own reply 公园 stood above the others. It must vanish from there too, while 湖边, written
    // after the deletion, is appended.
    expect(visibleTexts()).toEqual([['去哪儿？', '海边', '山上', '湖边']]);
  });
});
