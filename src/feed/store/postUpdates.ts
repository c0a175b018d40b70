import { compareStructural } from 'mobx';
import { PostStatus } from '@/api/schema/gen/feed/v1/feed_pb';
import type { OptimisticUpdates } from '@/app/sync/EntityStore';
import type { Post } from './Post';

/** The settings that authors can change after publishing. */
export type PostSetting = 'visible' | 'replyPerm' | 'freeDownload';

export const likeChanges = (like: boolean, before: Pick<Post, 'like' | 'likeCount'>) => ({
  like,
  likeCount: before.likeCount + Number(like) - Number(before.like),
});

export const optimisticPostUpdates: OptimisticUpdates<Post> = {
  like: likeChanges,
  visible: (visible) => ({ visible }),
  replyPerm: (replyPerm) => ({ replyPerm }),
  freeDownload: (freeDownload) => ({ freeDownload }),
  postDeletion: (isDeleted) => (isDeleted ? { status: PostStatus.RECYCLED_BY_AUTHOR } : {}),
};

/** The fields that affect the height of a post in lists, or whether the post is shown at all. */
const LAYOUT_FIELDS = ['content', 'images', 'video', 'status', 'visible'] as const;

export const changesLayout = (before: Post, after: Post): boolean =>
  LAYOUT_FIELDS.some((field) => !compareStructural(before[field], after[field]));
