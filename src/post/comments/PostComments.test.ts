/*
 * Runs the comments of a post against a fake server and checks paging, retries, reloads, deletions
 * and likes. Most tests change something through the app's controllers and then compare the
 * visible threads or the comment count with what the server holds. Objects such as `question`
 * belong to the server, and `appCopyOf` finds the app's version of them. Races are staged by
 * holding back a response while the user acts, and by advancing the timers past the debounce of
 * the mutation queue.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { Comment as CommentService, Post as PostService } from '@/api/schema/gen/feed/v1/feed_pb';
import { MUTATION_DEBOUNCE_MS } from '@/app/sync/MutationQueue';
import { author, delayResponse, FakeCommentServer } from '../FakeCommentServer';
import { failRequest, openLoadedPost, openTestPost, POST_ID, setUpPostTests } from '../openTestPost';
import { PostDetailController } from '../page/PostDetailController';

setUpPostTests();

/** The app loads this many comments at a time. */
const PAGE_SIZE = 20;
/** The app loads this many replies at a time. The first two come with their comment. */
const REPLY_PAGE_SIZE = 10;

/** Opens a post with the comment “早” and a newer question, which has the given number of replies. */
async function openQuestion({ replyCount }: { replyCount: number }) {
  const server = new FakeCommentServer();
  server.addComment('早');
  const question = server.addComment('去哪儿？');
  server.addReplies(question, replyCount, '山上');
  const opened = await openLoadedPost({ server });
  // The thread is looked up on every call, because a reload can replace the `CommentThread` object
  // and a stored one would then be outdated.
  return { ...opened, question, thread: () => opened.comments.findThread(question.id)! };
}

const idsOf = (items: readonly { id: number }[]) => items.map(({ id }) => id);

describe('the list of comments on a post', () => {
  it('loads page by page without gaps or duplicates, even if a request fails', async () => {
    const server = new FakeCommentServer();
    // 41 comments make three pages of 20, 20 and 1.
    server.addComments(2 * PAGE_SIZE + 1);
    const { list } = await openLoadedPost({ server });
    // Only the next request fails, which is the one for the second page. The two calls after the
    // failure then have to load the second and third pages.
    server.getCommentList.mockImplementationOnce(failRequest);
    await list.loadMore();
    expect(list.more).toBe('failed');
    await list.loadMore();
    await list.loadMore();
    // Comparing the ids in order reveals gaps, duplicates and a wrong order at once.
    expect(idsOf(list.items)).toEqual(idsOf(server.comments));
    expect(list.more).toBe('ended');
  });

  it('can continue loading the replies to a comment after a failed request', async () => {
    const { server, question, thread } = await openQuestion({ replyCount: REPLY_PAGE_SIZE + 1 });
    await thread().loadMore();
    // Two replies came with the comment and the first page brings the list to 10, not 12, so
    // replies that arrive twice must be merged.
    expect(thread().replyIds).toHaveLength(REPLY_PAGE_SIZE);
    server.getCommentSubList.mockImplementationOnce(failRequest);
    await thread().loadMore();
    expect(thread().replyIds).toHaveLength(REPLY_PAGE_SIZE);
    // The failed request must leave the cursor alone: 10 of 11 replies are loaded, and the next
    // call fetches the last one.
    expect(thread().hasMore).toBe(true);
    await thread().loadMore();
    expect(thread().replyIds).toEqual(idsOf(question.replies));
    expect(thread().hasMore).toBe(false);
  });

  it('still contains all loaded replies after a refresh', async () => {
    const { list, question, thread } = await openQuestion({ replyCount: REPLY_PAGE_SIZE + 1 });
    await thread().loadMore();
    await thread().loadMore();
    // The reload starts with a new thread that has only the first two replies. It must request
    // pages until it has as many as the earlier thread, which is 11.
    await list.refetchLoaded();
    expect(thread().replyIds).toEqual(idsOf(question.replies));
  });
});

describe('after a failed request for a post and its comments, a retry', () => {
  /** Opens a post with three pages of comments while the server can't be reached. */
  async function openPostWithoutConnection() {
    const server = new FakeCommentServer();
    // With three pages, the list still has more to load after two of them, so `more` can return to
    // 'idle' rather than 'ended'.
    server.addComments(3 * PAGE_SIZE);
    // An object rather than a plain boolean, so that tests can switch the connection after the
    // handlers have been created. The handlers read it on each request.
    const connection = { isDown: true };
    const opened = await openTestPost({
      backEnd: (router) => {
        router.service(PostService, {
          getDetail: () => (connection.isDown ? failRequest() : { sourceId: POST_ID, author }),
        });
        router.service(CommentService, {
          getCommentList: (...args) => (connection.isDown ? failRequest() : server.getCommentList(...args)),
        });
      },
    });
    const { page, list } = opened;
    const waitForFailure = () =>
      vi.waitFor(() => {
        expect(page.hasFailed).toBe(true);
        expect(list.failed).toBe(true);
      });
    // Only the post is requested here. The comments have to recover as a consequence, without a
    // retry of their own.
    const retryPost = async () => {
      connection.isDown = false;
      await page.loadDetail();
      await vi.waitFor(() => expect(list).toMatchObject({ failed: false, more: 'idle' }));
    };
    await waitForFailure();
    return { ...opened, connection, waitForFailure, retryPost };
  }

  it('loads the comments together with the post', async () => {
    const { list, retryPost } = await openPostWithoutConnection();
    await retryPost();
    expect(list.items).toHaveLength(PAGE_SIZE);
  });

  it('keeps the comments that earlier requests had loaded', async () => {
    const { connection, page, list, waitForFailure, retryPost } = await openPostWithoutConnection();
    await retryPost();
    await list.loadMore();
    connection.isDown = true;
    // Both requests fail while two pages are loaded. The retry must bring back all 40 comments,
    // not just the first 20.
    await Promise.all([page.loadDetail(), list.refetchLoaded()]);
    await waitForFailure();
    await retryPost();
    expect(list.items).toHaveLength(2 * PAGE_SIZE);
  });
});

describe('while comments are being reloaded,', () => {
  it.each([
    ['first', 1],
    ['second', 2],
  ])('a new like and a new reply stay visible until the %s page arrives', async (_, pageNumber) => {
    const server = new FakeCommentServer();
    server.addComments(2 * PAGE_SIZE);
    const question = server.addComment('去哪儿？');
    const { comments, list, appCopyOf, visibleTexts, sendComment } = await openLoadedPost({ server });
    // A reload fetches as many pages as are loaded, so the second page has to be loaded first for
    // its request to occur.
    if (pageNumber === 2) await list.loadMore();
    // Clears the recorded calls, so that the count below includes only requests of the reload.
    server.getCommentList.mockClear();
    const sendResponse = delayResponse(server.getCommentList, pageNumber);
    const reloading = list.refetchLoaded();
    // The like and the reply must come after the request has left and before its response arrives.
    // Waiting here ensures that order.
    await vi.waitFor(() => expect(server.getCommentList).toHaveBeenCalledTimes(pageNumber));

    comments.like(appCopyOf(question));
    await sendComment('海边', question);
    // Likes are sent only after the debounce time. The server thus knows about the like before the
    // held response, which is older, reaches the app.
    await vi.advanceTimersByTimeAsync(MUTATION_DEBOUNCE_MS);
    await vi.waitFor(() => expect(server.likeComment).toHaveBeenCalled());
    sendResponse();
    expect(await reloading).toBe(true);

    expect(appCopyOf(question).like).toBe(true);
    expect(visibleTexts()[0]).toEqual(['去哪儿？', '海边']);
    // The reply counts exactly once: the server had 0 replies at the time of the request, and the
    // user has added 1 since.
    expect(list.items[0]!.replyCount).toBe(1);
  });

  it('a new comment stays visible although the response doesn’t contain the comment', async () => {
    const server = new FakeCommentServer();
    server.addComment('去哪儿？');
    const { list, visibleTexts, sendComment } = await openLoadedPost({ server });
    server.getCommentList.mockClear();
    const sendResponse = delayResponse(server.getCommentList);
    const reloading = list.refetchLoaded();
    await vi.waitFor(() => expect(server.getCommentList).toHaveBeenCalled());
    await sendComment('早');
    sendResponse();
    expect(await reloading).toBe(true);
    expect(visibleTexts()).toEqual([['早'], ['去哪儿？']]);
  });
});

it('the user’s new reply stays visible after a refresh, although the server sends only older ones', async () => {
  const { list, question, appCopyOf, visibleTexts, sendComment } = await openQuestion({ replyCount: 12 });
  await sendComment('海边', question);
  // The server appends the new reply as the 13th, but sends only the first two with the comment.
  // The refreshed list therefore doesn't contain it.
  const ownReply = question.replies.at(-1)!;
  expect(appCopyOf(ownReply).releaseTime).toBe('刚刚');
  // Moves the clock forward by five hours. The argument is evaluated before the mocked value takes
  // effect, so it still uses the real time.
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 5 * 3_600_000);
  // Restores the clock even if an expectation fails, so that later tests aren't affected.
  onTestFinished(() => now.mockRestore());
  await list.refetchLoaded();
  expect(visibleTexts()).toEqual([['去哪儿？', '海边', '山上', '山上'], ['早']]);
  // The response lacks this reply, so the new text can only come from the app's own update of the
  // relative times.
  expect(appCopyOf(ownReply).releaseTime).toBe('5小时前');
});

describe('the button that loads more replies', () => {
  it('stays visible while the server has more replies, even after a deletion', async () => {
    const { comments, question, appCopyOf, thread } = await openQuestion({ replyCount: 3 });
    await comments.remove(appCopyOf(question.replies[0]!));
    // The thread compares the server's 3 replies with the 2 loaded ids. Deleting a reply changes
    // neither number, so the third reply stays reachable.
    expect(thread().hasMore).toBe(true);
  });

  it('disappears once all replies are loaded', async () => {
    const { list, question, thread, visibleTexts, sendComment } = await openQuestion({ replyCount: 2 });
    await sendComment('海边', question);
    await list.refetchLoaded();
    expect(visibleTexts()).toEqual([['去哪儿？', '海边', '山上', '山上'], ['早']]);
    // After the refresh the server counts 3 replies, including the user's, but sends 2 with the
    // comment. The earlier thread was complete with 3, so the reload fetches another page, and 3
    // of 3 are loaded.
    expect(thread().hasMore).toBe(false);
  });
});

describe('when the user deletes a comment or reply', () => {
  it('the post’s comment count drops by one for a deleted reply', async () => {
    const { comments, question, appCopyOf, visibleTexts, commentCount } = await openQuestion({
      replyCount: 2,
    });
    await comments.remove(appCopyOf(question.replies[0]!));
    expect(visibleTexts()).toEqual([['去哪儿？', '山上'], ['早']]);
    // Two comments and two replies make 4, minus the deleted one.
    expect(commentCount()).toBe(3);
  });

  it('a comment and all its replies are subtracted from the post’s comment count', async () => {
    const { comments, question, appCopyOf, visibleTexts, commentCount } = await openQuestion({
      replyCount: 12,
    });
    expect(commentCount()).toBe(14);
    await comments.remove(appCopyOf(question));
    expect(visibleTexts()).toEqual([['早']]);
    // Only two of the 12 replies are loaded, yet all of them must be subtracted together with
    // their comment: 14 - 13 = 1.
    expect(commentCount()).toBe(1);
  });

  it('a reply that was deleted before its comment is subtracted only once', async () => {
    const { comments, question, appCopyOf, commentCount } = await openQuestion({ replyCount: 2 });
    await comments.remove(appCopyOf(question.replies[0]!));
    await comments.remove(appCopyOf(question));
    // The first deletion takes 4 to 3. The second may subtract only the comment and its one
    // remaining reply.
    expect(commentCount()).toBe(1);
  });

  it('the post’s comment count stays correct even if the user has just added a reply', async () => {
    const opened = await openQuestion({ replyCount: 3 });
    const { comments, list, question, appCopyOf, commentCount, sendComment } = opened;
    await comments.remove(appCopyOf(question.replies[0]!));
    await list.refetchLoaded();
    await sendComment('海边', question);
    await list.refetchLoaded();
    // The count goes from 5 to 4 with the deletion and back to 5 with the new reply. Neither
    // refresh may count that reply again.
    expect(commentCount()).toBe(5);
    await comments.remove(appCopyOf(question));
    expect(commentCount()).toBe(1);
  });

  it('the comment count stays correct if the server had already sent the user’s new, deleted reply', async () => {
    const opened = await openQuestion({ replyCount: 3 });
    const { comments, question, thread, appCopyOf, visibleTexts, commentCount, sendComment } = opened;
    await sendComment('海边', question);
    // This page already contains the user's new reply. The thread must not add it to the ids that
    // `serverCount` covers, because that count is still 3.
    await thread().loadMore();
    await comments.remove(appCopyOf(question.replies.at(-1)!));
    expect(visibleTexts()).toEqual([['去哪儿？', '山上', '山上', '山上'], ['早']]);
    await comments.remove(appCopyOf(question));
    // The total is 6 after sending and 5 after deleting the reply. The comment then takes its 3
    // older replies with it. If the deleted reply were also subtracted from those 3, the result
    // would be 2.
    expect(commentCount()).toBe(1);
  });

  it('the comment disappears, even if the list has just been refreshed', async () => {
    const { comments, list, question, appCopyOf, visibleTexts, commentCount } = await openQuestion({
      replyCount: 0,
    });
    // Taken before the refresh on purpose: removing must work with an outdated copy of the
    // comment.
    const comment = appCopyOf(question);
    await list.refresh();
    await comments.remove(comment);
    expect(visibleTexts()).toEqual([['早']]);
    expect(commentCount()).toBe(1);
  });
});

describe('a like on a comment', () => {
  const liked = { like: true, likeCount: 1 };

  it('is rolled back if the server refuses it', async () => {
    const { server, comments, question, appCopyOf } = await openQuestion({ replyCount: 0 });
    server.likeComment.mockImplementation(failRequest);
    comments.like(appCopyOf(question));
    // The like shows before any request is sent, and is undone only once the server has refused
    // it.
    expect(appCopyOf(question)).toMatchObject(liked);
    await vi.advanceTimersByTimeAsync(MUTATION_DEBOUNCE_MS);
    await vi.waitFor(() => expect(appCopyOf(question)).toMatchObject({ like: false, likeCount: 0 }));
  });

  it('stays visible if the comments are refreshed before the like has been sent', async () => {
    const { comments, list, question, appCopyOf } = await openQuestion({ replyCount: 0 });
    comments.like(appCopyOf(question));
    // The server doesn't know about the like yet, so its response says the opposite. The unsent
    // change has to win over it.
    await list.refresh();
    expect(appCopyOf(question)).toMatchObject(liked);
  });

  it('stays visible if the user immediately closes and reopens the post', async () => {
    const { page, services, comments, question, appCopyOf } = await openQuestion({ replyCount: 1 });
    const [reply] = question.replies;
    comments.like(appCopyOf(question));
    comments.like(appCopyOf(reply!));
    // The debounce time hasn't passed, so closing the page must not discard the two likes.
    page.close();
    // The second controller gets the same `services`, and thereby the comment store of the same
    // session.
    const reopened = new PostDetailController(services, { postId: POST_ID }).comments;
    await reopened.load();
    expect(appCopyOf(question)).toMatchObject(liked);
    expect(appCopyOf(reply!)).toMatchObject(liked);
  });
});

describe('a comment that was deleted on the server', () => {
  it.each([
    ['first', { newerComments: 1 }],
    ['second', { newerComments: PAGE_SIZE }],
  ])('disappears when the user tries to like it on the %s page', async (_, { newerComments }) => {
    const server = new FakeCommentServer();
    server.addComment('早');
    const question = server.addComment('去哪儿？');
    server.addComments(newerComments, '早');
    // The app shows the question at the top, because the user has opened it from a notification.
    const { comments, appCopyOf, visibleTexts } = await openLoadedPost({ server, commentId: question.id });
    await vi.waitFor(() => expect(visibleTexts()[0]).toEqual(['去哪儿？']));
    // The app isn't told about the deletion; it finds out when the server rejects the like.
    server.delete(question);
    comments.like(appCopyOf(question));
    await vi.advanceTimersByTimeAsync(MUTATION_DEBOUNCE_MS);
    // What remains is the older comment and the newer ones, so 2 or 21 threads with the same text.
    await vi.waitFor(() => expect(visibleTexts()).toEqual(Array(newerComments + 1).fill(['早'])));
  });

  it('disappears when the user tries to reply to it', async () => {
    const { server, question, visibleTexts, sendComment } = await openQuestion({ replyCount: 0 });
    server.delete(question);
    // Sending fails because the comment no longer exists, and that failure must also remove the
    // comment from the list.
    await sendComment('海边', question);
    await vi.waitFor(() => expect(visibleTexts()).toEqual([['早']]));
  });
});
