/*
 * Keeps the list of users that a caller has blocked. `block` records a new entry and then cuts the
 * ties between the two users in both directions; `add` hands over to it, while unblocking and
 * counting go straight to the block store. The list joins each stored block with the blocked
 * user's card.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { Blacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { dateText } from '../formatting';
import { callerOf } from '../gateway/authentication';
import { resourceExhausted } from '../gateway/errors';
import { pageOf } from '../gateway/pagination';
import { lockAlbum } from './albumPermissionService';
import { removeFollower } from './follow';
import { userCard } from './userCard';

const MAX_BLOCKED = { member: 200, other: 50 };

/** Blocks a user. The two users no longer follow each other, and can't open each other's private albums. */
export function block(backend: Backend, userId: number, other: number): void {
  const { users, relations, memberships, notices } = backend;
  const { blocks } = relations;
  const limit = memberships.levelOf(userId) > 0 ? MAX_BLOCKED.member : MAX_BLOCKED.other;
  // Blocking the same user again passes even with a full list, as it adds no entry. Without a
  // membership, the 50th block succeeds and the 51st throws.
  if (!blocks.has(userId, other) && blocks.countFrom(userId) >= limit) {
    throw resourceExhausted(`最多拉黑${limit}人`, `You can block up to ${limit} people`);
  }
  if (userId === other || !users.get(other)) return;
  blocks.add(userId, other);
  notices.removeAll(other, userId);
  // Each call removes one direction and informs the followed user's devices only if there was a
  // follow.
  removeFollower(backend, userId, other);
  removeFollower(backend, other, userId);
  lockAlbum(backend, userId, other);
  lockAlbum(backend, other, userId);
}

export function blacklistService(backend: Backend): Partial<ServiceImpl<typeof Blacklist>> {
  const { users, relations } = backend;
  const { blocks } = relations;
  return {
    add({ sourceId }, context) {
      block(backend, callerOf(context).userId, sourceId);
      return {};
    },

    delete({ sourceId }, context) {
      // The follows that `block` removed are not added again here.
      blocks.remove(callerOf(context).userId, sourceId);
      return {};
    },

    getCount: (_, context) => ({ count: blocks.countFrom(callerOf(context).userId) }),

    getList({ last, size }, context) {
      const caller = callerOf(context);
      const page = pageOf(blocks.from(caller.userId), ({ at }) => at, last, size);
      const list = page.list.map(({ to, at }) => {
        const user = users.getExisting(to);
        const { district } = user.profile;
        // `time` is when the block was made.
        return { ...userCard(backend, caller, user), uid: imUidOf(to), district, time: dateText(at) };
      });
      return { last: page.last, list };
    },
  };
}
