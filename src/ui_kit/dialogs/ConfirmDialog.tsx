/*
 * Renders a question with two buttons and reports the answer as the close result of its layer. The
 * texts fall back to general ones, and an empty `content` leaves out its paragraph.
 */
import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { r } from '../layout/units';
import styles from './Dialog.module.css';
import type { ConfirmDialogOptions } from './showConfirmDialog';

type ConfirmDialogProps = Omit<ConfirmDialogOptions, 'barrierDismissible'>;

export const ConfirmDialog = observer(function ConfirmDialog(props: ConfirmDialogProps) {
  const close = useClose<boolean>();
  // Cancel closes without a result, which `showConfirmDialog` turns into false, and confirm closes
  // with true. A given handler replaces this default, so it must close the dialog itself.
  const { radius = 10, onCancel = () => close(), onConfirm = () => close(true) } = props;
  return (
    <section className={styles.card} style={{ borderRadius: r(radius) }} data-testid="confirm_dialog">
      <div className={styles.question}>
        <h2 className={styles.title}>{props.title ?? t('tip')}</h2>
        {props.content && <p className={styles.content}>{props.content}</p>}
      </div>
      <footer className={styles.buttons}>
        <Pressable press="row" className={styles.cancel} onClick={onCancel}>
          {props.cancelText ?? t('cancel')}
        </Pressable>
        <Pressable press="row" className={styles.confirm} onClick={onConfirm}>
          {props.confirmText ?? t('confirm')}
        </Pressable>
      </footer>
    </section>
  );
});
