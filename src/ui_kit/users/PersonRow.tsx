import { observer } from 'mobx-react-lite';
import type { CSSProperties, ReactNode } from 'react';
import { Pressable } from '../buttons/Pressable';
import { ListAvatar } from '../images/ListAvatar';
import { w } from '../layout/units';
import { openUserPage } from './openUserPage';
import styles from './PersonRow.module.css';
import { UserNameText } from './UserNameText';

/** The fields that a row shows. A `Person` has all of them. */
interface RowPerson {
  userId: number;
  nickname: string;
  alias?: string;
  avatar: string;
  vipLevel: number;
  isVerified: boolean;
  isOnline?: boolean;
  /** Whether the person doesn't want others to see when they are online. */
  hiddenOnline?: boolean;
  distance?: string;
}

interface PersonRowProps {
  person: RowPerson;
  /** Small rows show the verified badge on the avatar, and don't show whether the user is online. */
  isSmall?: boolean;
  height?: number;
  /** The horizontal padding. */
  edge?: number;
  /** The lines below the name. */
  children?: ReactNode;
  /** Shown opposite the name, for example a distance or a time. */
  corner?: ReactNode;
  /** Buttons at the end of the row. */
  end?: ReactNode;
  /** Shows a red dot before the avatar. */
  isNew?: boolean;
  /** Blurs the avatar and the name, and ignores taps. */
  isLocked?: boolean;
  /** Keeps the avatar beside the name if the text below it is long. */
  isTopAligned?: boolean;
  /** By default, a tap opens the user's page. */
  onClick?: () => void;
  testId?: string;
}

/** A user in a list, with avatar, name and badges. */
export const PersonRow = observer(function PersonRow(props: PersonRowProps) {
  const { person, isSmall = false, edge = 10, isNew = false, isLocked = false, isTopAligned = false } = props;
  const { height = isSmall ? 60 : 74 } = props;
  const { userId, vipLevel, isVerified, distance } = person;
  const { onClick = () => void openUserPage({ userId, distance }) } = props;
  return (
    <div
      className={styles.row}
      data-small={isSmall}
      data-locked={isLocked}
      data-top-aligned={isTopAligned}
      data-testid={props.testId}
    >
      {isNew && <i className={styles.new} />}
      <Pressable
        press="row"
        className={styles.person}
        style={{ minHeight: w(height), '--edge': w(edge) } as CSSProperties}
        disabled={isLocked}
        onClick={onClick}
      >
        <PersonAvatar person={person} isSmall={isSmall} />
        <span className={styles.facts}>
          <span className={styles.line} aria-hidden={isLocked}>
            <UserNameText
              className={styles.name}
              name={person.alias || person.nickname}
              userId={userId}
              vipLevel={vipLevel}
              verified={!isSmall && isVerified}
              badgeHeight={14}
            />
            {props.corner && <span className={styles.corner}>{props.corner}</span>}
          </span>
          {props.children}
        </span>
      </Pressable>
      {props.end && <span className={styles.end}>{props.end}</span>}
    </div>
  );
});

type PersonAvatarProps = Required<Pick<PersonRowProps, 'person' | 'isSmall'>>;

const PersonAvatar = observer(function PersonAvatar({ person, isSmall }: PersonAvatarProps) {
  const { avatar, isVerified, isOnline, hiddenOnline } = person;
  return (
    <span className={styles.avatar}>
      <span className={styles.clip}>
        <ListAvatar avatar={avatar} size={isSmall ? 40 : 52} isVerified={isSmall && isVerified} />
      </span>
      {!isSmall && isOnline && !hiddenOnline && <i className={styles.dot} />}
    </span>
  );
});

/** A line below the name. Set `isOwnWords` for text that the user has written. */
export const PersonFact = ({ isOwnWords, children }: { isOwnWords?: boolean; children: ReactNode }) => (
  <span className={styles.fact} data-own-words={isOwnWords}>
    {children}
  </span>
);
