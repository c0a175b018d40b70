/*
 * Checks how a post finds, raises and highlights the comment that a notification points to, both
 * when the post is opened and when it is already open. The tests fill a fake comment server, open
 * the post with a `commentId`, and wait for `highlightedId`, which is set only after the search
 * has ended. Positions matter: the server lists newer comments first, so the number of newer
 * comments decides on which page the target lies. Request counts show that the search stops where
 * it should.
 */
import { describe, expect, it, vi } from 'vitest';
import { Comment as CommentService, Post as PostService } from '@/api/schema/gen/feed/v1/feed_pb';
import { createDeferred } from '@/app/createDeferred';
import { author, delayResponse, FakeCommentServer } from '../FakeCommentServer';
import { failRequest, openLoadedPost, openTestPost, POST_ID, setUpPostTests } from '../openTestPost';

setUpPostTests();

/** The app loads this many comments at a time. */
const PAGE_SIZE = 20;
/**
 * Must match the constant of the same name in `PostComments`, which isn't exported.
 */
const HIGHLIGHT_MS = 2000;

/** Creates a server with an old comment below newer ones. */
function createServerWithOldComment({ newerComments }: { newerComments: number }) {
  // The old comment is added first, so it gets the last place. With 20 newer comments it is the
  // 21st, the first one on the second page; with 40 it is the 41st, on the third page.
  const server = new FakeCommentServer();
  const oldComment = server.addComment('去哪儿？');
  server.addComments(newerComments, '早');
  return { server, oldComment };
}

describe('a comment that the user opens from a notification', () => {
  it('moves from the second page to the top, and is highlighted for two seconds', async () => {
    const { server, oldComment } = createServerWithOldComment({ newerComments: PAGE_SIZE });
    const { comments, visibleTexts } = await openLoadedPost({ server, commentId: oldComment.id });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(oldComment.id));
    expect(visibleTexts()).toEqual([['去哪儿？'], ...Array(PAGE_SIZE).fill(['早'])]);
    // Advancing the clock by the full duration fires the timer that clears `highlightedId`. The
    // comment stays at the top; only the highlight ends.
    await vi.advanceTimersByTimeAsync(HIGHLIGHT_MS);
    expect(comments.highlightedId).toBeUndefined();
  });

  it('moves to the top together with its thread if it is a reply', async () => {
    const server = new FakeCommentServer();
    const question = server.addComment('去哪儿？');
    const firstReply = server.addReply(question, '海边');
    // The thread now has 13 replies, but only the first two are expected on screen. The target is
    // one of them, so `findThread` succeeds right after the first page.
    server.addReplies(question, 12, '山上');
    server.addComment('早');
    const { comments, visibleTexts } = await openLoadedPost({ server, commentId: firstReply.id });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(firstReply.id));
    expect(visibleTexts()).toEqual([['去哪儿？', '海边', '山上'], ['早']]);
    // The server sends the first replies with their comment. A busy post has hundreds of pages of other
    // replies, so the app must not search them without need.
    expect(server.getCommentSubList).not.toHaveBeenCalled();
  });

  it('is found even if it is a reply that the server sends only on request', async () => {
    const server = new FakeCommentServer();
    const question = server.addComment('去哪儿？');
    // These 12 replies come before the target, so it is the 13th and doesn't arrive with its
    // comment. `loadComment` has to go through `findReply` to get it.
    server.addReplies(question, 12, '山上');
    const lastReply = server.addReply(question, '海边');
    const { comments, visibleTexts } = await openLoadedPost({ server, commentId: lastReply.id });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(lastReply.id));
    // The found reply is shown above the two that came with the comment, and the replies between
    // them stay hidden.
    expect(visibleTexts()).toEqual([['去哪儿？', '海边', '山上', '山上']]);
  });

  it.each([
    ['first', { newerComments: 1 }],
    ['second', { newerComments: PAGE_SIZE }],
  ])('stays at the top after a refresh if it is on the %s page', async (_, { newerComments }) => {
    const { server, oldComment } = createServerWithOldComment({ newerComments });
    const { comments, list, visibleTexts } = await openLoadedPost({ server, commentId: oldComment.id });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(oldComment.id));
    // The two cases survive for different reasons. With one newer comment, the target is on the
    // refetched first page. With 20, it isn't, but its id is lower than the oldest id on that
    // page, so `removeDeleted` can't take it for deleted and keeps it.
    await list.refresh();
    expect(visibleTexts()).toEqual([['去哪儿？'], ...Array(newerComments).fill(['早'])]);
  });

  it('isn’t searched for beyond the first two pages of comments', async () => {
    // The target is the 41st comment, one place beyond the two pages that are searched.
    const { server, oldComment } = createServerWithOldComment({ newerComments: 2 * PAGE_SIZE });
    // The app must not search these replies either, because they are newer than the comment.
    server.addReplies(server.comments[0]!, 12);
    const { comments, list } = await openLoadedPost({ server, commentId: oldComment.id });
    await vi.waitFor(() => expect(list.items).toHaveLength(2 * PAGE_SIZE));
    // Gives a search that wrongly went on the time to show itself before the checks below.
    await vi.advanceTimersByTimeAsync(HIGHLIGHT_MS);
    expect(comments.highlightedId).toBeUndefined();
    expect(list.items).toHaveLength(2 * PAGE_SIZE);
    // All 40 loaded comments have higher ids than the target, so `loadComment` has no thread left
    // whose replies it could search.
    expect(server.getCommentSubList).not.toHaveBeenCalled();
  });

  it('moves to the top even if the comments load only after a retry', async () => {
    const { server, oldComment } = createServerWithOldComment({ newerComments: PAGE_SIZE });
    // Only the first request fails. Until a retry succeeds, `isIdle` is false because
    // `list.failed` is true, so the search waits instead of giving up.
    server.getCommentList.mockImplementationOnce(failRequest);
    const { list, visibleTexts } = await openTestPost({ server, commentId: oldComment.id });
    await vi.waitFor(() => expect(list.failed).toBe(true));
    // The retry brings only the first page. The waiting search then loads the second one, where
    // the target is.
    await list.refresh();
    await vi.waitFor(() => expect(visibleTexts()[0]).toEqual(['去哪儿？']));
  });

  it('isn’t searched for after the user has closed the post', async () => {
    const { server, oldComment } = createServerWithOldComment({ newerComments: PAGE_SIZE });
    // Holds back the first page, so that the post can be closed while the request is still
    // running.
    const sendFirstPage = delayResponse(server.getCommentList);
    const { lifecycle, list } = await openTestPost({ server, commentId: oldComment.id });
    lifecycle.end();
    sendFirstPage();
    await vi.waitFor(() => expect(list.loaded).toBe(true));
    await vi.advanceTimersByTimeAsync(HIGHLIGHT_MS);
    // The target is on the second page, so a search that was still active would have made a second
    // request.
    expect(server.getCommentList).toHaveBeenCalledOnce();
  });

  it('isn’t highlighted before the post has loaded', async () => {
    const server = new FakeCommentServer();
    const comment = server.addComment('去哪儿？');
    const postResponse = createDeferred<object>();
    const { comments, list } = await openTestPost({
      commentId: comment.id,
      // The comments load normally, but `getDetail` doesn't answer until the test resolves the
      // promise. This separates the loading of the list from that of the post.
      backEnd: (router) => {
        router.service(PostService, { getDetail: () => postResponse.promise });
        router.service(CommentService, server);
      },
    });
    await vi.waitFor(() => expect(list.loaded).toBe(true));
    await vi.advanceTimersByTimeAsync(HIGHLIGHT_MS);
    // The comment is already in the list, but `isIdle` also requires the post, so `loadComment` is
    // still waiting.
    expect(comments.highlightedId).toBeUndefined();
    postResponse.resolve({ sourceId: POST_ID, author });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(comment.id));
  });
});

describe('tapping a comment notification while the post is already open', () => {
  it('shows the new reply to the user’s comment', async () => {
    const server = new FakeCommentServer();
    server.addComment('早');
    const { page, comments, sendComment, visibleTexts } = await openLoadedPost({ server });
    await sendComment('去哪儿？');
    // The user's comment is the newest, so it is the first on the server. The app's copy of its
    // thread was made before this reply existed.
    const reply = server.addReply(server.comments[0]!, '海边');
    page.onReopen({ postId: POST_ID, commentId: reply.id });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(reply.id));
    // The user's thread was already at the top, without the reply. `moveToTopOf` replaces it with
    // the refetched version that has the same id, rather than keeping the outdated one or listing
    // both.
    expect(visibleTexts()).toEqual([['去哪儿？', '海边'], ['早']]);
  });

  it('shows new likes on the user’s reply', async () => {
    const server = new FakeCommentServer();
    const question = server.addComment('去哪儿？');
    const { page, comments, appCopyOf, sendComment } = await openLoadedPost({ server });
    await sendComment('海边', question);
    const ownReply = question.replies[0]!;
    // Changes only the server's copy, so the app can learn of the like only by fetching the reply
    // again.
    ownReply.likeCount = 1;
    page.onReopen({ postId: POST_ID, commentId: ownReply.id });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(ownReply.id));
    expect(appCopyOf(ownReply).likeCount).toBe(1);
  });

  it('highlights the new reply even if another reply was deleted', async () => {
    const server = new FakeCommentServer();
    const question = server.addComment('去哪儿？');
    const deletedReply = server.addReply(question, '山上');
    server.addReply(question, '湖边');
    const { page, comments, appCopyOf, sendComment, visibleTexts } = await openLoadedPost({ server });
    await sendComment('公园', question);
    // Leaves 湖边 and the user's 公园 on the server. With 海边 added below, there are again three
    // replies, as many as before the deletion, but not the same ones.
    await comments.remove(appCopyOf(deletedReply));
    const newReply = server.addReply(question, '海边');
    page.onReopen({ postId: POST_ID, commentId: newReply.id });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(newReply.id));
    // The user's own reply stays above the others, although 湖边 is older and 海边 is newer.
    expect(visibleTexts()).toEqual([['去哪儿？', '公园', '湖边', '海边']]);
  });
});
