/*
 * Draws the membership card of the Me tab from the current user, whose `isVip` decides on the
 * title, the target of the tap, the label of the pill and the text of the strip. These four have
 * to agree, so a change to one case usually concerns the others too.
 */
import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { lowestPricePerDay } from '@/paid/vip/plans';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import styles from './VipCard.module.css';

/** Shows members the expiry date of their membership, and offers a membership to other users. */
export const VipCard = observer(function VipCard() {
  const { isVip, profile, membership } = useServices().currentUser;
  // May still be empty for a member. The strip then shows just its arrow instead of a sentence
  // without a date.
  const { expireTime } = membership;
  // A member of level 3, for example, is greeted with that level, while others are invited to
  // join.
  const title = isVip ? t('vipCardGreeting', { x: profile.vipLevel }) : t('vipCardActivate');
  return (
    <Pressable
      className={styles.card}
      onClick={() => void openNamedRoute(isVip ? '/me_vip_center' : '/me_vip_pop')}
      data-testid="vip_container"
    >
      <span className={styles.offer}>
        <AppImage source="asset" path="assets/images/me_vip_icon.svg" width={43} />
        <span className={styles.texts}>
          <b>{title}</b>
          {t('vipCardPerks')}
        </span>
        <span className={styles.pill}>{t(isVip ? 'vipCenter' : 'getNow')}</span>
      </span>
      <span className={styles.strip}>
        <span>
          {isVip
            ? expireTime && t('vipCardExpires', { x: expireTime })
            : t('vipCardOffer', { x: lowestPricePerDay })}
        </span>
        <Icon name="assets/images/button_right_9.svg" width={9} color="#ffffff" />
      </span>
    </Pressable>
  );
});
