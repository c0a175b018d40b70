import type { CommentAuthor, CommentInfo, CommentSubInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import { sessionScoped } from '@/app/session/sessionScoped';
import { EntityStore } from '@/app/sync/EntityStore';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { likeChanges } from '@/feed/store/postUpdates';

/** A comment on a post, or a reply to a comment. */
export interface Comment
  extends Pick<
    CommentInfo,
    'author' | 'content' | 'image' | 'mentions' | 'releaseTime' | 'ipRegion' | 'like' | 'likeCount'
  > {
  readonly id: number;
  /**
   * The author of the comment that this reply answers. Undefined for comments on the post, and for users who
   * reply to themselves.
   */
  readonly recipient?: CommentAuthor;
  /** Whether the author of the post likes the comment. Undefined for replies. */
  readonly likedByAuthor?: boolean;
  readonly isDeleted: boolean;
}

export const createComment = ({ commentId: id, subList, subCount, ...info }: CommentInfo): Comment => ({
  ...info,
  id,
  isDeleted: false,
});

export function createReply({ subCommentId: id, user: author, replyUser, ...info }: CommentSubInfo): Comment {
  const recipient = replyUser?.userId === author?.userId ? undefined : replyUser;
  return { ...info, id, author, recipient, isDeleted: false };
}

/** The store holds a single copy of every loaded comment and reply, by id. Threads hold only ids. */
export const commentStoreOf = sessionScoped(
  (services) =>
    new EntityStore<number, Comment>(mutationQueueOf(services), {
      commentLike: likeChanges,
      commentDeletion: (isDeleted) => ({ isDeleted }),
    }),
);
