/*
 * Shows a strip of a region's users, one avatar and name for each id in `content.users.items`. The
 * strip hands the list to `StripItems` along with a skeleton and a placeholder, and each cell
 * looks up its own person by id. The parent reads no profile data, so a changed name or avatar
 * concerns the cell and not the whole row.
 */
import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import type { RegionContent } from './RegionContent';
import styles from './RegionView.module.css';
import { Strip, StripItems } from './Strip';

/** The people who are currently active in a region. */
export const UserStrip = observer(function UserStrip({ content }: { content: RegionContent }) {
  const { users, region } = content;
  const { items } = users;
  // Passed on as `onMore` if the list has items; with an empty list, `onMore` is undefined.
  const openUsers = () => openNamedRoute('/nearby_nearby_users', { adminCode: region.adminCode });
  return (
    <Strip title="cityOnline" onMore={items.length > 0 ? openUsers : undefined}>
      <StripItems list={users} skeleton={usersSkeleton} placeholder={<NoUsers />}>
        <div className={styles.row} data-testid="user_list">
          {items.map((userId) => (
            <UserCell key={userId} userId={userId} />
          ))}
        </div>
      </StripItems>
    </Strip>
  );
});

const NoUsers = observer(function NoUsers() {
  return (
    <div className={styles.row}>
      <div className={styles.user}>
        <AppImage source="asset" path="assets/source/avatar_user.webp" width={90} radius={100} />
        <span>{t('cityNobodyOnline')}</span>
      </div>
    </div>
  );
});

const UserCell = observer(function UserCell({ userId }: { userId: number }) {
  // `||` makes an empty alias fall back to the nickname. The name is rendered in `bdi`, so that a
  // right-to-left name can't reorder the text around it.
  const { avatar, nickname, alias, isVerified } = usePeople().get(userId);
  return (
    <Pressable className={styles.user} onClick={() => void openUserPage({ userId })}>
      <UserAvatar
        avatar={avatar}
        userId={userId}
        size={90}
        verifiedBadgeHeight={isVerified ? 22 : undefined}
      />
      <bdi>{alias || nickname}</bdi>
    </Pressable>
  );
});

/**
 * Four boxes with the size and rounding of the avatars.
 */
export const usersSkeleton = (
  <div className={`${styles.row} ${styles.faces}`} aria-busy>
    {['first', 'second', 'third', 'fourth'].map((user) => (
      <SkeletonBox key={user} width={90} height={90} radius={100} />
    ))}
  </div>
);
