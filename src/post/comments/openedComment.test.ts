import { describe, expect, it, vi } from 'vitest';
import { Comment as CommentService, Post as PostService } from '@/api/schema/gen/feed/v1/feed_pb';
import { createDeferred } from '@/app/createDeferred';
import {
  author,
  commentInfos,
  commentService,
  failRequest,
  NEW_COMMENT_ID,
  NEWEST_COMMENT_ID,
  openLoadedPost,
  openTestPost,
  POST_ID,
  replyInfos,
  self,
  setUpPostTests,
} from '../openTestPost';

setUpPostTests();

const HIGHLIGHT_MS = 2000;

/** Comments on the first, second and third page of the list. */
const FIRST_PAGE_COMMENT_ID = 140;
const SECOND_PAGE_COMMENT_ID = 120;
const THIRD_PAGE_COMMENT_ID = 101;
/** Replies to the newest comment. The server sends the first replies together with the comment. */
const FIRST_REPLY_ID = 212;
const LAST_REPLY_ID = 201;

describe('a comment that the user opens from a notification', () => {
  // A busy post has hundreds of pages of replies, so they are searched only if necessary.
  it.each([
    [
      'is on the second page',
      SECOND_PAGE_COMMENT_ID,
      { threadId: SECOND_PAGE_COMMENT_ID, searchesReplies: false },
    ],
    [
      'is a reply that has already loaded',
      FIRST_REPLY_ID,
      { threadId: NEWEST_COMMENT_ID, searchesReplies: false },
    ],
    ['is a reply on a later page', LAST_REPLY_ID, { threadId: NEWEST_COMMENT_ID, searchesReplies: true }],
  ])('is highlighted at the top of the list if it %s', async (_, commentId, expected) => {
    const { threadId, searchesReplies } = expected;
    const { comments, commentIds, calls } = await openLoadedPost({ commentId });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(commentId));
    expect(commentIds()[0]).toBe(threadId);
    expect(new Set(commentIds()).size).toBe(commentIds().length);
    await vi.advanceTimersByTimeAsync(HIGHLIGHT_MS);
    expect(comments.highlightedId).toBeUndefined();
    expect(calls.includes('GetCommentSubList')).toBe(searchesReplies);
  });

  it('isn’t searched for beyond the first two pages of comments', async () => {
    const { comments, commentIds, calls } = await openLoadedPost({ commentId: THIRD_PAGE_COMMENT_ID });
    await vi.waitFor(() => expect(commentIds()).toHaveLength(40));
    await vi.advanceTimersByTimeAsync(HIGHLIGHT_MS);
    expect(comments.highlightedId).toBeUndefined();
    expect(commentIds()).toEqual(commentInfos.slice(0, 40).map(({ commentId }) => commentId));
    expect(calls).not.toContain('GetCommentSubList');
  });

  it('moves to the top of the list even if the comments load only after a retry', async () => {
    const getCommentList = vi.fn(commentService.getCommentList!).mockImplementationOnce(failRequest);
    const { list, commentIds } = await openTestPost({
      commentId: FIRST_PAGE_COMMENT_ID,
      service: { getCommentList },
    });
    await vi.waitFor(() => expect(list.failed).toBe(true));
    await list.refresh();
    await vi.waitFor(() => expect(commentIds()[0]).toBe(FIRST_PAGE_COMMENT_ID));
  });

  it('isn’t searched for after the user has closed the post', async () => {
    const firstPage = createDeferred();
    const getCommentList = vi.fn<NonNullable<typeof commentService.getCommentList>>(async (...args) => {
      await firstPage.promise;
      return commentService.getCommentList!(...args);
    });
    const { lifecycle, list } = await openTestPost({
      commentId: SECOND_PAGE_COMMENT_ID,
      service: { getCommentList },
    });
    lifecycle.end();
    firstPage.resolve();
    await vi.waitFor(() => expect(list.loaded).toBe(true));
    await vi.advanceTimersByTimeAsync(HIGHLIGHT_MS);
    expect(getCommentList).toHaveBeenCalledOnce();
  });

  it('isn’t highlighted before the post has loaded', async () => {
    const postResponse = createDeferred<object>();
    const { comments, list } = await openTestPost({
      commentId: FIRST_PAGE_COMMENT_ID,
      backEnd: (router) => {
        router.service(PostService, { getDetail: () => postResponse.promise });
        router.service(CommentService, commentService);
      },
    });
    await vi.waitFor(() => expect(list.loaded).toBe(true));
    await vi.advanceTimersByTimeAsync(HIGHLIGHT_MS);
    expect(comments.highlightedId).toBeUndefined();
    postResponse.resolve({ sourceId: POST_ID, author });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(FIRST_PAGE_COMMENT_ID));
  });
});

describe('tapping a comment notification while the post is already open', () => {
  const NEW_REPLY_ID = 400;
  const newReply = { subCommentId: NEW_REPLY_ID, user: author, content: '你也早' };

  it('shows the new reply to the user’s comment', async () => {
    const replies: object[] = [];
    const ownComment = { commentId: NEW_COMMENT_ID, author: self, subList: replies };
    const { page, comments, list, sendComment } = await openLoadedPost({
      service: { getCommentList: () => ({ list: [ownComment, ...commentInfos.slice(0, 3)] }) },
    });
    await sendComment('早');
    replies.push(newReply);
    page.onReopen({ postId: POST_ID, commentId: NEW_REPLY_ID });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(NEW_REPLY_ID));
    expect(list.items).toMatchObject([
      { id: NEW_COMMENT_ID, replyIds: [NEW_REPLY_ID] },
      { id: 145, replyIds: [] },
      { id: 144, replyIds: [] },
      { id: 143, replyIds: [] },
    ]);
  });

  it('shows new likes on the user’s reply', async () => {
    const replies: object[] = [];
    const comment = { ...commentInfos[0], subCount: 1, subList: replies };
    const opened = await openLoadedPost({ service: { getCommentList: () => ({ list: [comment] }) } });
    const { page, comments, commentAt, repliesToFirst, sendComment } = opened;
    await sendComment('是的', commentAt(0));
    replies.push({ subCommentId: NEW_COMMENT_ID, user: self, content: '是的', likeCount: 1 });
    page.onReopen({ postId: POST_ID, commentId: NEW_COMMENT_ID });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(NEW_COMMENT_ID));
    expect(repliesToFirst()).toMatchObject([{ id: NEW_COMMENT_ID, likeCount: 1 }]);
  });

  it('highlights the new reply even if another reply was deleted', async () => {
    const replies: object[] = replyInfos.slice(0, 2);
    const { page, comments, commentAt, repliesToFirst, sendComment } = await openLoadedPost({
      service: {
        deleteComment: () => ({}),
        getCommentList: () => ({
          list: [{ ...commentInfos[0], subCount: replies.length, subList: replies.slice(0, 2) }],
        }),
        getCommentSubList: () => ({ list: replies }),
      },
    });
    await sendComment('是的', commentAt(0));
    await comments.remove(repliesToFirst()[0]!);
    replies.push(newReply);
    page.onReopen({ postId: POST_ID, commentId: NEW_REPLY_ID });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(NEW_REPLY_ID));
  });
});
