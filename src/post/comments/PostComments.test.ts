import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { Comment as CommentService, Post as PostService } from '@/api/schema/gen/feed/v1/feed_pb';
import { createDeferred } from '@/app/createDeferred';
import { MUTATION_DEBOUNCE_MS } from '@/app/sync/MutationQueue';
import {
  author,
  COMMENT_COUNT,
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
import { PostDetailController } from '../page/PostDetailController';

setUpPostTests();

/**
 * Fakes a server whose newest comment has the given replies. As on the real server, the list of comments
 * contains only two of them.
 */
const serviceWithReplies = (replies: object[]) => ({
  getCommentList: () => ({
    list: [{ ...commentInfos[0]!, subCount: replies.length, subList: replies.slice(0, 2) }],
  }),
  getCommentSubList: () => ({ list: replies }),
});

describe('the list of comments on a post', () => {
  it('loads page by page without gaps or duplicates, even if a request fails', async () => {
    const getCommentList = vi.fn(commentService.getCommentList!);
    const { list, commentIds } = await openLoadedPost({ service: { getCommentList } });
    getCommentList.mockImplementationOnce(failRequest);
    await list.loadMore();
    expect(list.more).toBe('failed');
    await list.loadMore();
    await list.loadMore();
    expect(commentIds()).toEqual(commentInfos.map(({ commentId }) => commentId));
    expect(list.more).toBe('ended');
  });

  it('can continue loading the replies to a comment after a failed request', async () => {
    const getCommentSubList = vi.fn(commentService.getCommentSubList!);
    const { list } = await openLoadedPost({ service: { getCommentSubList } });
    const thread = list.items[0]!;
    await thread.loadMore();
    expect(thread.replyIds).toHaveLength(10);
    getCommentSubList.mockImplementationOnce(failRequest);
    await thread.loadMore();
    expect(thread.replyIds).toHaveLength(10);
    expect(thread.hasMore).toBe(true);
    await thread.loadMore();
    expect(thread.replyIds).toEqual(replyInfos.map(({ subCommentId }) => subCommentId));
    expect(thread.hasMore).toBe(false);
  });

  it('still contains all loaded replies after a refresh', async () => {
    const { list } = await openLoadedPost();
    await list.items[0]!.loadMore();
    await list.items[0]!.loadMore();
    await list.refetchLoaded();
    expect(list.items[0]!.replyIds).toEqual(replyInfos.map(({ subCommentId }) => subCommentId));
  });
});

describe('after a failed request for a post and its comments, a retry', () => {
  async function openPostWithoutServer() {
    const server = { isDown: true };
    const opened = await openTestPost({
      backEnd: (router) => {
        router.service(PostService, {
          getDetail: () => (server.isDown ? failRequest() : { sourceId: POST_ID, author }),
        });
        router.service(CommentService, {
          getCommentList: (request, context) =>
            server.isDown ? failRequest() : commentService.getCommentList!(request, context),
        });
      },
    });
    const { page, list } = opened;
    const waitForFailure = () =>
      vi.waitFor(() => {
        expect(page.hasFailed).toBe(true);
        expect(list.failed).toBe(true);
      });
    const retryPost = async () => {
      server.isDown = false;
      await page.loadDetail();
      await vi.waitFor(() => expect(list).toMatchObject({ failed: false, more: 'idle' }));
    };
    await waitForFailure();
    return { ...opened, server, waitForFailure, retryPost };
  }

  it('loads the comments together with the post', async () => {
    const { list, retryPost } = await openPostWithoutServer();
    await retryPost();
    expect(list.items).toHaveLength(20);
  });

  it('keeps the comments that earlier requests had loaded', async () => {
    const { server, page, list, waitForFailure, retryPost } = await openPostWithoutServer();
    await retryPost();
    await list.loadMore();
    server.isDown = true;
    await Promise.all([page.loadDetail(), list.refetchLoaded()]);
    await waitForFailure();
    await retryPost();
    expect(list.items).toHaveLength(40);
  });
});

it.each([
  ['first', { loadedPages: 0 }],
  ['second', { loadedPages: 1 }],
])(
  'a new like and a new reply stay visible while the %s page of comments is reloaded',
  async (_, { loadedPages }) => {
    const getCommentList = vi.fn(commentService.getCommentList!);
    const likeComment = vi.fn(() => ({}));
    const opened = await openLoadedPost({ service: { getCommentList, likeComment } });
    const { comments, list, commentAt, repliesToFirst, sendComment } = opened;
    for (let page = 0; page < loadedPages; page++) {
      await list.loadMore();
      getCommentList.mockImplementationOnce(commentService.getCommentList!);
    }
    const delay = createDeferred();
    const delayedResponse = vi.fn(async (...args: Parameters<typeof getCommentList>) => {
      await delay.promise;
      return commentService.getCommentList!(...args);
    });
    getCommentList.mockImplementationOnce(delayedResponse);
    const refetched = list.refetchLoaded();
    await vi.waitFor(() => expect(delayedResponse).toHaveBeenCalled());

    const [previousThread] = list.items;
    comments.like(commentAt(0));
    await sendComment('是的', commentAt(0));
    await vi.advanceTimersByTimeAsync(MUTATION_DEBOUNCE_MS);
    await vi.waitFor(() => expect(likeComment).toHaveBeenCalled());
    delay.resolve();
    await refetched;

    const [thread] = list.items;
    expect(thread).not.toBe(previousThread);
    expect(commentAt(0).like).toBe(true);
    expect(repliesToFirst()[0]!.content).toBe('是的');
    expect(thread!.replyCount).toBe(replyInfos.length + 1);
  },
);

it('the user’s new reply stays visible even if a refresh doesn’t return the reply yet', async () => {
  const { list, commentAt, repliesToFirst, sendComment } = await openLoadedPost();
  await sendComment('是的', commentAt(0));
  const newReply = () => repliesToFirst()[0];
  expect(newReply()).toMatchObject({ content: '是的', releaseTime: '刚刚' });
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 5 * 3_600_000);
  onTestFinished(() => now.mockRestore());
  await list.refetchLoaded();
  expect(newReply()).toMatchObject({ content: '是的', releaseTime: '5小时前' });
});

it('the user’s new comment stays visible if the server answers an earlier request without it', async () => {
  const response = createDeferred<object>();
  const getCommentList = vi.fn(commentService.getCommentList!);
  const { list, commentIds, sendComment } = await openLoadedPost({ service: { getCommentList } });
  getCommentList.mockClear().mockReturnValueOnce(response.promise);
  const refreshed = list.refresh();
  await vi.waitFor(() => expect(getCommentList).toHaveBeenCalled());
  await sendComment('早');
  response.resolve({ list: commentInfos.slice(0, 3) });
  await refreshed;
  expect(commentIds()).toEqual([NEW_COMMENT_ID, 145, 144, 143]);
});

describe('the button that loads more replies', () => {
  it('stays visible while the server has more replies, even after a deletion', async () => {
    const { comments, list, repliesToFirst } = await openLoadedPost({
      service: serviceWithReplies(replyInfos.slice(0, 3)),
    });
    await comments.remove(repliesToFirst()[0]!);
    expect(list.items[0]!.hasMore).toBe(true);
  });

  it('disappears once all replies are loaded', async () => {
    const replies: object[] = replyInfos.slice(0, 2);
    const { list, commentAt, repliesToFirst, sendComment } = await openLoadedPost({
      service: serviceWithReplies(replies),
    });
    await sendComment('是的', commentAt(0));
    replies.push({ subCommentId: NEW_COMMENT_ID, user: self });
    await list.refetchLoaded();
    expect(repliesToFirst()).toHaveLength(3);
    expect(list.items[0]!.hasMore).toBe(false);
  });
});

describe('when the user deletes a comment or reply', () => {
  it('the post’s comment count drops by one for a deleted reply', async () => {
    const { comments, commentCount, repliesToFirst } = await openLoadedPost();
    await comments.remove(repliesToFirst()[0]!);
    expect(repliesToFirst()).toHaveLength(1);
    expect(commentCount()).toBe(COMMENT_COUNT - 1);
  });

  it('a comment and all its replies are subtracted from the post’s comment count', async () => {
    const { comments, commentIds, commentCount, commentAt } = await openLoadedPost();
    await comments.remove(commentAt(0));
    expect(commentIds()[0]).toBe(NEWEST_COMMENT_ID - 1);
    expect(commentCount()).toBe(COMMENT_COUNT - 1 - replyInfos.length);
  });

  it('the post’s comment count stays correct even if the user has just added a reply', async () => {
    const replies: object[] = replyInfos.slice(0, 3);
    const { comments, list, commentAt, repliesToFirst, commentCount, sendComment } = await openLoadedPost({
      service: serviceWithReplies(replies),
    });
    await comments.remove(repliesToFirst()[0]!);
    replies.shift();
    await list.refetchLoaded();
    await sendComment('是的', commentAt(0));
    replies.push({ subCommentId: NEW_COMMENT_ID, user: self });
    await list.refetchLoaded();
    expect(commentCount()).toBe(COMMENT_COUNT);
    await comments.remove(commentAt(0));
    expect(commentCount()).toBe(COMMENT_COUNT - 1 - replies.length);
  });

  it('the comment count stays correct if the server had already sent the user’s new, deleted reply', async () => {
    const replies: object[] = replyInfos.slice(0, 3);
    const { comments, list, commentAt, repliesToFirst, commentCount, sendComment } = await openLoadedPost({
      service: serviceWithReplies(replies),
    });
    await sendComment('是的', commentAt(0));
    replies.push({ subCommentId: NEW_COMMENT_ID, user: self });
    await list.items[0]!.loadMore();
    await comments.remove(repliesToFirst()[0]!);
    expect(repliesToFirst()).toHaveLength(3);
    await comments.remove(commentAt(0));
    expect(commentCount()).toBe(COMMENT_COUNT - 1 - 3);
  });

  it('the comment disappears, even if the list has just been refreshed', async () => {
    const { comments, list, commentIds, commentCount, commentAt } = await openLoadedPost();
    const comment = commentAt(1);
    await list.refresh();
    await comments.remove(comment);
    expect(commentIds().slice(0, 2)).toEqual([NEWEST_COMMENT_ID, NEWEST_COMMENT_ID - 2]);
    expect(commentCount()).toBe(COMMENT_COUNT - 1);
  });
});

describe('a like on a comment', () => {
  const liked = { like: true, likeCount: 1 };

  it('is rolled back if the server refuses it', async () => {
    const { comments, commentAt } = await openLoadedPost({ service: { likeComment: failRequest } });
    comments.like(commentAt(0));
    expect(commentAt(0)).toMatchObject(liked);
    await vi.advanceTimersByTimeAsync(MUTATION_DEBOUNCE_MS);
    await vi.waitFor(() => expect(commentAt(0)).toMatchObject({ like: false, likeCount: 0 }));
  });

  it('stays visible if the comments are refreshed before the like has been sent', async () => {
    const { comments, list, commentAt } = await openLoadedPost();
    comments.like(commentAt(0));
    await list.refresh();
    expect(commentAt(0)).toMatchObject(liked);
  });

  it('stays visible if the user immediately closes and reopens the post', async () => {
    const commentId = replyInfos.at(-1)!.subCommentId;
    const { comments, page, services, commentAt, repliesToFirst } = await openLoadedPost({ commentId });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(commentId));
    comments.like(commentAt(0));
    comments.like(repliesToFirst()[0]!);
    page.close();
    const { comments: reopened } = new PostDetailController(services, { postId: POST_ID });
    await reopened.start(commentId);
    const thread = reopened.list.items[0]!;
    expect(thread.comment).toMatchObject(liked);
    expect(thread.replies[0]).toMatchObject(liked);
  });
});

describe('a comment that was deleted on the server', () => {
  const failWithNotFound = () => {
    throw new ConnectError('该评论已删除', Code.NotFound);
  };

  /**
   * Opens a post from a notification about comment 143, which is therefore at the top. Then a comment is
   * deleted.
   */
  async function openPostWithDeletedComment(deletedId: number) {
    let infos = commentInfos.slice(0, 5);
    const opened = await openLoadedPost({
      commentId: 143,
      service: {
        getCommentList: () => ({ list: infos }),
        likeComment: failWithNotFound,
        publish: failWithNotFound,
      },
    });
    await vi.waitFor(() => expect(opened.commentIds()).toEqual([143, 145, 144, 142, 141]));
    infos = infos.filter(({ commentId }) => commentId !== deletedId);
    return opened;
  }

  it('disappears when the user tries to like it', async () => {
    const { comments, commentIds, commentAt } = await openPostWithDeletedComment(143);
    comments.like(commentAt(0));
    await vi.advanceTimersByTimeAsync(MUTATION_DEBOUNCE_MS);
    await vi.waitFor(() => expect(commentIds()).toEqual([145, 144, 142, 141]));
  });

  it('disappears when the user tries to reply to it', async () => {
    const { commentIds, commentAt, sendComment } = await openPostWithDeletedComment(145);
    await sendComment('是的', commentAt(1));
    await vi.waitFor(() => expect(commentIds()).toEqual([143, 144, 142, 141]));
  });
});
