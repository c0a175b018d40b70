import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { showToast } from '../feedback/overlay';
import styles from './SheetRows.module.css';

/** Offers to dial a place's number; where nothing can dial, the number is copied. */
export const CallConfirmDialog = observer(function CallConfirmDialog({ phone }: { phone: string }) {
  const close = useClose();
  const call = async () => {
    await navigator.clipboard.writeText(phone);
    showToast(t('text00829'));
  };
  return (
    <div className={styles.rows}>
      <Pressable press="row" className={styles.row} onClick={call}>
        {t('text00828', { x: phone })}
      </Pressable>
      <div className={styles.band} />
      <Pressable press="row" className={styles.row} onClick={() => close()}>
        {t('text00037')}
      </Pressable>
    </div>
  );
});
