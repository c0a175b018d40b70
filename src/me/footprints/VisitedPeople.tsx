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
  const removeHidden = async () => {
    await blockListOf(services).refresh();
    // Suspended accounts stay stored, because they may return.
    const hidden = visited
      .map(({ user_id }) => people.get(user_id))
      .filter((person) => person.isBlocking || person.isDeleted);
    await Promise.all(hidden.map(({ userId }) => removeFootprint(services, 'user', userId)));
  };
  // Without this, they would appear again at the next start until the server answers.
  removeHidden().catch(services.reportError);
  for (const { user_id, im_uid, nickname, avatar, vip_level, is_verified } of visited) {
    const names = { userId: user_id, imUid: im_uid, nickname, avatar };
    people.merge({ ...names, vipLevel: vip_level, isVerified: is_verified }, FROM_CACHE);
  }
  return visited;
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
