import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import { Comment as CommentService, Post as PostService } from '@/api/schema/gen/feed/v1/feed_pb';
import { navigator } from '@/app/navigation/Navigator';
import {
  author,
  commentInfos,
  commentService,
  failRequest,
  guest,
  openLoadedPost,
  openTestPost,
  replyInfos,
  setUpPostTests,
} from '../openTestPost';
import { PostDetailController } from '../page/PostDetailController';
import { FastReply } from '../reply/FastReply';

setUpPostTests();

describe('loading comments', () => {
  it('loads page by page without gaps or repeated comments, even if a page fails once', async () => {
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

  it('loads all replies of a comment in pages, and keeps them after a refresh', async () => {
    const getCommentSubList = vi.fn(commentService.getCommentSubList!);
    const { list } = await openLoadedPost({ service: { getCommentSubList } });
    const thread = list.items[0]!;
    await thread.loadMore();
    expect(thread.replies).toHaveLength(10);
    getCommentSubList.mockImplementationOnce(failRequest);
    await thread.loadMore();
    expect([thread.replies.length, thread.hasMore]).toEqual([10, true]);
    await thread.loadMore();
    const allReplies = replyInfos.map(({ subCommentId }) => subCommentId);
    expect(thread.replies).toEqual(allReplies);
    expect(thread.hasMore).toBe(false);
    await list.refetchLoaded();
    expect(list.items[0]!.replies).toEqual(allReplies);
  });

  it('is retried together with the post after a failure, and reloads as many comments as before', async () => {
    let isDown = true;
    const { page, list } = await openTestPost({
      backEnd: (router) => {
        router.service(PostService, {
          getDetail: () => (isDown ? failRequest() : { sourceId: 10, author }),
        });
        router.service(CommentService, {
          getCommentList: (request, context) =>
            isDown ? failRequest() : commentService.getCommentList!(request, context),
        });
      },
    });
    const waitForFailure = () =>
      vi.waitFor(() => expect([page.hasFailed, list.failed]).toEqual([true, true]));
    const recover = async () => {
      isDown = false;
      await page.loadDetail();
      await vi.waitFor(() => expect([list.failed, list.more]).toEqual([false, 'idle']));
    };
    await waitForFailure();
    await recover();
    expect(list.items).toHaveLength(20);
    await list.loadMore();
    isDown = true;
    await Promise.all([page.loadDetail(), list.refetchLoaded()]);
    await waitForFailure();
    await recover();
    expect(list.items).toHaveLength(40);
  });

  it.each([
    ['first', 1],
    ['second', 2],
  ])('a pending %s page does not undo a like or hide a new reply', async (_, pendingPage) => {
    const getCommentList = vi.fn(commentService.getCommentList!);
    const likeComment = vi.fn(() => ({}));
    const opened = await openLoadedPost({ service: { getCommentList, likeComment } });
    const { comments, list, commentAt, repliesToFirst, sendComment } = opened;
    for (let page = 1; page < pendingPage; page++) {
      await list.loadMore();
      getCommentList.mockImplementationOnce(commentService.getCommentList!);
    }
    let respond: (() => void) | undefined;
    getCommentList.mockImplementationOnce(async (request, context) => {
      await new Promise<void>((resolve) => {
        respond = resolve;
      });
      return commentService.getCommentList!(request, context);
    });
    const refetched = list.refetchLoaded();
    await vi.waitFor(() => expect(respond).toBeDefined());
    const [previousThread] = list.items;
    comments.like(commentAt(0));
    await sendComment('是的', commentAt(0));
    await vi.advanceTimersByTimeAsync(2000);
    await vi.waitFor(() => expect(likeComment).toHaveBeenCalled());
    respond!();
    await refetched;
    const [thread] = list.items;
    expect(thread).not.toBe(previousThread);
    expect(commentAt(0).like).toBe(true);
    expect(repliesToFirst()[0]!.content).toBe('是的');
    expect(comments.replyCountOf(thread!)).toBe(14);
  });
});

describe('opening a comment from a notice', () => {
  it.each([
    ['moves a comment of the second page to the top', 120, 120],
    ['moves the comment above a loaded reply to the top', 212, 145],
    ['moves the comment above a reply that must be searched for to the top', 201, 145],
    ['leaves the order as it is if the comment is further down', 101, undefined],
  ])('%s', async (_, commentId, topId) => {
    const { comments, commentIds, calls } = await openLoadedPost({ commentId });
    await vi.waitFor(() => expect(commentIds().length > 20 || comments.highlightedId).toBeTruthy());
    await vi.waitFor(() => expect(comments.highlightedId).toBe(topId && commentId));
    expect(commentIds()[0]).toBe(topId ?? 145);
    expect(new Set(commentIds()).size).toBe(commentIds().length);
    await vi.advanceTimersByTimeAsync(2000);
    expect(comments.highlightedId).toBeUndefined();
    // Replies are searched only if necessary: a busy post has hundreds of pages of them.
    expect(calls.includes('GetCommentSubList')).toBe(commentId === 201);
  });

  it('moves the comment to the top even if the first request for the list fails', async () => {
    const getCommentList = vi.fn(commentService.getCommentList!).mockImplementationOnce(failRequest);
    const { list, commentIds } = await openTestPost({ commentId: 140, service: { getCommentList } });
    await vi.waitFor(() => expect(list.failed).toBe(true));
    await list.refresh();
    await vi.waitFor(() => expect(commentIds()[0]).toBe(140));
  });

  it('highlights the comment only when the post has loaded as well', async () => {
    let respond = () => {};
    const response = new Promise<void>((resolve) => {
      respond = resolve;
    });
    const { comments, list } = await openTestPost({
      commentId: 140,
      backEnd: (router) => {
        router.service(PostService, { getDetail: () => response.then(() => ({ sourceId: 10, author })) });
        router.service(CommentService, commentService);
      },
    });
    await vi.waitFor(() => expect(list.loaded).toBe(true));
    await vi.advanceTimersByTimeAsync(2000);
    expect(comments.highlightedId).toBeUndefined();
    respond();
    await vi.waitFor(() => expect(comments.highlightedId).toBe(140));
  });

  it('shows a reply to the user’s new comment on the page that is still open', async () => {
    const replies: object[] = [];
    const infos = [{ commentId: 300, author: { userId: 7 }, subList: replies }, ...commentInfos.slice(0, 3)];
    const { page, comments, list, sendComment } = await openLoadedPost({
      service: { getCommentList: () => ({ list: infos }) },
    });
    await sendComment('早');
    replies.push({ subCommentId: 400, user: author, content: '你也早' });
    page.onReopen({ postId: 10, commentId: 400 });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(400));
    expect(list.items.map(({ id, replies }) => [id, replies.length])).toEqual([
      [300, 1],
      [145, 0],
      [144, 0],
      [143, 0],
    ]);
  });

  it('updates the likes of the user’s new reply on the page that is still open', async () => {
    const replies: object[] = [];
    const infos = [{ ...commentInfos[0], subCount: 1, subList: replies }];
    const opened = await openLoadedPost({ service: { getCommentList: () => ({ list: infos }) } });
    const { page, comments, commentAt, repliesToFirst, sendComment } = opened;
    await sendComment('是的', commentAt(0));
    replies.push({ subCommentId: 300, user: { userId: 7 }, content: '是的', likeCount: 1 });
    page.onReopen({ postId: 10, commentId: 300 });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(300));
    expect(repliesToFirst()).toMatchObject([{ id: 300, likeCount: 1 }]);
  });

  it('finds a reply further down although the user has deleted their own reply above it', async () => {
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
    replies.push({ subCommentId: 400, user: author, content: '你也早' });
    page.onReopen({ postId: 10, commentId: 400 });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(400));
  });
});

describe('replies of the user', () => {
  it('a quick reply appears on the post’s page if that is still open below', async () => {
    const replies: object[] = [];
    const { page, services, repliesToFirst } = await openLoadedPost({
      service: {
        getCommentList: () => ({
          list: [{ ...commentInfos[0]!, subCount: replies.length, subList: replies }],
        }),
        publish({ content }) {
          replies.push({ subCommentId: 300, content, user: { userId: 7 } });
          return { commentId: 300 };
        },
      },
    });
    void navigator.openLayer({ kind: 'page', view: () => null, props: { postId: 10 } });
    navigator.top!.controller('', () => page);
    const reply = new FastReply(services, 10, 145, () => {});
    reply.write('七点出发');
    await reply.send();
    await vi.waitFor(() => expect(repliesToFirst()).toMatchObject([{ content: '七点出发' }]));
  });

  it('a quick reply increases the number of comments on the post’s cards', async () => {
    const { services, commentCount } = await openLoadedPost();
    const reply = new FastReply(services, 10, 145, () => {});
    reply.write('七点出发');
    await reply.send();
    expect(commentCount()).toBe(59);
  });

  it('a new reply stays visible with its current age, even if the server sends only older replies', async () => {
    const { list, commentAt, repliesToFirst, sendComment } = await openLoadedPost();
    await sendComment('是的', commentAt(0));
    const newReply = () => repliesToFirst()[0];
    expect(newReply()).toMatchObject({ content: '是的', releaseTime: '刚刚' });
    const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 5 * 3_600_000);
    await list.refetchLoaded();
    now.mockRestore();
    expect(newReply()).toMatchObject({ content: '是的', releaseTime: '5小时前' });
  });

  it('the button for more replies appears only if there are more, after the user has added and deleted some', async () => {
    const replies = replyInfos.slice(0, 3);
    const createThread = () => ({
      ...commentInfos[0]!,
      subCount: replies.length,
      subList: replies.slice(0, 2),
    });
    const opened = await openLoadedPost({
      service: { getCommentList: () => ({ list: [createThread()] }) },
    });
    const { comments, list, commentAt, repliesToFirst, commentCount, sendComment } = opened;
    const hasMore = () => list.items[0]!.hasMore;
    await comments.remove(repliesToFirst()[0]!);
    expect(hasMore()).toBe(true);

    replies.splice(0, 1);
    await list.refetchLoaded();
    await sendComment('是的', commentAt(0));
    replies.push({ subCommentId: 300, user: guest });
    await list.refetchLoaded();
    expect([repliesToFirst().length, hasMore()]).toEqual([3, false]);

    // The post had 58 comments. One was deleted and one added, and now the comment goes with its three
    // replies.
    await comments.remove(commentAt(0));
    expect(commentCount()).toBe(54);
  });
});

describe('deleting and liking comments', () => {
  it('deleting a comment lowers the number of comments by one, and by one for each of its replies', async () => {
    const { comments, commentIds, commentCount, commentAt, repliesToFirst } = await openLoadedPost();
    await comments.remove(repliesToFirst()[0]!);
    expect([repliesToFirst().length, commentCount()]).toEqual([1, 57]);
    await comments.remove(commentAt(0));
    expect([commentIds()[0], commentCount()]).toEqual([144, 44]);
  });

  it('a like that the server refuses is rolled back', async () => {
    const { comments, commentAt } = await openLoadedPost({ service: { likeComment: failRequest } });
    comments.like(commentAt(0));
    expect(commentAt(0)).toMatchObject({ like: true, likeCount: 1 });
    await vi.advanceTimersByTimeAsync(2000);
    await vi.waitFor(() => expect(commentAt(0)).toMatchObject({ like: false, likeCount: 0 }));
  });

  it('a comment disappears if the server reports it as deleted when the user likes it or replies to it', async () => {
    let infos = commentInfos.slice(0, 5);
    const throwNotFound = () => {
      throw new ConnectError('该评论已删除', Code.NotFound);
    };
    const service = {
      getCommentList: () => ({ list: infos }),
      likeComment: throwNotFound,
      publish: throwNotFound,
    };
    const opened = await openLoadedPost({ commentId: 143, service });
    const { comments, commentIds, commentAt, sendComment } = opened;
    await vi.waitFor(() => expect(commentIds()[0]).toBe(143));
    infos = infos.filter(({ commentId }) => commentId !== 143);
    comments.like(commentAt(0));
    await vi.advanceTimersByTimeAsync(2000);
    await vi.waitFor(() => expect(commentIds()).toEqual([145, 144, 142, 141]));

    infos = infos.slice(1);
    await sendComment('是的', commentAt(0));
    await vi.waitFor(() => expect(commentIds()).toEqual([144, 142, 141]));
  });

  it('a like given right before the page closes is visible when the page opens again', async () => {
    const { comments, page, services, commentAt, repliesToFirst } = await openLoadedPost({ commentId: 201 });
    await vi.waitFor(() => expect(comments.highlightedId).toBe(201));
    comments.like(commentAt(0));
    comments.like(repliesToFirst()[0]!);
    page.close();
    const { comments: reopened } = new PostDetailController(services, { postId: 10 });
    await reopened.start(201);
    const thread = reopened.list.items[0]!;
    for (const comment of [reopened.comment(thread), reopened.repliesOf(thread)[0]])
      expect(comment).toMatchObject({ like: true, likeCount: 1 });
  });

  it('a refresh keeps a pending like, and a comment from before the refresh can still be deleted', async () => {
    const { comments, list, commentIds, commentCount, commentAt } = await openLoadedPost();
    const [likedComment, deletedComment] = [commentAt(0), commentAt(1)];
    comments.like(likedComment);
    await list.refresh();
    expect(commentAt(0)).toMatchObject({ like: true, likeCount: 1 });
    await comments.remove(deletedComment);
    expect([commentIds().slice(0, 2), commentCount()]).toEqual([[145, 143], 57]);
  });
});
