import { SnsLike } from '@/api/client/sns';
import type { SdLike } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { commentStoreOf } from '@/post/comments/Comment';
import { NoticeList } from './NoticeList';

/**
 * The likes on the user's posts and comments. Like the server, leaves out the likes on deleted comments, but
 * keeps the likes on deleted posts.
 */
export function likes(services: Services): NoticeList<SdLike> {
  const pages = peopleListOptions(
    peopleOf(services),
    (last = 0) => SnsLike.getLikedList(last),
    ({ list, last }) => ({ items: list, nextCursor: last || undefined }),
  );
  const comments = commentStoreOf(services);
  return new NoticeList(services, 'pushLike', {
    ...pages,
    key: likeKey,
    select: (likes) => pages.select(likes).filter(({ commentId }) => !comments.get(commentId)?.isDeleted),
  });
}

export const likeKey = ({ userId, postId, commentId }: SdLike) => `${userId} ${postId} ${commentId}`;
