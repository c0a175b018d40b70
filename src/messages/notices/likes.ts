import { SnsLike } from '@/api/client/sns';
import type { SdLike } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { NoticeList } from './NoticeList';

/** Who liked a post or a comment of the user. */
export function likes(services: Services): NoticeList<SdLike> {
  const pages = peopleListOptions(
    peopleOf(services),
    (last = 0) => SnsLike.getLikedList(last),
    ({ list, last }) => ({ items: list, nextCursor: last || undefined }),
  );
  return new NoticeList(services, 'pushLike', { ...pages, key: likeKey });
}

/** One person can like many things, each once. */
export const likeKey = ({ userId, postId, commentId }: SdLike) => `${userId} ${postId} ${commentId}`;
