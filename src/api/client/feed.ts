import type { MessageInitShape } from '@bufbuild/protobuf';
import type { Code } from '@connectrpc/connect';
import * as schema from '@/api/schema/gen/feed/v1/feed_pb';
import { cacheFirstPage, cacheOwnRegion, fetchPage, userKey } from './caching';
import { type ApiCallOptions, callApi, sendAction } from './callApi';
import { apiEnvironment } from './environment';

const post = schema.Post.method;
const comment = schema.Comment.method;

const PAGE_SIZE = 20;

/** Smaller pages of the public feed aren't cached, because they wouldn't fill the screen. */
const MIN_CACHED_POSTS = 16;

/** Whether to cache a page of the public feed. */
export const isCacheablePage = ({ list }: { list: readonly unknown[] }) => list.length >= MIN_CACHED_POSTS;

/**
 * Requests for posts. `last` is the cursor of the next page, 0 for the first one. `code` is the
 * administrative code of a region. `isHere` returns whether the user is in this region: the first page is then
 * cached.
 *
 * Functions that change something reject with a ConnectError if no reply arrives, because their callers retry
 * until the server answers.
 */
export const FeedPost = {
  getListByFollow: (last: number) => fetchPage(post.getListByFollow, last, userKey('_follow_post_list')),
  getListByPublic: (last: number) =>
    callApi(
      post.getListByPublic,
      { last, size: PAGE_SIZE },
      { cache: 'public_post_list', cacheIf: isCacheablePage },
    ),
  getListByCodeNew: (code: string, last: number, isHere = () => false) =>
    callApi(
      post.getListByCodeNew,
      { last, size: PAGE_SIZE, code },
      cacheOwnRegion('nearby_post_v2', () => !last && isHere()),
    ),
  getListByCodeAll: (code: string, last: number) =>
    callApi(post.getListByCodeAll, { last, size: PAGE_SIZE, code }),
  getListByLike: (size: number, userId: number, last: number) =>
    callApi(post.getListByLike, { userId, last, size }, cacheFirstPage(`like_list_${userId}`, !last)),
  getListBySelf: (size: number, last: number, options: Pick<ApiCallOptions<unknown>, 'unanswered'> = {}) =>
    callApi(
      post.getListBySelf,
      { last, size },
      { ...cacheFirstPage(userKey('_my_post_list'), !last), ...options },
    ),
  getListByUser: (sourceId: number, last: number) =>
    callApi(
      post.getListByUser,
      { last, size: PAGE_SIZE, sourceId },
      cacheFirstPage(`post_list_${sourceId}`, !last),
    ),
  getListByClubId: (clubId: number, cursor: number) =>
    callApi(
      post.getListByClubId,
      { clubId, cursor, size: PAGE_SIZE },
      cacheFirstPage(`club_post_list_${clubId}`, !cursor),
    ),

  getDetail: (
    postId: number,
    options: Pick<ApiCallOptions<schema.GetDetailReply>, 'onMissing' | 'silent' | 'unanswered'> = {},
  ) =>
    callApi(
      post.getDetail,
      { postId },
      { sendIf: checkPostId(postId), cache: `post_detail_${postId}`, ...options },
    ),
  sharePost: (postId: number) =>
    callApi(post.sharePost, { postId }, { sendIf: checkPostId(postId), cache: `share_post_${postId}` }),
  likePost: (postId: number) =>
    sendAction(post.likePost, { postId }, { sendIf: checkPostId(postId), unanswered: 'throw' }),
  dislikePost: (postId: number) =>
    sendAction(post.dislikePost, { postId }, { sendIf: checkPostId(postId), unanswered: 'throw' }),
  modifyVisible: (postId: number, visible: schema.PostVisible) =>
    sendAction(post.modifyVisible, { postId, visible }, { sendIf: checkPostId(postId), unanswered: 'throw' }),
  modifyReplyPerm: (postId: number, replyPerm: schema.PostReplyPerm) =>
    sendAction(
      post.modifyReplyPerm,
      { postId, replyPerm },
      { sendIf: checkPostId(postId), unanswered: 'throw' },
    ),
  modifyFreeDownload: (freeDownload: boolean, postId: number) =>
    sendAction(
      post.modifyFreeDownload,
      { postId, freeDownload },
      { sendIf: checkPostId(postId), unanswered: 'throw' },
    ),
  deletePost: (postId: number) =>
    sendAction(post.deletePost, { postId }, { sendIf: checkPostId(postId), unanswered: 'throw' }),
  reportPost: (report: { postId: number; category: string; opinion: string; screenshot: string[] }) =>
    sendAction(post.reportPost, report, {
      sendIf: checkPostId(report.postId),
      unanswered: 'retry after timeout',
    }),
  forward: (originalPostId: number) =>
    sendAction(
      post.forward,
      { originalPostId },
      { sendIf: checkPostId(originalPostId), unanswered: 'throw without retry' },
    ),
  publish: (draft: MessageInitShape<typeof schema.PublishPostReqSchema>) =>
    sendAction(post.publish, draft, { unanswered: 'throw without retry' }),
};

export const FeedComment = {
  getCommentList: (
    postId: number,
    last: number,
    options: Pick<ApiCallOptions<unknown>, 'silent' | 'unanswered'> = {},
  ) =>
    callApi(
      comment.getCommentList,
      { last, size: PAGE_SIZE, postId },
      { ...cacheFirstPage(`post_comment_list_${postId}`, !last), ...options },
    ),
  getCommentSubList: (
    commentId: number,
    postId: number,
    last: number,
    options: Pick<ApiCallOptions<unknown>, 'unanswered'> = {},
  ) => callApi(comment.getCommentSubList, { last, size: 10, postId, commentId }, options),
  publish: (
    written: MessageInitShape<typeof schema.PublishCommentReqSchema>,
    onRefused?: (code: Code) => void,
  ) => sendAction(comment.publish, written, { unanswered: 'throw without retry', onRefused }),
  likeComment: (commentId: number) => sendAction(comment.likeComment, { commentId }, { unanswered: 'throw' }),
  dislikeComment: (commentId: number) =>
    sendAction(comment.dislikeComment, { commentId }, { unanswered: 'throw' }),
  /** Also succeeds if the comment has already been deleted, by an earlier call or by the post's author. */
  async deleteComment(commentId: number): Promise<boolean> {
    let isAlreadyDeleted = false;
    const onMissing = () => {
      isAlreadyDeleted = true;
    };
    return (
      (await sendAction(comment.deleteComment, { commentId }, { onMissing, unanswered: 'throw' })) ||
      isAlreadyDeleted
    );
  },
  reportComment: (category: string, commentId: number, opinion: string) =>
    sendAction(
      comment.reportComment,
      { commentId, category, opinion },
      { unanswered: 'retry after timeout' },
    ),
};

/**
 * Shows an error and returns false if the post's id is 0, which means that the server hasn't created it yet.
 */
function checkPostId(postId: number): boolean {
  if (postId === 0) apiEnvironment().ui.toast('ID错误，请联系管理员');
  return postId !== 0;
}
