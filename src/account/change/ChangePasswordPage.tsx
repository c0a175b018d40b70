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
  const change = usePageController((services) => new ChangePasswordController(services, close));
  const { current, fresh, repeated, submit } = change;
  const freshField = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  const repeatedField = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  return (
    <AccountForm
      title={t('changePassword')}
      subtitle={t('changePasswordHint')}
      isInside
      testId="setting_password"
    >
      <AppTextField
        {...passwordField(current, {
          hint: t('currentPassword'),
          action: 'next',
          onSubmit: () => current.isLongEnough && freshField.current?.focus(),
        })}
        autoFocus
      />
      <AppTextField
        {...passwordField(fresh, {
          hint: t('newPassword'),
          action: 'next',
          onSubmit: () => fresh.isLongEnough && repeatedField.current?.focus(),
          good: fresh.isLongEnough,
        })}
        ref={freshField}
      />
      <AppTextField
        {...passwordField(repeated, {
          hint: t('repeatNewPassword'),
          action: 'go',
          onSubmit: submit,
          good: repeated.isRepeated,
        })}
        ref={repeatedField}
      />
      <GradientActionButton enabled={change.isComplete} onClick={submit}>
        {t('submit')}
      </GradientActionButton>
    </AccountForm>
  );
});
