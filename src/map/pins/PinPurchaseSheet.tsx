/*
 * Shows the price of a pin with the buttons for paying, in a sheet that closes when the user
 * cancels or a payment starts.
 */
import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { PayButtons } from '@/paid/PayButtons';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { PinIllustration } from './PinIllustration';
import styles from './PinPurchaseSheet.module.css';

/** Must match the price that the server charges. */
const PRICE_YUAN = 15;

export const PinPurchaseSheet = observer(function PinPurchaseSheet() {
  // Also passed on as `onPaymentStart`, so the sheet is out of the way before the payment is
  // finished. Its closing therefore doesn't mean that the user has bought a pin.
  const close = useClose();
  return (
    <div className={styles.sheet} data-testid="pin_purchase">
      <Pressable className={styles.close} label={t('cancel')} onClick={() => close()}>
        <Icon name="assets/images/button_clear_44.svg" width={44} />
      </Pressable>
      <PinIllustration />
      <h2 className={styles.price}>{t('pinPrice', { x: PRICE_YUAN })}</h2>
      <p className={styles.hint}>{t('pinGetsYouSeen')}</p>
      <div className={styles.pay}>
        <PayButtons product="quon_shadow" consent={t('pinPurchaseConsent')} onPaymentStart={close} />
      </div>
    </div>
  );
});
