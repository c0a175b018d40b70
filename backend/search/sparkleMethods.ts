import type { ServiceImpl } from '@connectrpc/connect';
import type { Search } from '@/api/schema/gen/search/v1/search_pb';
import type { Backend } from '../backend';
import { type Caller, callerOf } from '../gateway/authentication';
import { pageByNumber } from '../gateway/pagination';
import { isHighlighted, type Sparkle } from '../payments/sparkles';
import { userCard } from '../people/userCard';
import { isReachable } from '../people/userStatus';

/** Methods that return the users with a running Sparkle (a paid boost). */
export function sparkleMethods(
  backend: Backend,
): Pick<ServiceImpl<typeof Search>, 'getCallingList' | 'getCallingTop5'> {
  const { users, relations, sparkles } = backend;

  const sparklesFor = (caller: Caller, roles: number[] = []) =>
    sparkles.running().filter(({ userId }) => {
      const user = users.get(userId);
      const isVisible = user && isReachable(backend, user) && !relations.eitherBlocks(caller.userId, userId);
      return isVisible && (roles.length === 0 || roles.includes(user.profile.role));
    });

  /**
   * Returns the cards of users with a running Sparkle (a paid boost), and records that the caller has seen
   * them.
   */
  const showSparkles = (caller: Caller, shown: Sparkle[]) => {
    for (const sparkle of shown) sparkles.addViewer(sparkle, caller.userId);
    return shown.map((sparkle) => ({
      ...userCard(backend, caller, users.getExisting(sparkle.userId)),
      isHighlighted: isHighlighted(sparkle),
    }));
  };

  return {
    getCallingList(request, context) {
      const caller = callerOf(context);
      return { list: showSparkles(caller, pageByNumber(sparklesFor(caller, request.roles), request)) };
    },

    // Leaves out the caller, because the app adds the caller to the list itself.
    getCallingTop5(_, context) {
      const caller = callerOf(context);
      const others = sparklesFor(caller).filter(({ userId }) => userId !== caller.userId);
      return { list: showSparkles(caller, others.slice(0, 5)) };
    },
  };
}
