import { observer } from 'mobx-react-lite';
import type { RefObject } from 'react';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { splitIntoRows } from '@/ui_kit/lists/splitIntoRows';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { GridSkeleton } from '@/ui_kit/placeholders/GridSkeleton';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import { PersonRow } from '@/ui_kit/users/PersonRow';
import { VerifiedBadge, VipBadge } from '@/ui_kit/users/VipBadge';
import { usePeople } from '../People';
import type { Person } from '../Person';
import styles from './NearbyPeople.module.css';
import type { NearbyPerson } from './NearbyPerson';

const COLUMNS = 3;

interface NearbyPeopleProps {
  people: readonly NearbyPerson[];
  isList: boolean;
  scroller: RefObject<HTMLElement | null>;
  /** If set, people are blurred and their names are hidden. Called when the user taps a person. */
  explainLock?: () => void;
}

/**
 * People near the user or in a city, as a grid of pictures or as rows. Only the visible ones are rendered.
 */
export const NearbyPeople = observer(function NearbyPeople(props: NearbyPeopleProps) {
  const { people, isList, scroller, explainLock } = props;
  if (isList) {
    return (
      <div className={styles.rows}>
        <VirtualList key="rows" rows={people} scroller={scroller}>
          {(person) => <NearbyRow key={person.userId} {...person} />}
        </VirtualList>
      </div>
    );
  }
  return (
    <div className={styles.grid}>
      <VirtualList key="grid" rows={splitIntoRows(people, COLUMNS)} scroller={scroller}>
        {(row) => (
          <div key={row[0]!.userId} className={styles.cells}>
            {row.map(({ userId, pinNumber }) => (
              <PersonCell key={userId} userId={userId} pinNumber={pinNumber} explainLock={explainLock} />
            ))}
          </div>
        )}
      </VirtualList>
    </div>
  );
});

export const NearbyPeopleSkeleton = ({ isList }: { isList: boolean }) =>
  isList ? (
    <PostListSkeleton className={styles.rows} kind="user" count={15} />
  ) : (
    <GridSkeleton className={styles.grid} count={21} radius={10} />
  );

interface PersonCellProps extends Partial<NearbyPerson>, Pick<NearbyPeopleProps, 'explainLock'> {
  userId: number;
  /** The label of the person's role. It replaces the dot that marks people who are online. */
  role?: string;
  /** Draws a colorful frame around the picture. */
  isHighlighted?: boolean;
}

/** A cell of the grid: the picture, badges, distance and name of a person. */
export const PersonCell = observer(function PersonCell(props: PersonCellProps) {
  const { userId, pinNumber, explainLock, role, isHighlighted } = props;
  const person = usePeople().get(userId);
  const { avatar, distance, vipLevel } = person;
  const name = person.alias || person.nickname;
  return (
    <Pressable
      className={styles.cell}
      data-locked={explainLock !== undefined}
      data-highlighted={isHighlighted}
      onClick={explainLock ?? (() => void openUserPage({ userId, shadowNumber: pinNumber, distance }))}
      data-testid="near_user"
    >
      <UserAvatar
        className={styles.picture}
        avatar={avatar}
        userId={userId}
        size={isHighlighted ? 110 : 115}
        radius={isHighlighted ? 9.57 : 0}
      />
      {role === undefined && isVisiblyOnline(person) && <span className={styles.dot} />}
      {role && <span className={styles.role}>{role}</span>}
      <span className={styles.marks}>
        <VerifiedBadge height={14} verified={person.isVerified} />
        {vipLevel > 0 && <VipBadge height={14} level={vipLevel} />}
      </span>
      <span className={styles.caption}>
        {distance}
        {!explainLock && <bdi className={styles.name}>{name}</bdi>}
      </span>
    </Pressable>
  );
});

const NearbyRow = observer(function NearbyRow({ userId, pinNumber }: NearbyPerson) {
  const person = usePeople().get(userId);
  const { age, height, weight, intro, distance } = person;
  return (
    <PersonRow
      person={person}
      height={72}
      isTopAligned
      corner={[distance, !person.hiddenOnline && person.onlineTime].filter(Boolean).join(' ')}
      onClick={() => void openUserPage({ userId, shadowNumber: pinNumber, distance })}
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

const isVisiblyOnline = ({ isOnline, hiddenOnline }: Person) => isOnline && !hiddenOnline;
