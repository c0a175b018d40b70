import { observer } from 'mobx-react-lite';
import type { RefObject } from 'react';
import type { Services } from '@/app/services';
import { type Footprint, readFootprints, removeFootprint } from '@/app/stores/footprints';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import { t } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { blockListOf } from '@/people/BlockList';
import { peopleOf, usePeople } from '@/people/People';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { bodyAndRole } from '@/ui_kit/users/bodyFacts';
import { PersonFact, PersonRow } from '@/ui_kit/users/PersonRow';

type VisitedUser = Footprint<'user'>;

/**
 * Reads the users whose pages the user has opened. Newer data in `People` takes precedence over the stored
 * names.
 */
export async function readVisitedPeople(services: Services): Promise<VisitedUser[]> {
  const visited = await readFootprints(services, 'user');
  const people = peopleOf(services);
  removeBlockedAndDeleted(services, visited).catch(services.reportError);
  for (const { user_id, im_uid, nickname, avatar, vip_level, is_verified } of visited) {
    const names = { userId: user_id, imUid: im_uid, nickname, avatar };
    people.merge({ ...names, vipLevel: vip_level, isVerified: is_verified }, FROM_CACHE);
  }
  return visited;
}

/**
 * Removes blocked people and deleted accounts from the stored footprints. Otherwise they would appear at the
 * next start until the server answers. Suspended accounts stay stored, because they may return.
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
