import { observer } from 'mobx-react-lite';
import { navigator } from '@/app/navigation/Navigator';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { r } from '../layout/units';
import styles from './Dialog.module.css';

interface ConfirmDialogOptions {
  title?: string;
  content?: string;
  confirmText?: string;
  cancelText?: string;
  /** If set, the Confirm button calls this instead of closing the dialog. */
  onConfirm?: () => void;
  /** If set, the Cancel button calls this instead of closing the dialog. */
  onCancel?: () => void;
  radius?: number;
  /**
   * If true, the back button and a tap outside close the dialog. If false, neither does. By default, only a
   * tap outside does.
   */
  barrierDismissible?: boolean;
}

/** Opens a dialog with Cancel and Confirm. Resolves to whether the user confirmed. */
export async function showConfirmDialog(options: ConfirmDialogOptions = {}): Promise<boolean> {
  const { barrierDismissible, ...props } = options;
  const result = await navigator.openLayer({
    kind: 'dialog',
    view: ConfirmDialog,
    props,
    barrierDismissible: barrierDismissible ?? true,
    closesOnBack: barrierDismissible ?? false,
  });
  return result === true;
}

type ConfirmDialogProps = Omit<ConfirmDialogOptions, 'barrierDismissible'>;

const ConfirmDialog = observer(function ConfirmDialog(props: ConfirmDialogProps) {
  const close = useClose<boolean>();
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
