import { observer } from 'mobx-react-lite';
import type { RefObject } from 'react';
import type { Services } from '@/app/services';
import { type Footprint, readFootprints, removeFootprint } from '@/app/stores/footprints';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import { t } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { blockListOf } from '@/people/BlockList';
import { peopleOf, usePeople } from '@/people/People';
import type { PersonReply } from '@/people/Person';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { bodyAndRole } from '@/ui_kit/users/bodyFacts';
import { PersonFact, PersonRow } from '@/ui_kit/users/PersonRow';

type VisitedUser = Footprint<'user'>;

/**
 * Reads the stored list of users whose pages the user has opened, and merges their names and pictures into
 * `People`. Removes blocked people and deleted accounts from the stored list in the background.
 */
export async function restoreVisitedPeople(services: Services): Promise<VisitedUser[]> {
  const visited = await readFootprints(services, 'user');
  removeBlockedAndDeleted(services, visited).catch(services.reportError);
  const people = peopleOf(services);
  for (const visit of visited) people.merge(personOf(visit), FROM_CACHE);
  return visited;
}

const personOf = (visit: VisitedUser): PersonReply => ({
  userId: visit.user_id,
  imUid: visit.im_uid,
  nickname: visit.nickname,
  avatar: visit.avatar,
  vipLevel: visit.vip_level,
  isVerified: visit.is_verified,
});

/**
 * Removes blocked people and deleted accounts from the stored list. Otherwise, they would appear the next
 * time the app starts, until the server answers. Suspended accounts stay in the list, because they may become
 * active again.
 */
async function removeBlockedAndDeleted(services: Services, visited: readonly VisitedUser[]): Promise<void> {
  await blockListOf(services).refresh();
  const people = peopleOf(services);
  const removed = visited.filter(({ user_id }) => {
    const { isBlocking, isDeleted } = people.get(user_id);
    return isBlocking || isDeleted;
  });
  await Promise.all(removed.map(({ user_id }) => removeFootprint(services, 'user', user_id)));
}

/** Leaves out blocked people and unavailable accounts. */
export function withoutHidden(services: Services, visited?: readonly VisitedUser[]) {
  const people = peopleOf(services);
  return visited?.filter(({ user_id }) => !people.isHidden(user_id));
}

interface VisitedPeopleProps {
  visited: readonly VisitedUser[];
  scroller: RefObject<HTMLElement | null>;
}

export function VisitedPeople({ visited, scroller }: VisitedPeopleProps) {
  return (
    <VirtualList rows={visited} scroller={scroller}>
      {(visit) => <VisitedRow key={visit.user_id} visit={visit} />}
    </VirtualList>
  );
}

const VisitedRow = observer(function VisitedRow({ visit }: { visit: VisitedUser }) {
  const person = usePeople().get(visit.user_id);
  return (
    // The online status isn't loaded for this list.
    <PersonRow person={{ ...person, isOnline: false }} height={76} edge={15} testId="visited_user">
      <PersonFact>{bodyAndRole(visit, ' - ')}</PersonFact>
      <PersonFact>{t('sawHimAt', { x: relativeTimeText(visit.timestamp) })}</PersonFact>
    </PersonRow>
  );
});
