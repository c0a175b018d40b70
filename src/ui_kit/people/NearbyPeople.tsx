/*
 * Draws the people it is given in one of two virtualized layouts, picked by `isList`: full-width
 * rows with details, or a grid whose virtual items are groups of three cells. Both measure
 * themselves against the scrolling element that the parent passes in, so this code has no scroller
 * of its own. A tap ends in `open`, unless a grid cell was given a replacement action. The rules
 * about whose membership and online state may be seen are applied here, on each person's own
 * flags, and not by the caller.
 */
import { observer } from 'mobx-react-lite';
import type { RefObject } from 'react';
import { Virtualizer } from 'virtua';
import type { UserInfo } from '@/api/schema/gen/search/v1/search_pb';
import { Pressable } from '../buttons/Pressable';
import { UserAvatar } from '../images/UserAvatar';
import { GridSkeleton } from '../placeholders/GridSkeleton';
import { PostListSkeleton } from '../placeholders/PostListSkeleton';
import { openUserPage } from '../users/openUserPage';
import { UserNameText } from '../users/UserNameText';
import { VerifiedBadge, VipBadge } from '../users/VipBadge';
import styles from './NearbyPeople.module.css';

/**
 * This sets how many people `NearbyPeople` puts into one virtual row. The count of `GridSkeleton`
 * cells below is a multiple of it.
 */
const COLUMNS = 3;

interface NearbyPeopleProps {
  people: readonly UserInfo[];
  isList: boolean;
  /**
   * The element that really scrolls. The virtualizer reads its position to decide which items to
   * draw.
   */
  scroller: RefObject<HTMLElement | null>;
  /** People are blurred and nameless; a tap on one does this instead of opening his page. */
  onLocked?: () => void;
}

/** People around the user or in a city, as a grid of pictures or as rows; only those in sight are drawn. */
export const NearbyPeople = observer(function NearbyPeople(props: NearbyPeopleProps) {
  const { people, isList, scroller, onLocked } = props;
  // The two virtualizers have different keys because they sit at the same place in the tree.
  // Without the keys, React would keep one instance when `isList` changes, and its state for rows
  // would carry over to the grid.
  if (isList) {
    return (
      <div className={styles.rows}>
        <Virtualizer key="rows" data={people} scrollRef={scroller}>
          {(person) => <PersonRow key={person.userId} person={person} />}
        </Virtualizer>
      </div>
    );
  }
  // Cuts the flat list into groups, because the virtualizer handles one item per line. With 7
  // people, `Math.ceil(7 / 3)` gives 3 groups: indexes 0 to 2, 3 to 5, and the last person alone.
  // An empty list gives no groups.
  const rows = Array.from({ length: Math.ceil(people.length / COLUMNS) }, (_, row) =>
    people.slice(row * COLUMNS, (row + 1) * COLUMNS),
  );
  // Rounding up never creates an empty group, so `row[0]!` holds. The first person's id serves as
  // the key of the whole group, which therefore changes if people are inserted before it.
  return (
    <div className={styles.grid}>
      <Virtualizer key="grid" data={rows} scrollRef={scroller}>
        {(row) => (
          <div key={row[0]!.userId} className={styles.cells}>
            {row.map((person) => (
              <PersonCell key={person.userId} person={person} onLocked={onLocked} />
            ))}
          </div>
        )}
      </Virtualizer>
    </div>
  );
});

/**
 * Reuses the class names of the loaded layouts, so that the placeholder takes up the same frame.
 * At three per row, 21 cells make seven full rows.
 */
export const NearbyPeopleSkeleton = ({ isList }: { isList: boolean }) =>
  isList ? (
    <PostListSkeleton className={styles.rows} kind="user" count={15} />
  ) : (
    <GridSkeleton className={styles.grid} count={21} radius={10} />
  );

/**
 * Hands over just the fields that the user page is opened with. `void` marks that nobody waits for
 * the result.
 */
const open = ({ userId, shadowNumber, distance }: UserInfo) =>
  void openUserPage({ userId, shadowNumber, distance });

interface PersonProps {
  person: UserInfo;
}

/**
 * An observer of its own, so that a change to one person redraws this cell and not the whole grid.
 */
const PersonCell = observer(function PersonCell(props: PersonProps & Pick<NearbyPeopleProps, 'onLocked'>) {
  const { person, onLocked } = props;
  // Both conditions are needed: a person with `vipLevel` 3 but `showVip` false gets neither the
  // badge nor the member style of the name.
  const isMember = person.showVip && person.vipLevel > 0;
  // While locked, the label is the distance, so that the nickname isn't passed on there after the
  // caption has left it out.
  return (
    <Pressable
      className={styles.cell}
      label={onLocked ? person.distance : person.nickname}
      data-locked={onLocked !== undefined}
      onClick={onLocked ?? (() => open(person))}
      data-testid="near_user"
    >
      <UserAvatar
        className={styles.picture}
        avatar={person.avatar}
        userId={person.userId}
        size={115}
        radius={0}
      />
      {isHere(person) && <span className={styles.dot} />}
      <span className={styles.marks}>
        <VerifiedBadge height={14} verified={person.isVerified} />
        {isMember && <VipBadge height={14} level={person.vipLevel} />}
      </span>
      <span className={styles.caption}>
        {!onLocked && (
          <span className={styles.name} data-member={isMember}>
            {person.nickname}
          </span>
        )}
        {person.distance}
      </span>
    </Pressable>
  );
});

const PersonRow = observer(function PersonRow({ person }: PersonProps) {
  // The level is passed on as 0 if `showVip` is off. Height and weight are compared with 0
  // explicitly, because `height && …` would make React print the 0. `filter(Boolean)` drops an
  // empty distance and a hidden online time, so the joined text has no stray space.
  const { nickname, userId, avatar, age, height, weight, intro, distance, onlineTime } = person;
  return (
    <Pressable className={styles.row} press="row" onClick={() => open(person)} data-testid="near_user">
      <span className={styles.face}>
        <UserAvatar avatar={avatar} userId={userId} size={52} />
        {isHere(person) && <span className={styles.dot} />}
      </span>
      <span className={styles.facts}>
        <span className={styles.line}>
          <UserNameText
            className={styles.who}
            name={nickname}
            userId={userId}
            vipLevel={person.showVip ? person.vipLevel : 0}
            verified={person.isVerified}
            badgeHeight={14}
            maxWidth={170}
          />
          <span className={styles.when}>
            {[distance, !person.hiddenOnline && onlineTime].filter(Boolean).join(' ')}
          </span>
        </span>
        <span className={styles.chip}>
          <span>{age}</span>
          {height !== 0 && <Measure value={height} unit="CM" />}
          {weight !== 0 && <Measure value={weight} unit="KG" />}
        </span>
        {intro && <span className={styles.intro}>{intro}</span>}
      </span>
    </Pressable>
  );
});

const Measure = ({ value, unit }: { value: number; unit: string }) => (
  <span className={styles.measure}>
    {value}
    <small>{unit}</small>
  </span>
);

/**
 * Hiding the online state wins over being active. Cells and rows share this rule for the dot.
 */
const isHere = ({ isActive, hiddenOnline }: UserInfo) => isActive && !hiddenOnline;
