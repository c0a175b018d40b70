/*
 * Asks the user to confirm a block in a bottom sheet. The sheet closes its own layer, and the
 * value passed to `close` becomes the result that `confirmBlock` resolves to.
 */
import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import styles from './confirmBlock.module.css';

/** Explains what blocking means. Resolves to true if the user confirms. */
export const confirmBlock = () => showRoundedBottomSheet<true>(<BlockSheet />);

const BlockSheet = observer(function BlockSheet() {
  // `true` is the only result. Cancel calls `close` without a value, so callers should test the
  // result for truth and not compare it with false.
  const close = useClose<true>();
  return (
    <div className={styles.sheet}>
      <p>{t('blockHimWarning')}</p>
      <AppButton height={42} radius={21} onClick={() => close(true)}>
        {t('ok')}
      </AppButton>
      <AppButton
        kind="secondary"
        height={42}
        radius={21}
        borderColor="var(--outline)"
        onClick={() => close()}
      >
        {t('cancel')}
      </AppButton>
    </div>
  );
});
