/*
 * Builds the lists of likes, replies and mentions that a user has received. Nothing is read from
 * the sent notices: each request collects the activities anew from posts and comments, filters
 * them by current permissions, sorts them and cuts out a page. Only the read times come from
 * `Notices`, and they decide which cards are marked as unread. Because of this, a list can differ
 * from the messages in the user's chat.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { Like, Reply } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Backend } from '../backend';
import { timeLabel } from '../formatting';
import { type Caller, callerOf } from '../gateway/authentication';
import { pageOf } from '../gateway/pagination';
import { pictureWidths } from '../media/media';
import { userCard } from '../people/userCard';
import { maySee, seesActivityOf } from '../posts/permissions';
import { mentionsIn } from '../posts/postCard';
import { type Comment, coverOf, isAvailable, type Post, typeOf } from '../posts/posts';

/** A like, comment or mention by another user. */
interface Activity {
  from: number;
  /**
   * Orders the list, serves as the page cursor and is compared with the read time.
   */
  at: number;
  post: Post;
  /**
   * The liked comment, or the comment that answers or mentions the user. It is missing if the post
   * itself was liked or contains the mention.
   */
  comment?: Comment;
}

const newestFirst = (a: Activity, b: Activity) => b.at - a.at;

/** Returns the likes on a user's posts and comments. */
export function likesReceived(backend: Backend, userId: number): Activity[] {
  const { posts } = backend;
  const likes: Activity[] = [];
  for (const post of posts.of(userId))
    for (const { from, at } of posts.likes.to(post.id)) likes.push({ from, at, post });
  for (const comment of posts.commentsBy(userId)) {
    const post = posts.all.get(comment.postId);
    if (!post) continue;
    for (const { from, at } of posts.commentLikes.to(comment.id)) likes.push({ from, at, post, comment });
  }
  return likes.filter((activity) => isVisibleTo(backend, userId, activity));
}

/** Lists the likes on the caller's posts and comments. */
export function likeService(backend: Backend): Partial<ServiceImpl<typeof Like>> {
  return {
    getLikedList({ last, size }, context) {
      const caller = callerOf(context);
      const likes = likesReceived(backend, caller.userId).sort(newestFirst);
      const page = pageOf(likes, ({ at }) => at, last, size);
      // With `last` at 0, this call marks the whole list as read. The cards therefore need the
      // returned `readUntil`, which is the read time from before this visit.
      const { readUntil } = backend.notices.openPage(caller.userId, 'like', last);
      const list = page.list.map((activity) => noticeCard(backend, caller, activity, readUntil));
      return { last: page.last, list };
    },
  };
}

/** Returns comments on a user's posts, replies to their comments, and mentions in comments and posts. */
export function repliesReceived(backend: Backend, userId: number): Activity[] {
  const { posts } = backend;

  /** Whether a comment answers or mentions the user. */
  const concernsUser = (comment: Comment): boolean => {
    // A reply to a comment concerns the author of that comment, not the author of the post. If
    // user 2 comments on user 1's post and user 3 replies to that comment, `answered` is the
    // comment of user 2, so user 1 is concerned only by a mention.
    const answered = comment.replyId ? posts.comments.get(comment.replyId) : posts.all.get(comment.postId);
    return answered?.author === userId || isMentioned(userId, comment);
  };

  const activities: Activity[] = [];
  for (const comment of posts.comments.values()) {
    const post = posts.all.get(comment.postId);
    // Comments on deleted posts are left out, because nobody can like or answer them.
    if (!post || !isAvailable(post) || !concernsUser(comment)) continue;
    // This asks about the post's author, not the receiver: a comment whose writer is hidden from
    // the post's author is left out for third users too.
    if (seesActivityOf(backend, post.author, comment.author))
      activities.push({ from: comment.author, at: comment.at, post, comment });
  }
  for (const post of posts.all.values()) {
    // The last filter lets unavailable posts through for the sake of likes, so a mention in a
    // deleted post has to be stopped here.
    if (isMentioned(userId, post) && maySee(backend, userId, post))
      activities.push({ from: post.author, at: post.at, post });
  }
  return activities.filter((activity) => isVisibleTo(backend, userId, activity));
}

/** Lists the comments and mentions that concern the caller. */
export function replyService(backend: Backend): Partial<ServiceImpl<typeof Reply>> {
  const { posts, notices } = backend;
  return {
    getReplyList({ last, size }, context) {
      const caller = callerOf(context);
      const { userId } = caller;
      const replies = repliesReceived(backend, userId).sort(newestFirst);
      const page = pageOf(replies, ({ at }) => at, last, size);
      const { readUntil } = notices.openPage(userId, 'reply', last);
      const list = page.list.map((activity) => {
        const { post, comment } = activity;
        return {
          ...noticeCard(backend, caller, activity, readUntil),
          isLiking: comment ? posts.commentLikes.has(userId, comment.id) : posts.likes.has(userId, post.id),
          mentions: mentionsIn(backend, comment ?? post),
        };
      });
      return { last: page.last, list };
    },
  };
}

const isMentioned = (userId: number, { mentions }: Pick<Post, 'mentions'>): boolean =>
  Object.values(mentions).includes(userId);

/** Whether a user sees an activity in their notices. Likes stay in the list even if the post was deleted. */
const isVisibleTo = (backend: Backend, userId: number, { from, post }: Activity): boolean =>
  from !== userId &&
  seesActivityOf(backend, userId, from) &&
  (maySee(backend, userId, post) || !isAvailable(post));

function noticeCard(backend: Backend, caller: Caller, activity: Activity, readUntil: number) {
  const { from, at, post, comment } = activity;
  const { users, media, now } = backend;
  // The card can outlive the user's access to the post, as with likes on deleted posts. The cover
  // is then left empty.
  const isPostVisible = maySee(backend, caller.userId, post);
  return {
    ...userCard(backend, caller, users.getExisting(from)),
    postId: post.id,
    postType: typeOf(post),
    commentId: comment?.id ?? 0,
    content: comment?.content ?? post.content,
    commentImage: media.urlOf(comment?.image ?? '', caller.userId, pictureWidths.preview),
    image: isPostVisible ? media.urlOf(coverOf(post), caller.userId, pictureWidths.preview) : '',
    time: timeLabel(at, now(), caller.language),
    isUnread: at > readUntil,
  };
}
