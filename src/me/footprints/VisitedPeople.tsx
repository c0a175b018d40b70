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

type Visited = Footprint<'user'>;

/** Whose pages the user has opened. What the app has heard of them since goes before what they were then. */
export async function readVisitedPeople(services: Services): Promise<Visited[]> {
  const visited = await readFootprints(services, 'user');
  const people = peopleOf(services);
  const forgetGone = async () => {
    await blockListOf(services).refresh();
    // Whoever is shut out for a while comes back.
    const gone = visited.map(({ user_id }) => people.get(user_id)).filter((p) => p.isBlocking || p.isDeleted);
    await Promise.all(gone.map(({ userId }) => removeFootprint(services, 'user', userId)));
  };
  // Else they would be there again the next time, until the server has named them.
  forgetGone().catch(services.reportError);
  for (const { user_id, im_uid, nickname, avatar, vip_level, is_verified } of visited) {
    const known = { userId: user_id, imUid: im_uid, nickname, avatar };
    people.merge({ ...known, vipLevel: vip_level, isVerified: is_verified }, FROM_CACHE);
  }
  return visited;
}

/** Without those whom the user has blocked since, or found gone. */
export function withoutGone(services: Services, visited?: readonly Visited[]) {
  const people = peopleOf(services);
  return visited?.filter(({ user_id }) => !people.isHidden(user_id));
}

interface VisitedPeopleProps {
  visited: readonly Visited[];
  scroller: RefObject<HTMLElement | null>;
}

export function VisitedPeople({ visited, scroller }: VisitedPeopleProps) {
  return (
    <VirtualList rows={visited} scroller={scroller}>
      {(visit) => <VisitedRow key={visit.user_id} visit={visit} />}
    </VirtualList>
  );
}

const VisitedRow = observer(function VisitedRow({ visit }: { visit: Visited }) {
  const person = usePeople().get(visit.user_id);
  return (
    // Whether he is here now was not asked.
    <PersonRow person={{ ...person, isOnline: false }} height={76} edge={15} testId="visited_user">
      <PersonFact>{bodyAndRole(visit, ' - ')}</PersonFact>
      <PersonFact>{t('sawHimAt', { x: relativeTimeText(visit.timestamp) })}</PersonFact>
    </PersonRow>
  );
});
