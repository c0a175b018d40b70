import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Person } from '@/people/Person';
import type { Post } from './Post';

/** The relation between the signed-in user and a post's author. */
type Relation = Pick<Person, 'isSelf' | 'isFollowing' | 'isFollower'>;

// Each reason is the translation key of the message that the user sees.
export type HiddenReason = 'postGone' | 'postHidden';
export type NoCommentReason = 'commentsForFans' | 'commentsForFollowed' | 'commentsOff' | 'commentsBanned';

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

export function checkCommentPermission(
  { replyPerm }: Pick<Post, 'replyPerm'>,
  { isSelf, isFollowing, isFollower }: Relation,
): 'ok' | NoCommentReason {
  if (isSelf) return 'ok';
  switch (replyPerm) {
    case PostReplyPerm.FOR_FOLLOWER:
      return isFollowing ? 'ok' : 'commentsForFans';
    case PostReplyPerm.FOR_FOLLOWING:
      return isFollower ? 'ok' : 'commentsForFollowed';
    case PostReplyPerm.FOR_SELF:
      return 'commentsOff';
    default:
      return 'ok';
  }
}
