/*
 * Shows users who has opened their profile, as a list of visitors and as counts for the last 30
 * days. Both start from the visits kept for the caller; a visit with an alias is incognito and is
 * shown without the visitor's data. Loading the list also changes state, because it marks the
 * returned visits as read.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { Visit as VisitService } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Backend } from '../backend';
import { DAY } from '../clock';
import { timeLabel } from '../formatting';
import { type Caller, callerOf } from '../gateway/authentication';
import { pageOf } from '../gateway/pagination';
import { distanceKm } from '../places/regions';
import { userCard } from './userCard';
import { visiblePosition } from './visiblePosition';
import { incognitoAvatarUrl, type Visit } from './visits';

const NEARBY_KM = 50;

export function visitService(backend: Backend): Partial<ServiceImpl<typeof VisitService>> {
  const { users, visits, messenger, now } = backend;

  const visitCard = (caller: Caller, { visitor, at, unread, byPin, alias }: Visit) => {
    const visit = {
      lastVisitTime: timeLabel(at, now(), caller.language),
      isUnread: unread,
      isByShadow: byPin,
    };
    // Only visits without an alias may reach `userCard`, since the card contains the visitor's id,
    // name and distance.
    if (!alias) return { ...userCard(backend, caller, users.getExisting(visitor)), ...visit };
    // Sends a placeholder instead of the visitor's avatar. The profile's owner could recognize even a blurred
    // avatar among the users nearby.
    const nickname = caller.language === 'zh' ? '隐身访客' : 'Incognito';
    return { ...visit, nickname, avatar: incognitoAvatarUrl(alias), stealthMode: true };
  };

  return {
    getStatistics(_, context) {
      const caller = callerOf(context);
      const { position } = caller;
      // A visit exactly 30 days old is left out. Incognito visits stay in this total.
      const recent = visits.of(caller.userId).filter(({ at }) => at > now() - 30 * DAY);
      const near = recent.filter(({ visitor, alias }) => {
        // This is the approximate position, or undefined if the visitor hides it. Without a
        // position on either side, the visit isn't nearby.
        const there = visiblePosition(backend, users.getExisting(visitor));
        // Incognito visitors aren't counted. Otherwise, the profile's owner could locate them by requesting
        // this number from fake positions.
        return !alias && position && there && distanceKm(position, there) < NEARBY_KM;
      });
      return { mthTotalCount: recent.length, mthActiveCount: near.length };
    },

    getVisitorList({ last, size }, context) {
      const caller = callerOf(context);
      const page = pageOf(visits.of(caller.userId), ({ at }) => at, last, size);
      // Must run before `markRead`, so that `isUnread` shows the state before this request.
      const list = page.list.map((visit) => visitCard(caller, visit));
      visits.markRead(page.list);
      // Only the first page, where `last` is 0, clears the visitor notifications.
      if (!last) messenger.clearVisitors(caller.userId);
      return { last: page.last, list };
    },
  };
}
