import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import styles from './Dialog.module.css';

export interface TipDialogOptions {
  title?: string;
  buttonText?: string;
  /** In place of closing: the dialog then stays until this closes it. */
  onPressed?: () => void;
  /** By default a tap beside the dialog closes it and the back button does not; `true` lets both. */
  barrierDismissible?: boolean;
}

/** A card in the middle with one button. */
export async function showTipDialog(message?: ReactNode, options: TipDialogOptions = {}): Promise<void> {
  const { barrierDismissible, ...shown } = options;
  await navigator.openLayer({
    kind: 'dialog',
    view: TipDialog,
    props: { message, ...shown },
    barrierDismissible: barrierDismissible ?? true,
    closesOnBack: barrierDismissible ?? false,
  });
}

type TipDialogProps = Omit<TipDialogOptions, 'barrierDismissible'> & { message?: ReactNode };

const TipDialog = observer(function TipDialog(props: TipDialogProps) {
  const close = useClose();
  return (
    <section className={styles.card} data-testid="tip_dialog">
      <div className={styles.tip}>
        <h2 className={styles.title}>{props.title ?? t('tip')}</h2>
        {props.message && (
          <p
            className={styles.message}
            data-long={typeof props.message === 'string' && props.message.includes('\n')}
          >
            {props.message}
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
