/*
 * Shows the form for a new password, with two fields that write to an `InitPasswordController` and
 * a button that submits it. As an observer, the page updates the validity marks and the button
 * while the user types.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import { AccountForm } from '../AccountForm';
import { useLogoutOnBack } from '../useLogoutOnBack';
import { InitPasswordController } from './InitPasswordController';
import { passwordField } from './passwordField';

export default observer(function InitPasswordPage() {
  useLogoutOnBack();
  const account = usePageController((services) => new InitPasswordController(services));
  const { password, confirmation } = account;
  const confirmationField = useRef<HTMLInputElement>(null);
  // The keyboard action of the second field runs this even while the button is disabled, so the
  // controller has to check both fields itself.
  const submit = () => account.submit();
  // Moves on only when the first password has at least 6 characters. Otherwise the focus stays
  // where it is.
  const focusConfirmation = () => password.isLongEnough && confirmationField.current?.focus();
  return (
    <AccountForm title={t('setPassword')} subtitle={t('setPasswordHint')} testId="init_password">
      <AppTextField
        {...passwordField(password, {
          action: 'next',
          onSubmit: focusConfirmation,
          isValid: password.isLongEnough,
        })}
        autoFocus
      />
      <AppTextField
        {...passwordField(confirmation, {
          hint: t('repeatPassword'),
          action: 'go',
          onSubmit: submit,
          isValid: confirmation.isRepeated,
        })}
        ref={confirmationField}
      />
      <GradientActionButton enabled={confirmation.isRepeated} onClick={submit}>
        {t('next')}
      </GradientActionButton>
    </AccountForm>
  );
});
