import type { CommentAuthor, CommentInfo, CommentSubInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import { sessionScoped } from '@/app/session/sessionScoped';
import { EntityStore } from '@/app/sync/EntityStore';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { likeChanges } from '@/feed/store/PostStore';

/** A comment on a post, or a reply to one: both are shown, liked and answered alike. */
export interface Comment
  extends Pick<
    CommentInfo,
    'author' | 'content' | 'image' | 'mentions' | 'releaseTime' | 'ipRegion' | 'like' | 'likeCount'
  > {
  readonly id: number;
  /** Of a reply: whom it answers. */
  readonly replyTo?: CommentAuthor;
  readonly likedByAuthor?: boolean;
  /** The user has deleted it, or the server has said so. */
  readonly isGone: boolean;
}

export const commentOf = ({ commentId: id, subList, subCount, ...info }: CommentInfo): Comment => ({
  ...info,
  id,
  isGone: false,
});

export function replyOf({ subCommentId: id, user: author, replyUser, ...info }: CommentSubInfo): Comment {
  // Who goes on after his own words answers nobody.
  const replyTo = replyUser?.userId === author?.userId ? undefined : replyUser;
  return { ...info, id, author, replyTo, isGone: false };
}

/** Every comment and reply that the app has heard of, each once. Threads and drafts hold ids. */
export const commentStoreOf = sessionScoped(
  (services) =>
    new EntityStore<number, Comment>(mutationQueueOf(services), {
      commentLike: likeChanges,
      commentDeletion: (isGone) => ({ isGone }),
    }),
);
