/*
 * Shows the terms in a bottom sheet and turns the way it was closed into a yes or no for the
 * caller.
 */
import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { AgreementText } from './AgreementText';
import styles from './LoginAgreementSheet.module.css';

/** Resolves to true if the user accepts the terms. */
export async function showLoginAgreementSheet(): Promise<boolean> {
  // The button closes the sheet with true. Closing it in another way, such as by going back, gives
  // no such value and counts as a refusal.
  return (await showRoundedBottomSheet<boolean>(<LoginAgreementSheet />)) === true;
}

const LoginAgreementSheet = observer(function LoginAgreementSheet() {
  const close = useClose<boolean>();
  return (
    <div className={styles.sheet} data-testid="agree_term">
      <AgreementText className={styles.text} />
      <GradientActionButton onClick={() => close(true)}>{t('agreeAndContinue')}</GradientActionButton>
    </div>
  );
});
