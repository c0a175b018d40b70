import type { ServiceImpl } from '@connectrpc/connect';
import type { Visit as VisitService } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Backend } from '../backend';
import { day } from '../clock';
import { timeLabel } from '../formatting';
import { type Caller, callerOf } from '../gateway/authentication';
import { pageOf } from '../gateway/pagination';
import { distanceKm } from '../places/regions';
import { personCard, positionOf } from './personCard';
import { visiblePosition } from './visiblePosition';
import type { Visit } from './visits';

const nearbyKm = 50;

/** Who looked at one's homepage. */
export function visitService(backend: Backend): Partial<ServiceImpl<typeof VisitService>> {
  const { users, visits, relations, now } = backend;

  const visitsOf = ({ userId }: Caller) =>
    visits.of(userId).filter(({ visitor }) => users.get(visitor) && !relations.eitherBlocks(userId, visitor));

  const card = (caller: Caller, { visitor, at, unread, byPin, hidden }: Visit) => {
    const person = personCard(backend, caller, users.get(visitor)!);
    const visit = {
      lastVisitTime: timeLabel(at, now(), caller.language),
      isUnread: unread,
      isByShadow: byPin,
    };
    if (!hidden) return { ...person, ...visit };
    // Incognito visitors stay nameless here: what is only blurred on the phone could be read there.
    const { avatar } = users.get(visitor)!.profile;
    const nickname = caller.language === 'zh' ? '隐身访客' : 'Incognito';
    return { ...visit, nickname, avatar: backend.media.blurredAddress(avatar), stealthMode: true };
  };

  return {
    getStatistics(_, context) {
      const caller = callerOf(context);
      const recent = visitsOf(caller).filter(({ at }) => at > now() - 30 * day);
      const here = positionOf(backend, caller);
      const near = recent.filter(({ visitor }) => {
        const there = visiblePosition(backend, users.get(visitor)!);
        return here && there && distanceKm(here, there) < nearbyKm;
      });
      return { mthTotalCount: recent.length, mthActiveCount: near.length };
    },

    getVisitorList({ last, size }, context) {
      const caller = callerOf(context);
      const page = pageOf(visitsOf(caller), ({ at }) => at, last, size);
      const list = page.list.map((visit) => card(caller, visit));
      visits.markRead(page.list);
      return { last: page.last, list };
    },
  };
}
