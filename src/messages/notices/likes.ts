import { SnsLike } from '@/api/client/sns';
import type { SdLike } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { systemAccounts } from '@/im/client/systemAccounts';
import { peopleOf } from '@/people/People';
import { pagesOf } from '@/ui_kit/lists/PagedList';
import { NoticeList } from './NoticeList';

/** Who liked a post or a comment of the user. */
export function likes(services: Services): NoticeList<SdLike> {
  const people = peopleOf(services);
  const pages = pagesOf(
    (last = 0) => people.learnAll(SnsLike.getLikedList(last), ({ list }) => list),
    ({ list, last }) => ({ items: list, next: last || undefined }),
  );
  const kind = { channelId: systemAccounts.likes, wantedBy: 'pushLike' } as const;
  return new NoticeList(services, kind, { ...pages, key: likeKey });
}

/** One person can like many things, each once. */
export const likeKey = ({ userId, postId, commentId }: SdLike) => `${userId} ${postId} ${commentId}`;
