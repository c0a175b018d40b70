import type { ServiceImpl } from '@connectrpc/connect';
import type { Search } from '@/api/schema/gen/search/v1/search_pb';
import type { Backend } from '../backend';
import { type Caller, callerOf } from '../gateway/authentication';
import { pageByNumber } from '../gateway/pagination';
import { isHighlighted, type Sparkle } from '../payments/sparkles';
import { userCard } from '../people/userCard';
import { isReachable } from '../people/userStatus';

/** The running Sparkles (paid boosts) that a user sees, including their own. */
function visibleSparkles(backend: Backend, caller: Caller): Sparkle[] {
  const { users, relations, sparkles } = backend;
  const isVisible = ({ userId }: Sparkle) =>
    isReachable(backend, users.getExisting(userId)) && !relations.eitherBlocks(caller.userId, userId);
  return sparkles.running().filter(isVisible);
}

/** Like `visibleSparkles`, but without the user's own Sparkle, which the app shows separately. */
export const visibleSparklesOfOthers = (backend: Backend, caller: Caller): Sparkle[] =>
  visibleSparkles(backend, caller).filter(({ userId }) => userId !== caller.userId);

/** Methods that return the users with a running Sparkle (a paid boost). */
export function sparkleMethods(
  backend: Backend,
): Pick<ServiceImpl<typeof Search>, 'getCallingList' | 'getCallingTop5'> {
  const { users, sparkles } = backend;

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
      const { roles } = request;
      const found = visibleSparkles(backend, caller).filter(
        ({ userId }) => roles.length === 0 || roles.includes(users.getExisting(userId).profile.role),
      );
      return { list: showSparkles(caller, pageByNumber(found, request)) };
    },

    getCallingTop5(_, context) {
      const caller = callerOf(context);
      return { list: showSparkles(caller, visibleSparklesOfOthers(backend, caller).slice(0, 5)) };
    },
  };
}
