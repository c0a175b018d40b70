/*
 * Shows the two steps of changing the phone number within one page. Both steps share one
 * controller, and its observable `isVerified` decides which is rendered: once `verify` succeeds,
 * the observer renders again with the second form. No navigation takes place between the steps, so
 * closing the page leaves both at once.
 */
import { observer } from 'mobx-react-lite';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import { AccountForm } from '../AccountForm';
import { isMainlandMobile } from '../phoneNumber';
import { codeField, PhoneField } from '../smsCode/fields';
import { ChangePhoneController } from './ChangePhoneController';

export default observer(function ChangePhonePage() {
  const close = useClose<boolean>();
  // The page closes with a boolean result: the controller passes true after a change.
  const change = usePageController((services) => new ChangePhoneController(services, close));
  return change.isVerified ? <NewPhone change={change} /> : <CurrentPhone change={change} />;
});

interface StepProps {
  change: ChangePhoneController;
}

/**
 * The controller serves as the form here, because this step needs only a number and no code. The
 * button requires a mainland mobile number, while `verify` compares the input with the profile.
 */
const CurrentPhone = observer(function CurrentPhone({ change }: StepProps) {
  const { phone, verify } = change;
  return (
    <AccountForm
      title={t('changePhone')}
      subtitle={t('verifyCurrentPhone')}
      hasBackButton
      testId="setting_phone"
    >
      <PhoneField form={change} onSubmit={verify} />
      <GradientActionButton enabled={isMainlandMobile(phone)} onClick={verify}>
        {t('next')}
      </GradientActionButton>
    </AccountForm>
  );
});

/**
 * This step uses the nested `form`, so the current number typed before doesn't appear in the new
 * field.
 */
const NewPhone = observer(function NewPhone({ change }: StepProps) {
  const { form, submit } = change;
  return (
    <AccountForm
      title={t('changePhone')}
      subtitle={t('verifyNewPhone')}
      hasBackButton
      testId="setting_new_phone"
    >
      <PhoneField form={form} />
      <AppTextField {...codeField(form, submit)} />
      <GradientActionButton enabled={form.isComplete} onClick={submit}>
        {t('submit')}
      </GradientActionButton>
    </AccountForm>
  );
});
