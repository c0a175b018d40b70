import type { ServiceImpl } from '@connectrpc/connect';
import type { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { foldForSearch } from '@/ui_kit/text/foldForSearch';
import type { Backend } from '../backend';
import { SECOND } from '../clock';
import { type Caller, callerOf } from '../gateway/authentication';
import { pageByNumber, pageOf } from '../gateway/pagination';
import { announceUnfollowing } from '../notices/announcements';
import { follow, removeFollower } from './follow';
import { matchesName, userCard } from './userCard';
import { isDeleted, isFindable } from './userStatus';

const MENTIONS_PER_PAGE = 20;

export function relationService(backend: Backend): Partial<ServiceImpl<typeof Relation>> {
  const { users, relations, notices } = backend;
  const { follows } = relations;

  /**
   * Returns a page of followers or followed users. It includes deleted
   * users, so that the app can remove them from its own lists.
   */
  const pageOfPeople = (
    caller: Caller,
    links: { at: number; other: number }[],
    { last, size }: { last: number; size: number },
  ) => {
    // Cuts the page first, so that cards, with their distances and aliases, are built only for the
    // users on it.
    const page = pageOf(links, ({ at }) => at, last, size);
    const list = page.list.map(({ other, at }) => ({
      ...userCard(backend, caller, users.getExisting(other)),
      at,
    }));
    return { last: page.last, list };
  };

  // Both helpers put the user at the far end of the link in `other`. For a link from 7 to 3,
  // `followersOf(3)` gives 7 and `followedBy(7)` gives 3.
  const followersOf = (userId: number) => follows.to(userId).map(({ from, at }) => ({ other: from, at }));
  const followedBy = (userId: number) => follows.from(userId).map(({ to, at }) => ({ other: to, at }));

  return {
    follow({ sourceId }, context) {
      follow(backend, callerOf(context).userId, sourceId);
      return {};
    },

    unfollow({ sourceId }, context) {
      const { userId } = callerOf(context);
      // If `removeFollower` returns false, nobody is told, but the request still succeeds.
      if (removeFollower(backend, userId, sourceId)) announceUnfollowing(backend, userId, sourceId);
      return {};
    },

    // Removes one of the caller's followers.
    unfollowReverse({ sourceId }, context) {
      // The arguments are the other way round than in `unfollow`: the link to remove leads from
      // `sourceId` to the caller.
      removeFollower(backend, sourceId, callerOf(context).userId);
      return {};
    },

    getFollowing(request, context) {
      const caller = callerOf(context);
      return pageOfPeople(caller, followedBy(caller.userId), request);
    },

    getFollower(request, context) {
      const caller = callerOf(context);
      return pageOfPeople(caller, followersOf(caller.userId), request);
    },

    getNewFollower(request, context) {
      const caller = callerOf(context);
      const page = pageOfPeople(caller, followersOf(caller.userId), request);
      const { readUntil } = notices.openPage(caller.userId, 'follow', request.last);
      // Takes `at` out of the card and sends it as whole seconds, rounded down. The unread check
      // uses the unrounded time, and a link made exactly at `readUntil` counts as read.
      const list = page.list.map(({ at, ...card }) => ({
        ...card,
        followTime: Math.floor(at / SECOND),
        isUnread: at > readUntil,
      }));
      return { last: page.last, list };
    },

    getMentionList({ keyword, page }, context) {
      const caller = callerOf(context);
      const { userId } = caller;
      const word = foldForSearch(keyword);
      // Without a search, suggests the users whom the caller follows, and the caller's followers.
      const friendIds = new Set([...followedBy(userId), ...followersOf(userId)].map(({ other }) => other));
      // The set lists mutual followers once: followed users 5 and 6 with followers 6 and 7 give 5,
      // 6, 7. Ids without a user are dropped.
      const friends = [...friendIds].flatMap((id) => users.get(id) ?? []);
      const candidates = word ? [...users.all.values()] : friends;
      // An empty `word` occurs in every name, so without a search only `isFindable` decides.
      const found = candidates.filter(
        (user) => isFindable(backend, userId, user) && matchesName(backend, caller, user, word),
      );
      // `totalCount` covers all matches, while cards are built for one page only.
      const shown = pageByNumber(found, { page, pageSize: MENTIONS_PER_PAGE });
      return { totalCount: found.length, users: shown.map((user) => userCard(backend, caller, user)) };
    },

    getStatistics({ userId }) {
      // Unlike the lists, the counts leave out deleted users.
      const isCounted = ({ other }: { other: number }) => !isDeleted(users.getExisting(other));
      return {
        followingCount: followedBy(userId).filter(isCounted).length,
        followerCount: followersOf(userId).filter(isCounted).length,
      };
    },
  };
}
