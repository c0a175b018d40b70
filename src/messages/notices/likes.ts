import { SnsLike } from '@/api/client/sns';
import type { SdLike } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { systemAccounts } from '@/im/client/systemAccounts';
import { peopleOf } from '@/people/People';
import { peoplePages } from '@/people/peoplePages';
import { NoticeList } from './NoticeList';

/** Who liked a post or a comment of the user. */
export function likes(services: Services): NoticeList<SdLike> {
  const pages = peoplePages(
    peopleOf(services),
    (last = 0) => SnsLike.getLikedList(last),
    ({ list, last }) => ({ items: list, next: last || undefined }),
  );
  const kind = { channelId: systemAccounts.likes, wantedBy: 'pushLike' } as const;
  return new NoticeList(services, kind, { ...pages, key: likeKey });
}

/** One person can like many things, each once. */
export const likeKey = ({ userId, postId, commentId }: SdLike) => `${userId} ${postId} ${commentId}`;
