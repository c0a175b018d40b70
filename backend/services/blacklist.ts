/*
 * Lets callers block people, unblock them, and count or page through those they have blocked. The
 * caller's id comes from the request context, so a request can only change the caller's own list.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { Blacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Backend } from '../backend';
import { callerOf } from '../caller';
import { dateText } from '../labels';
import { pageOf } from '../paging';
import { personCard } from '../people';
import { tooMany } from '../refusal';
import { imUidOf } from '../users';

/** Members may block more people. */
const mostBlocked = { member: 200, other: 50 };

export function blacklistService(backend: Backend): Partial<ServiceImpl<typeof Blacklist>> {
  const { users, relations, memberships } = backend;
  const { blocks, follows } = relations;
  return {
    add({ sourceId }, context) {
      const { userId } = callerOf(context);
      const limit = memberships.levelOf(userId) > 0 ? mostBlocked.member : mostBlocked.other;
      // Someone already blocked passes even at the limit, so repeating a request doesn't fail.
      // Without a membership, the 50th person is accepted and the 51st refused.
      if (!blocks.has(userId, sourceId) && blocks.countFrom(userId) >= limit) {
        throw tooMany(`最多拉黑${limit}人`, `You can block ${limit} people at most`);
      }
      // Blocking oneself or an unknown id is silently ignored.
      if (userId === sourceId || !users.get(sourceId)) return {};
      blocks.add(userId, sourceId);
      // Blocking ends following in both directions. Unblocking doesn't restore it.
      follows.remove(userId, sourceId);
      follows.remove(sourceId, userId);
      return {};
    },

    delete({ sourceId }, context) {
      blocks.remove(callerOf(context).userId, sourceId);
      return {};
    },

    getCount: (_, context) => ({ count: blocks.countFrom(callerOf(context).userId) }),

    getList({ last, size }, context) {
      const caller = callerOf(context);
      const page = pageOf(blocks.from(caller.userId), ({ at }) => at, last, size);
      const list = page.list.map(({ to, at }) => {
        // Relies on the blocked id still belonging to a user, as it did when it was added.
        const user = users.get(to)!;
        const { district } = user.profile;
        return { ...personCard(backend, caller, user), uid: imUidOf(to), district, time: dateText(at) };
      });
      return { last: page.last, list };
    },
  };
}
