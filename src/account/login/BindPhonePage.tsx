/*
 * Connects the form for a phone number and SMS code to a controller that is created with the
 * channel and identity from the route. The button and the code field share one submit function.
 */
import { observer } from 'mobx-react-lite';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import { AccountForm } from '../AccountForm';
import { codeField, PhoneField } from '../smsCode/fields';
import { BindPhoneController } from './BindPhoneController';

export default observer(function BindPhonePage({ channel, identity }: PageProps<'/login_login_bind'>) {
  const binding = usePageController((services) => new BindPhoneController(services, channel, identity));
  const { form } = binding;
  // The controller doesn't bind its methods, so passing `binding.submit` itself would lose `this`.
  const submit = () => binding.submit();
  return (
    <AccountForm title={t('linkPhone')} subtitle={t('linkPhoneHint')} testId="login_bind">
      <PhoneField form={form} />
      <AppTextField {...codeField(form, submit)} />
      <GradientActionButton enabled={form.isComplete} onClick={submit}>
        {t('next')}
      </GradientActionButton>
    </AccountForm>
  );
});
