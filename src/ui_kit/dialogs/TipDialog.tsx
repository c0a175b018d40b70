/*
 * Renders a message with a single button and closes without a result. An absent or empty `message`
 * leaves just the title, which falls back to a general one.
 */
import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import styles from './Dialog.module.css';
import type { TipDialogOptions } from './showTipDialog';

type TipDialogProps = Omit<TipDialogOptions, 'barrierDismissible'> & { message?: string };

export const TipDialog = observer(function TipDialog(props: TipDialogProps) {
  // Used only as the fallback for `onPressed`; a given handler replaces it and has to close the
  // dialog itself.
  const close = useClose();
  return (
    <section className={styles.card} data-testid="tip_dialog">
      <div className={styles.tip}>
        <h2 className={styles.title}>{props.title ?? t('tip')}</h2>
        {props.message && <p className={styles.message}>{props.message}</p>}
      </div>
      <footer className={styles.buttons}>
        <Pressable press="row" className={styles.confirm} onClick={props.onPressed ?? (() => close())}>
          {props.buttonText ?? t('gotIt')}
        </Pressable>
      </footer>
    </section>
  );
});
