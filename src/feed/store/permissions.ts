import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Post, Relation } from './Post';

/** Shown as they stand in both languages. */
const hidden = '基于作者的隐私设置，该动态暂不可见';

/** "ok", or why the post is not shown. */
export function checkPostVisibility(
  { status, visible }: Pick<Post, 'status' | 'visible'>,
  { isSelf, isFollowing }: Relation,
): string {
  if (status === PostStatus.RECYCLED_BY_AUTHOR || status === PostStatus.RECYCLED_BY_ADMIN) {
    return '该动态不可见';
  }
  if (isSelf) return 'ok';
  if (visible === PostVisible.ONLY_FOLLOWERS) return isFollowing ? 'ok' : hidden;
  return visible === PostVisible.PRIVATE ? hidden : 'ok';
}

/** "ok", or why the user can't comment. */
export function checkCommentPermission(
  { replyPerm }: Pick<Post, 'replyPerm'>,
  { isSelf, isFollowing, isFollower }: Relation,
): string {
  if (isSelf) return 'ok';
  switch (replyPerm) {
    case PostReplyPerm.FOR_FOLLOWER:
      return isFollowing ? 'ok' : '关注作者后可以评论';
    case PostReplyPerm.FOR_FOLLOWING:
      return isFollower ? 'ok' : '作者仅允许关注的人评论';
    case PostReplyPerm.FOR_SELF:
      return '作者未开启评论功能';
    default:
      return 'ok';
  }
}
