import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Person } from '@/people/Person';
import type { Post } from './Post';

/** The relation between the signed-in user and a post's author. */
type Relation = Pick<Person, 'isSelf' | 'isFollowing' | 'isFollower'>;

// The values of these types are the translation keys of the messages that the user sees.
export type HiddenReason = 'postGone' | 'postHidden';
export type CommentRestriction = 'commentsForFans' | 'commentsForFollowed' | 'commentsOff' | 'commentsBanned';

export type Visibility = 'ok' | HiddenReason;

export const isDeletedStatus = (status: PostStatus): boolean =>
  status === PostStatus.RECYCLED_BY_AUTHOR || status === PostStatus.RECYCLED_BY_ADMIN;

export function checkPostVisibility(
  { status, visible }: Pick<Post, 'status' | 'visible'>,
  { isSelf, isFollowing }: Relation,
): Visibility {
  if (isDeletedStatus(status)) return 'postGone';
  if (isSelf) return 'ok';
  if (visible === PostVisible.ONLY_FOLLOWERS) return isFollowing ? 'ok' : 'postHidden';
  return visible === PostVisible.PRIVATE ? 'postHidden' : 'ok';
}

/** Returns why the user can't comment on a post, or undefined if they can. */
export function findCommentRestriction(
  { replyPerm }: Pick<Post, 'replyPerm'>,
  { isSelf, isFollowing, isFollower }: Relation,
): CommentRestriction | undefined {
  if (isSelf) return undefined;
  switch (replyPerm) {
    case PostReplyPerm.FOR_FOLLOWER:
      return isFollowing ? undefined : 'commentsForFans';
    case PostReplyPerm.FOR_FOLLOWING:
      return isFollower ? undefined : 'commentsForFollowed';
    case PostReplyPerm.FOR_SELF:
      return 'commentsOff';
    default:
      return undefined;
  }
}

export const canComment = (post: Pick<Post, 'replyPerm'>, author: Relation): boolean =>
  findCommentRestriction(post, author) === undefined;
