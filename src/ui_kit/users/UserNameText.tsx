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
  /** Reserves space for the VIP badge even if the user has none. */
  vipSlot?: boolean;
  /** The maximum width of the name and the badges together. */
  maxWidth?: number;
  gap?: number;
  className?: string;
}

/** A user's name with badges. The name is red for VIP members, and truncated if it is too long. */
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
