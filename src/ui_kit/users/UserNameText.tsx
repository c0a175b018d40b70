import { observer } from 'mobx-react-lite';
import { w } from '../layout/units';
import styles from './UserNameText.module.css';
import { useOwnProfile } from './useOwnProfile';
import { VerifiedBadge, VipBadge } from './VipBadge';

interface UserNameTextProps {
  name: string;
  userId?: number;
  vipLevel?: number;
  verified?: boolean;
  badgeHeight: number;
  /** Keeps a member's badge's room also where there is none. */
  vipSlot?: boolean;
  /** Name and badges together; without it the name takes what it needs. */
  maxWidth?: number;
  gap?: number;
  /** Size, weight and colour of the name. */
  className?: string;
}

/** A user's name, red for members, followed by his badges; a long name gives way to them. */
export const UserNameText = observer(function UserNameText(props: UserNameTextProps) {
  const { name, userId = 0, vipLevel = 0, verified = false, badgeHeight, gap = 3, className = '' } = props;
  const shown = useOwnProfile(userId)?.nickname ?? name;
  return (
    <span
      className={`${styles.line} ${className}`}
      style={{ gap: w(gap), maxWidth: props.maxWidth && w(props.maxWidth) }}
    >
      <bdi className={styles.name} data-member={vipLevel > 0}>
        {shown}
      </bdi>
      {(vipLevel !== 0 || props.vipSlot) && (
        <span className={styles.badge} style={{ minWidth: w(badgeHeight) }}>
          <VipBadge height={badgeHeight} level={vipLevel} />
        </span>
      )}
      {verified && <VerifiedBadge height={badgeHeight} verified />}
    </span>
  );
});
