import type { ServiceImpl } from '@connectrpc/connect';
import type { Comment as CommentService } from '@/api/schema/gen/feed/v1/feed_pb';
import { escapeMarkup } from '@/ui_kit/richtext/escapeMarkup';
import { isBlank } from '@/ui_kit/text/isBlank';
import type { Backend } from '../backend';
import type { Language } from '../formatting';
import { callerOf } from '../gateway/authentication';
import { invalidArgument, notFound, permissionDenied } from '../gateway/errors';
import { pageOf } from '../gateway/pagination';
import { presentFields } from '../gateway/presentFields';
import { deleteComment } from './deleteComment';
import { findPost, mayComment, maySee, seesActivityOf, visibleComments, visiblePost } from './permissions';
import { commentCard } from './postCard';
import type { Comment, Post } from './posts';

const deleted = () => notFound('该评论已删除', 'This comment was deleted');

/** Number of replies that are sent together with a comment. The app loads the others on request. */
const REPLIES_PER_COMMENT = 2;

/** Greater than the id of any reply. */
const REPLY_CURSOR_START = 2 ** 40;

export function commentService(backend: Backend): Partial<ServiceImpl<typeof CommentService>> {
  const { posts, relations, media, bans, notices } = backend;

  const findComment = (commentId: number) => {
    const comment = posts.comments.get(commentId);
    if (!comment) throw deleted();
    return comment;
  };

  /**
   * Finds a comment that a user wants to answer or like. Throws an error if the comment was deleted, or if
   * the user can't see the comment anymore, for example because its author has blocked the user.
   */
  const findVisibleComment = (reader: number, post: Post, commentId: number) => {
    const comment = findComment(commentId);
    const thread = posts.comments.get(comment.threadId) ?? comment;
    const isGone = ({ author }: Comment) =>
      relations.blocks.has(author, reader) || !seesActivityOf(backend, post.author, author);
    if (comment.postId !== post.id || isGone(comment) || isGone(thread)) throw deleted();
    return comment;
  };

  /** Notifies the author of the answered post or comment, and all mentioned users who may see the post. */
  const notifyUsers = (comment: Comment, post: Post, answeredUser: number) => {
    const notify = (userId: number, writeTexts: (name: string) => Record<Language, string>) => {
      if (maySee(backend, userId, post))
        notices.send({ kind: 'reply', from: comment.author, to: userId, about: comment.id }, writeTexts);
    };
    const content = escapeMarkup(comment.content);
    notify(answeredUser, (name) => ({
      zh: `${name} 回复了你：${content || '[图片]'}`,
      en: `${name} replied to you: ${content || '[Image]'}`,
    }));
    const mention = (name: string) => ({
      zh: `${name} 提到了你：${content || '[图片]'}`,
      en: `${name} mentioned you: ${content || '[Image]'}`,
    });
    for (const userId of Object.values(comment.mentions)) notify(userId, mention);
  };

  return {
    getCommentList({ postId, last, size }, context) {
      const caller = callerOf(context);
      const post = visiblePost(backend, caller.userId, postId);
      // Returns an empty list instead of an error. The app finds out why the post is hidden when it loads the
      // post itself.
      if (!post) return { last: 0, list: [] };
      const comments = visibleComments(backend, caller.userId, post.id);
      const threads = comments.filter(({ threadId }) => threadId === 0).reverse();
      const page = pageOf(threads, ({ id }) => id, last, size);
      const list = page.list.map((comment) => {
        const replies = comments.filter(({ threadId }) => threadId === comment.id);
        return {
          ...commentCard(backend, caller, comment, post),
          subCount: replies.length,
          subList: replies
            .slice(0, REPLIES_PER_COMMENT)
            .map((reply) => commentCard(backend, caller, reply, post)),
        };
      });
      return { last: page.last, list };
    },

    getCommentSubList({ commentId, last, size }, context) {
      const caller = callerOf(context);
      const comment = findComment(commentId);
      const post = findPost(backend, caller.userId, comment.postId);
      const comments = visibleComments(backend, caller.userId, post.id);
      const replies = comments.filter(({ threadId }) => threadId === commentId);
      // Replies are sorted from old to new, but cursors must
      // decrease. So each cursor is a constant minus the reply's id.
      const page = pageOf(replies, ({ id }) => REPLY_CURSOR_START - id, last, size);
      return { last: page.last, list: page.list.map((reply) => commentCard(backend, caller, reply, post)) };
    },

    publish({ postId, replyId, content, image, mentions }, context) {
      const caller = callerOf(context);
      const post = findPost(backend, caller.userId, postId);
      const ban = bans.of(caller.userId, 'comment');
      if (ban)
        throw permissionDenied(`由于${ban.reason}，评论功能受限`, `Commenting is restricted: ${ban.reason}`);
      if (!mayComment(backend, caller.userId, post)) {
        throw permissionDenied('作者设置了评论权限', 'The author has limited who can comment');
      }
      if (isBlank(content) && !image) throw invalidArgument('评论不能为空', 'Write something first');
      const answered = replyId ? findVisibleComment(caller.userId, post, replyId) : undefined;
      const picture = media.claim(image, caller.userId);
      // Only users who can see the comment may open its picture.
      media.restrict([picture]);
      const comment = posts.addComment({
        postId: post.id,
        author: caller.userId,
        content,
        mentions,
        replyId,
        image: picture,
        threadId: answered ? answered.threadId || answered.id : 0,
      });
      notifyUsers(comment, post, answered?.author ?? post.author);
      return { commentId: comment.id };
    },

    likeComment({ commentId }, context) {
      const { userId } = callerOf(context);
      const post = findPost(backend, userId, findComment(commentId).postId);
      const comment = findVisibleComment(userId, post, commentId);
      posts.commentLikes.add(userId, commentId);
      const notice = {
        kind: 'like',
        from: userId,
        to: comment.author,
        about: `comment ${commentId}`,
      } as const;
      notices.send(notice, (name) => ({
        zh: `${name} 赞了你的评论`,
        en: `${name} liked your comment`,
      }));
      return {};
    },

    dislikeComment({ commentId }, context) {
      posts.commentLikes.remove(callerOf(context).userId, commentId);
      return {};
    },

    deleteComment({ commentId }, context) {
      const { userId } = callerOf(context);
      const comment = findComment(commentId);
      const post = posts.all.get(comment.postId);
      if (comment.author !== userId && post?.author !== userId) {
        throw permissionDenied('只能删除自己的评论', 'You can only delete your own comments');
      }
      deleteComment(backend, comment);
      return {};
    },

    reportComment(request, context) {
      backend.reviews.report('comment', callerOf(context).userId, presentFields(request));
      return {};
    },
  };
}
