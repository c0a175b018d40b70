import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { copyText } from '@/device/clipboard';
import { outsideApps } from '@/device/outsideApps';
import { Pressable } from '../buttons/Pressable';
import { showToast } from '../feedback/overlay';
import styles from './CallConfirmDialog.module.css';
import { firstNumberIn } from './firstNumberIn';

/** Offers to dial a place's number; where nothing can dial, the number is copied. */
export const CallConfirmDialog = observer(function CallConfirmDialog({ phone }: { phone: string }) {
  const close = useClose();
  const call = async () => {
    const number = firstNumberIn(phone);
    const address = `tel:${number}`;
    if (number && outsideApps.canOpen(address)) {
      close();
      outsideApps.open(address);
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
      <div className={styles.band} />
      <Pressable press="row" className={styles.cancel} onClick={() => close()}>
        {t('cancel')}
      </Pressable>
    </div>
  );
});
