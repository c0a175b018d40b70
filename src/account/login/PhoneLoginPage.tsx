/*
 * Shows one page for two logins: the title, subtitle, switch and second text field follow the
 * controller's mode, while the phone field stays the same. The switch is labelled with the mode it
 * leads to, not the current one. The button and both variants of the second field share one submit
 * function.
 */
import { observer } from 'mobx-react-lite';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { preloadIcons } from '@/ui_kit/images/assets';
import { Icon } from '@/ui_kit/images/Icon';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import { AccountForm } from '../AccountForm';
import { passwordField } from '../password/passwordField';
import { codeField, PhoneField } from '../smsCode/fields';
import { PhoneLoginController } from './PhoneLoginController';
import styles from './PhoneLoginPage.module.css';

/**
 * Loaded together with this module, before the switch is first rendered.
 */
const switchIcon = 'assets/images/icon_switch_12.svg';
preloadIcons(switchIcon);

export default observer(function PhoneLoginPage({ loginByPassword }: PageProps<'/login_login_mobile'>) {
  // The route sets only the mode at the start. After that, the switch changes it in the
  // controller, and the route parameter stays as it was.
  const login = usePageController((services) => new PhoneLoginController(services, loginByPassword));
  const { usesPassword, form } = login;
  // Calls `submit` without arguments, so that nothing from a click or key event is passed on.
  const submit = () => login.submit();
  return (
    <AccountForm
      title={t(usesPassword ? 'loginWithPassword' : 'loginWithCode')}
      subtitle={t(usesPassword ? 'loginInvitation' : 'autoSignUpHint')}
      end={
        <Pressable
          className={styles.switch}
          // Keeps the keyboard open while the password field changes to the code field, or back.
          keepsFocus
          onClick={() => login.switchMode()}
        >
          <Icon name={switchIcon} width={12} />
          {t(usesPassword ? 'loginWithCode' : 'loginWithPassword')}
        </Pressable>
      }
      testId="login_mobile"
    >
      <PhoneField form={form} />
      <AppTextField
        {...(usesPassword
          ? passwordField(login.password, { action: 'go', onSubmit: submit })
          : codeField(form, submit))}
      />
      <GradientActionButton enabled={login.submitEnabled} onClick={submit}>
        {t('logIn')}
      </GradientActionButton>
    </AccountForm>
  );
});
