import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { copyText } from '@/device/clipboard';
import { outsideApps } from '@/device/outsideApps';
import { Pressable } from '../buttons/Pressable';
import { showToast } from '../feedback/overlay';
import styles from './CallConfirmDialog.module.css';
import { firstPhoneNumberIn } from './firstPhoneNumberIn';

/** Offers to call a place. If the device can't make calls, the phone number is copied instead. */
export const CallConfirmDialog = observer(function CallConfirmDialog({ phone }: { phone: string }) {
  const close = useClose();
  const call = async () => {
    const number = firstPhoneNumberIn(phone);
    const url = `tel:${number}`;
    if (number && outsideApps.canOpen(url)) {
      close();
      outsideApps.open(url);
    } else {
      await copyText(phone);
      showToast(t('callFailed'));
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
