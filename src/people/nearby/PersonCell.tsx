import { observer } from 'mobx-react-lite';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import { VerifiedBadge, VipBadge } from '@/ui_kit/users/VipBadge';
import { usePeople } from '../People';
import type { Person } from '../Person';
import type { NearbyPerson } from './NearbyPerson';
import styles from './PersonCell.module.css';

/** Fills the cell, which also rounds the picture's corners. */
const FULL_PICTURE = { size: 115, radius: 0 };
/** Leaves room for the colorful frame. */
const FRAMED_PICTURE = { size: 110, radius: 9.57 };

interface PersonCellProps extends Partial<NearbyPerson> {
  userId: number;
  /** The label of the person's role. It replaces the dot that marks people who are online. */
  role?: string;
  /** Draws a colorful frame around the picture. */
  isHighlighted?: boolean;
  /** If set, the picture is blurred and the name is hidden. Called when the user taps the cell. */
  explainLock?: () => void;
}

/** A person in a grid: the picture, badges, distance and name. */
export const PersonCell = observer(function PersonCell(props: PersonCellProps) {
  const { userId, pinNumber, role, isHighlighted, explainLock } = props;
  const person = usePeople().get(userId);
  const { avatar, distance, vipLevel } = person;
  const picture = isHighlighted ? FRAMED_PICTURE : FULL_PICTURE;
  const open = () => void openUserPage({ userId, pinNumber, distance });
  return (
    <Pressable
      className={styles.cell}
      data-locked={explainLock !== undefined}
      data-highlighted={isHighlighted}
      onClick={explainLock ?? open}
      data-testid="near_user"
    >
      <UserAvatar className={styles.picture} avatar={avatar} userId={userId} {...picture} />
      {role === undefined && isVisiblyOnline(person) && <span className={styles.dot} />}
      {role && <span className={styles.role}>{role}</span>}
      <span className={styles.marks}>
        <VerifiedBadge height={14} verified={person.isVerified} />
        {vipLevel > 0 && <VipBadge height={14} level={vipLevel} />}
      </span>
      <span className={styles.caption}>
        {distance}
        {!explainLock && <bdi className={styles.name}>{person.alias || person.nickname}</bdi>}
      </span>
    </Pressable>
  );
});

const isVisiblyOnline = ({ isOnline, hiddenOnline }: Person) => isOnline && !hiddenOnline;
