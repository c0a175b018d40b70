import type { ServiceImpl } from '@connectrpc/connect';
import type { Like, Reply } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Backend } from '../backend';
import { timeLabel } from '../formatting';
import { type Caller, callerOf } from '../gateway/authentication';
import { pageOf } from '../gateway/pagination';
import { personCard } from '../people/personCard';
import { maySee, seesActivityOf } from '../posts/permissions';
import { mentionsIn } from '../posts/postCard';
import { type Comment, isAvailable, type Post, typeOf } from '../posts/posts';

/** The likes of a user's posts and comments. The profile shows their number. */
export function likesReceived(backend: Backend, userId: number): Activity[] {
  const { posts } = backend;
  const onPosts = posts
    .of(userId)
    .flatMap((post) =>
      posts.likes.to(post.id).map(({ from, at }) => ({ from, at, post, comment: undefined })),
    );
  const onComments = posts.commentsBy(userId).flatMap((comment) => {
    const post = posts.all.get(comment.postId);
    return post ? posts.commentLikes.to(comment.id).map(({ from, at }) => ({ from, at, post, comment })) : [];
  });
  return [...onPosts, ...onComments].filter(isVisibleActivity(backend, userId));
}

/** Returns likes of the caller's posts and comments. */
export function likeService(backend: Backend): Partial<ServiceImpl<typeof Like>> {
  const { notices } = backend;
  return {
    getLikedList({ last, size }, context) {
      const caller = callerOf(context);
      const likes = likesReceived(backend, caller.userId).sort((a, b) => b.at - a.at);
      const page = pageOf(likes, ({ at }) => at, last, size);
      const readAt = notices.recordReading(caller.userId, 'like', last);
      return {
        last: page.last,
        list: page.list.map((activity) => noticeCard(backend, caller, activity, readAt)),
      };
    },
  };
}

/** Returns comments on the caller's posts, replies to their comments, and mentions in comments and posts. */
export function replyService(backend: Backend): Partial<ServiceImpl<typeof Reply>> {
  const { posts, notices } = backend;

  const isAbout = (caller: Caller) => (comment: Comment) =>
    (comment.replyId
      ? posts.comments.get(comment.replyId)?.author === caller.userId
      : posts.all.get(comment.postId)?.author === caller.userId) || isMentioned(caller, comment);

  return {
    getReplyList({ last, size }, context) {
      const caller = callerOf(context);
      const inComments = [...posts.comments.values()].filter(isAbout(caller)).flatMap((comment) => {
        const post = posts.all.get(comment.postId);
        // Comments on deleted posts are left out, because nobody can like or answer them.
        const isOpen = post && isAvailable(post) && seesActivityOf(backend, post.author, comment.author);
        return isOpen ? [{ from: comment.author, at: comment.at, post, comment }] : [];
      });
      const inPosts = [...posts.all.values()]
        .filter((post) => isMentioned(caller, post) && maySee(backend, caller.userId, post))
        .map((post) => ({ from: post.author, at: post.at, post, comment: undefined }));
      const shown = [...inComments, ...inPosts]
        .filter(isVisibleActivity(backend, caller.userId))
        .sort((a, b) => b.at - a.at);
      const page = pageOf(shown, ({ at }) => at, last, size);
      const readAt = notices.recordReading(caller.userId, 'reply', last);
      const list = page.list.map((activity) => ({
        ...noticeCard(backend, caller, activity, readAt),
        isLiking: activity.comment
          ? posts.commentLikes.has(caller.userId, activity.comment.id)
          : posts.likes.has(caller.userId, activity.post.id),
        mentions: mentionsIn(backend, activity.comment ?? activity.post),
      }));
      return { last: page.last, list };
    },
  };
}

const isMentioned = ({ userId }: Caller, { mentions }: Pick<Post, 'mentions'>) =>
  Object.values(mentions).includes(userId);

interface Activity {
  from: number;
  at: number;
  post: Post;
  comment: Comment | undefined;
}

/** Leaves out the user's own activities, and those about posts that they may no longer see. Likes of deleted posts stay. */
const isVisibleActivity =
  (backend: Backend, userId: number) =>
  ({ from, post }: Activity) =>
    from !== userId &&
    seesActivityOf(backend, userId, from) &&
    (maySee(backend, userId, post) || !isAvailable(post));

function noticeCard(backend: Backend, caller: Caller, { from, at, post, comment }: Activity, readAt: number) {
  const { users, media, now } = backend;
  const cover = post.images[0]?.path ?? post.video?.cover.path ?? '';
  const isVisible = maySee(backend, caller.userId, post);
  return {
    ...personCard(backend, caller, users.get(from)!),
    postId: post.id,
    postType: typeOf(post),
    commentId: comment?.id ?? 0,
    content: comment?.content ?? post.content,
    commentImage: media.urlOf(comment?.image ?? '', caller.userId, 300),
    image: isVisible ? media.urlOf(cover, caller.userId, 300) : '',
    time: timeLabel(at, now(), caller.language),
    isUnread: at > readAt,
  };
}
