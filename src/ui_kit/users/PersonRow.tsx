import { observer } from 'mobx-react-lite';
import type { CSSProperties, ReactNode } from 'react';
import { Pressable } from '../buttons/Pressable';
import { ListAvatar } from '../images/ListAvatar';
import { w } from '../layout/units';
import { openUserPage } from './openUserPage';
import styles from './PersonRow.module.css';
import { UserNameText } from './UserNameText';

/** What a row tells of somebody: a record of the people store has it all. */
interface RowPerson {
  userId: number;
  nickname: string;
  alias?: string;
  avatar: string;
  vipLevel: number;
  isVerified: boolean;
  isOnline?: boolean;
  hiddenOnline?: boolean;
  distance?: string;
}

interface PersonRowProps {
  person: RowPerson;
  /** The face's. A small one carries the seal of who was verified, a large one shows who is there now. */
  size?: number;
  height?: number;
  /** How far it stands from the sides of the page, as what lies above it does. */
  edge?: number;
  /** The lines below the name. */
  children?: ReactNode;
  /** At the end of the name's line: a distance, a time. */
  corner?: ReactNode;
  /** Buttons at the end of the row. */
  end?: ReactNode;
  /** A red dot before the face. */
  isNew?: boolean;
  /** Who it is can't be seen, and a tap does nothing. */
  isLocked?: boolean;
  /** The face stands beside the name, however much is written below it. */
  isText?: boolean;
  /** By default a tap opens his page. */
  onClick?: () => void;
  testId?: string;
}

const SMALL = 44;

/** Somebody in a list: face, name, badges, facts. */
export const PersonRow = observer(function PersonRow(props: PersonRowProps) {
  const {
    person,
    size = 52,
    height = 74,
    edge = 10,
    isNew = false,
    isLocked = false,
    isText = false,
  } = props;
  const { userId, avatar, vipLevel, isVerified, isOnline, hiddenOnline, distance } = person;
  const { onClick = () => void openUserPage({ userId, distance }) } = props;
  const isSmall = size <= SMALL;
  return (
    <div
      className={styles.row}
      data-small={isSmall}
      data-locked={isLocked}
      data-text={isText}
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
        <span className={styles.face}>
          <span className={styles.clip}>
            <ListAvatar avatar={avatar} userId={0} size={size} isVerified={isSmall && isVerified} />
          </span>
          {!isSmall && isOnline && !hiddenOnline && <i className={styles.dot} />}
        </span>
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

/** A line below the name: what is known of him, or his own words. */
export const PersonFact = ({ isOwnWords, children }: { isOwnWords?: boolean; children: ReactNode }) => (
  <span className={styles.fact} data-own-words={isOwnWords}>
    {children}
  </span>
);
