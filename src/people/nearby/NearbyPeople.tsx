/*
 * Renders nearby people in a virtual list, either as lines of pictures or as one detailed row per
 * person, and the skeletons that stand in for both. The lists carry just user ids and pin numbers.
 * Each cell or row reads its person from the shared `People` store, so a change to somebody
 * re-renders their cell or row without rebuilding the list.
 */
import { observer } from 'mobx-react-lite';
import type { RefObject } from 'react';
import { splitIntoRows } from '@/ui_kit/lists/splitIntoRows';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { GridSkeleton } from '@/ui_kit/placeholders/GridSkeleton';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import { PersonRow } from '@/ui_kit/users/PersonRow';
import { usePeople } from '../People';
import styles from './NearbyPeople.module.css';
import type { NearbyPerson } from './NearbyPerson';
import { PersonCell } from './PersonCell';

const COLUMNS = 3;

interface NearbyPeopleProps {
  people: readonly NearbyPerson[];
  /**
   * `current` is null until the scrolling element has mounted.
   */
  scroller: RefObject<HTMLElement | null>;
}

interface NearbyGridProps extends NearbyPeopleProps {
  /** If set, people are blurred and their names are hidden. Called when the user taps a person. */
  explainLock?: () => void;
}

/** People near the user or in a city, as a grid of pictures. Only the visible ones are rendered. */
export const NearbyGrid = observer(function NearbyGrid({ people, scroller, explainLock }: NearbyGridProps) {
  // A line of cells takes its key from its first person, so it must contain at least one, and the
  // same person must not occur twice in `people`.
  return (
    <div className={styles.grid}>
      <VirtualList rows={splitIntoRows(people, COLUMNS)} scroller={scroller}>
        {(row) => (
          <div key={row[0]!.userId} className={styles.cells}>
            {row.map((person) => (
              <PersonCell key={person.userId} {...person} explainLock={explainLock} />
            ))}
          </div>
        )}
      </VirtualList>
    </div>
  );
});

/** Like `NearbyGrid`, but with a row for each person, which shows more about them. */
export const NearbyRows = observer(function NearbyRows({ people, scroller }: NearbyPeopleProps) {
  // Rows have no locked form. `PeopleBrowserView` therefore chooses the grid whenever people are
  // locked.
  return (
    <div className={styles.rows}>
      <VirtualList rows={people} scroller={scroller}>
        {(person) => <NearbyRow key={person.userId} {...person} />}
      </VirtualList>
    </div>
  );
});

/**
 * The 21 placeholders of the grid fill seven lines of three.
 */
export const NearbyPeopleSkeleton = ({ isList }: { isList: boolean }) =>
  isList ? (
    <PostListSkeleton className={styles.rows} kind="user" count={15} />
  ) : (
    <GridSkeleton className={styles.grid} count={21} radius={10} />
  );

/**
 * Takes the ids from the list and the rest from the store. `pinNumber` is passed on to the user
 * page, so that it knows at which position the person was tapped.
 */
const NearbyRow = observer(function NearbyRow({ userId, pinNumber }: NearbyPerson) {
  const person = usePeople().get(userId);
  const { age, height, weight, intro, distance } = person;
  // The corner joins the distance and the online label, leaving out empty parts: a person who
  // hides their online time shows just the distance. A height or weight of 0 means that it isn't
  // known. The comparison with 0 matters, because React would print a bare 0.
  return (
    <PersonRow
      person={person}
      height={72}
      isTopAligned
      corner={[distance, !person.hiddenOnline && person.onlineTime].filter(Boolean).join(' ')}
      onClick={() => void openUserPage({ userId, pinNumber, distance })}
      testId="near_user"
    >
      <span className={styles.chip}>
        <span>{age}</span>
        {height !== 0 && <Measure value={height} unit="CM" />}
        {weight !== 0 && <Measure value={weight} unit="KG" />}
      </span>
      {intro && <span className={styles.intro}>{intro}</span>}
    </PersonRow>
  );
});

const Measure = ({ value, unit }: { value: number; unit: string }) => (
  <span className={styles.measure}>
    {value}
    <small>{unit}</small>
  </span>
);
