/*
 * Shows a sheet with a call row and a cancel row. The row displays `phone` as given, but dialing
 * uses only the first number found in it.
 */
import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { outsideApps } from '@/device/outsideApps';
import { Pressable } from '../buttons/Pressable';
import { copyWithToast } from '../text/copyWithToast';
import styles from './CallConfirmDialog.module.css';
import { firstPhoneNumberIn } from './firstPhoneNumberIn';

/** Offers to call a place. If the device can't make calls, the phone number is copied instead. */
export const CallConfirmDialog = observer(function CallConfirmDialog({ phone }: { phone: string }) {
  const close = useClose();
  const call = () => {
    const number = firstPhoneNumberIn(phone);
    const url = `tel:${number}`;
    // Without a number the URL would still be a non-empty string, so `number` is checked as well.
    if (number && outsideApps.canOpen(url)) {
      close();
      outsideApps.open(url);
    } else {
      // Copies the whole text rather than the extracted number, and leaves the sheet open.
      void copyWithToast(phone, t('callFailed'));
    }
  };
  return (
    <div className={styles.sheet} data-testid="call_confirm">
      <Pressable press="row" className={styles.call} onClick={call}>
        {t('callNumber', { x: phone })}
      </Pressable>
      <div className={styles.separator} />
      <Pressable press="row" className={styles.cancel} onClick={() => close()}>
        {t('cancel')}
      </Pressable>
    </div>
  );
});
