import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import styles from './Dialog.module.css';

interface TipDialogOptions {
  title?: string;
  buttonText?: string;
  /** If set, the button calls this instead of closing the dialog. */
  onPressed?: () => void;
  /**
   * If true, the back button and a tap outside close the dialog. If false, neither does. By default, only a
   * tap outside does.
   */
  barrierDismissible?: boolean;
}

/** Opens a dialog with a message and one button. */
export async function showTipDialog(message?: ReactNode, options: TipDialogOptions = {}): Promise<void> {
  const { barrierDismissible, ...props } = options;
  await navigator.openLayer({
    kind: 'dialog',
    view: TipDialog,
    props: { message, ...props },
    barrierDismissible: barrierDismissible ?? true,
    closesOnBack: barrierDismissible ?? false,
  });
}

type TipDialogProps = Omit<TipDialogOptions, 'barrierDismissible'> & { message?: ReactNode };

const TipDialog = observer(function TipDialog(props: TipDialogProps) {
  const { message } = props;
  const hasSeveralLines = typeof message === 'string' && message.includes('\n');
  const close = useClose();
  return (
    <section className={styles.card} data-testid="tip_dialog">
      <div className={styles.tip}>
        <h2 className={styles.title}>{props.title ?? t('tip')}</h2>
        {message && (
          <p className={styles.message} data-long={hasSeveralLines}>
            {message}
          </p>
        )}
      </div>
      <footer className={styles.buttons}>
        <Pressable press="row" className={styles.confirm} onClick={props.onPressed ?? (() => close())}>
          {props.buttonText ?? t('gotIt')}
        </Pressable>
      </footer>
    </section>
  );
});
