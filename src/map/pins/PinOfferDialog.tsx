/*
 * Offers pins in a dialog with two ways out: a button that leads to the page with details, and one
 * that declines. The checkbox is independent of that choice, because both buttons close the dialog
 * through `closeDialog`, which passes the wish to hide the button on to the home map.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { AppCheckbox } from '@/ui_kit/inputs/AppCheckbox';
import type { HomeController } from '../home/HomeController';
import styles from './PinOfferDialog.module.css';

/** Explains pins (extra positions on the map) to users who have none. */
export const PinOfferDialog = observer(function PinOfferDialog({ home }: { home: HomeController }) {
  const close = useClose();
  // Kept in the dialog until it closes, so that the user can still untick the box without anything
  // having been stored.
  const [hidesThisWeek, setHidesThisWeek] = useState(false);
  // An unticked box leaves the stored setting alone instead of clearing it.
  const closeDialog = () => {
    close();
    if (hidesThisWeek) home.pinPlacement.hideButton();
  };
  return (
    <div className={styles.dialog} data-testid="pin_offer">
      <section className={styles.card}>
        <AppImage
          source="asset"
          path="assets/source/shadow_buy_bg_small.webp"
          width={295}
          height={141}
          fit="cover"
        />
        <h2 className={styles.title}>{t('quonPin')}</h2>
        <p className={styles.text}>{t('pinOffer')}</p>
        <AppButton
          width={255}
          height={42}
          radius={21}
          labelSize={14}
          onClick={() => {
            // Goes through `closeDialog` rather than `close`, so that a ticked box also counts
            // when the user looks at the offer.
            closeDialog();
            void openNamedRoute('/map_shadow_info');
          }}
        >
          {t('pinOfferView')}
        </AppButton>
        <Pressable className={styles.later} onClick={closeDialog}>
          {t('pinOfferLater')}
        </Pressable>
      </section>
      <div className={styles.hide}>
        <AppCheckbox checked={hidesThisWeek} onChange={setHidesThisWeek} size={14}>
          {t('hideThisWeek')}
        </AppCheckbox>
      </div>
    </div>
  );
});
