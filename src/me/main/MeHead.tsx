/*
 * Draws the user's head from two sources: the current user supplies the id and the registration
 * date, and the people store supplies the name, the avatar and the badges for that id. The
 * component observes both, so a changed name or avatar appears without a reload. The avatar and
 * the profile link open the same page.
 */
import { observer } from 'mobx-react-lite';
import { isUnderReview } from '@/app/addresses';
import { parseDate } from '@/app/dates';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { calendarDay } from '@/app/timeLabels';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import { VerifiedBadge, VipBadge } from '@/ui_kit/users/VipBadge';
import styles from './MeHead.module.css';

/**
 * The top of the Me tab, over the cover picture: avatar, name, and links to the user's page and face
 * verification.
 */
export const MeHead = observer(function MeHead() {
  const { userId, profile } = useServices().currentUser;
  const { nickname, avatar, vipLevel, isVerified } = usePeople().get(userId);
  // The badge and the review notice exclude each other. A verified user whose new avatar is still
  // under review sees the notice, and the badge comes back once the avatar no longer counts as
  // under review.
  const isReviewed = !isUnderReview(avatar);
  const openOwnPage = () => void openUserPage({ userId });
  return (
    <div className={styles.who} data-handles-taps>
      <Pressable className={styles.face} press="none" label={t('avatar')} onClick={openOwnPage}>
        <UserAvatar
          avatar={avatar}
          size={70}
          verifiedBadgeHeight={isVerified && isReviewed ? 15 : undefined}
        />
        {!isReviewed && <span className={styles.review}>{t('avatarUnderReview')}</span>}
      </Pressable>
      <div className={styles.column}>
        <h1 className={styles.name}>
          <bdi>{nickname}</bdi>
          <VipBadge height={15} level={vipLevel} />
        </h1>
        <p className={styles.joined}>
          <Icon name="assets/images/icon_calendar_16.svg" width={16} />
          {t('joinedQuon', { x: dateLabel(profile.registerDate) })}
        </p>
        <div className={styles.links}>
          <Pressable className={styles.link} onClick={openOwnPage}>
            {t('myProfile')}
            <Icon name="assets/images/button_right_9.svg" width={8} />
          </Pressable>
          <Pressable className={styles.link} onClick={() => void openNamedRoute('/me_verify_face')}>
            <VerifiedBadge height={10} verified={isVerified} showUnverified />
            {t('meFaceVerified')}
            <Icon name="assets/images/button_right_9.svg" width={8} />
          </Pressable>
        </div>
      </div>
    </div>
  );
});

/** Returns an empty string if the text isn't a date. */
function dateLabel(text: string): string {
  const date = parseDate(text);
  // An unreadable date is recognized by its time, which is NaN. The line about joining is then
  // still drawn, just with nothing in place of the date.
  return Number.isNaN(date.getTime()) ? '' : calendarDay(date);
}
