/*
 * Shows two cards side by side, each of which opens the route of one way to unlock the list. The
 * cards differ only in the data in `cards`.
 */
import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './AccessCards.module.css';

/**
 * `side` is also part of the icon's file name, so `left` loads `near_vip_left_icon.svg`. `as
 * const` keeps the routes and text keys as literal types instead of plain strings.
 */
const cards = [
  { side: 'left', route: '/me_vip_pop', title: 'nearbySubscribeVip', hint: 'nearbySubscribeVipHint' },
  { side: 'right', route: '/me_verify_face', title: 'nearbyVerifyNow', hint: 'nearbyVerifyNowHint' },
] as const;

/** The two ways to see everybody nearby: buying a membership, or verifying one's face. */
export const AccessCards = observer(function AccessCards({ onLeave }: { onLeave?: () => void }) {
  return (
    <div className={styles.cards}>
      {cards.map(({ side, route, title, hint }) => (
        <Pressable
          key={side}
          className={styles.card}
          data-side={side}
          onClick={() => {
            // This runs before the route opens, so a caller can first close whatever contains the
            // cards.
            onLeave?.();
            void openNamedRoute(route);
          }}
        >
          <span className={styles.texts}>
            <b className={styles.title}>{t(title)}</b>
            <small className={styles.hint}>{t(hint)}</small>
          </span>
          <AppImage source="asset" path={`assets/images/near_vip_${side}_icon.svg`} width={41} />
        </Pressable>
      ))}
    </div>
  );
});
