/*
 * Shows the form for changing the password and leads the user through its three fields with the
 * keyboard. The controller holds the inputs and the submission; this component only connects them
 * to the fields and moves the focus. The last field and the button call the same `submit`, so both
 * go through the same checks.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import { AccountForm } from '../AccountForm';
import { passwordField } from '../password/passwordField';
import { ChangePasswordController } from './ChangePasswordController';

export default observer(function ChangePasswordPage() {
  const close = useClose();
  // The controller gets `close` so that it can leave the page itself once the password is changed.
  const change = usePageController((services) => new ChangePasswordController(services, close));
  const { currentPassword, newPassword, repeatedPassword, submit } = change;
  // The refs let one field's submit action focus the following field.
  const newField = useRef<HTMLInputElement>(null);
  const repeatedField = useRef<HTMLInputElement>(null);
  return (
    <AccountForm
      title={t('changePassword')}
      subtitle={t('changePasswordHint')}
      hasBackButton
      testId="setting_password"
    >
      <AppTextField
        {...passwordField(currentPassword, {
          hint: t('currentPassword'),
          action: 'next',
          // The focus moves on only from a password that is long enough; otherwise it stays here
          // for the user to continue typing.
          onSubmit: () => currentPassword.isLongEnough && newField.current?.focus(),
        })}
        autoFocus
      />
      <AppTextField
        {...passwordField(newPassword, {
          hint: t('newPassword'),
          action: 'next',
          // This field also reports `isValid`, unlike the current password, which only the server
          // can confirm.
          onSubmit: () => newPassword.isLongEnough && repeatedField.current?.focus(),
          isValid: newPassword.isLongEnough,
        })}
        ref={newField}
      />
      <AppTextField
        {...passwordField(repeatedPassword, {
          hint: t('repeatNewPassword'),
          action: 'go',
          onSubmit: submit,
          isValid: repeatedPassword.isRepeated,
        })}
        ref={repeatedField}
      />
      <GradientActionButton enabled={change.isComplete} onClick={submit}>
        {t('submit')}
      </GradientActionButton>
    </AccountForm>
  );
});
