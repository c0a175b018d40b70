/*
 * Renders visits as a virtualized list of people that scrolls inside an element owned by the
 * parent. Each row joins two sources: the visit gives the body facts and the time, and the people
 * store gives the rest of the person by `user_id`.
 */
import { observer } from 'mobx-react-lite';
import type { RefObject } from 'react';
import { t } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { usePeople } from '@/people/People';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { bodyAndRole } from '@/ui_kit/users/bodyFacts';
import { PersonFact, PersonRow } from '@/ui_kit/users/PersonRow';
import type { VisitedUser } from './VisitHistory';

interface VisitedPeopleProps {
  visited: readonly VisitedUser[];
  scroller: RefObject<HTMLElement | null>;
}

/**
 * Rows are keyed by `user_id`, so `visited` must hold at most one entry per person.
 */
export function VisitedPeople({ visited, scroller }: VisitedPeopleProps) {
  return (
    <VirtualList rows={visited} scroller={scroller}>
      {(visit) => <VisitedRow key={visit.user_id} visit={visit} />}
    </VirtualList>
  );
}

const VisitedRow = observer(function VisitedRow({ visit }: { visit: VisitedUser }) {
  // Read inside an observer, so a change to this person in the store renders only this row again.
  const person = usePeople().get(visit.user_id);
  return (
    // The online status isn't loaded for this list.
    <PersonRow person={{ ...person, isOnline: false }} height={76} edge={15} testId="visited_user">
      <PersonFact>{bodyAndRole(visit, ' - ')}</PersonFact>
      <PersonFact>{t('sawHimAt', { x: relativeTimeText(visit.timestamp) })}</PersonFact>
    </PersonRow>
  );
});
