/*
 * Lays out the first login page: the one-tap button, the checkbox for the terms, and a row of
 * other ways to log in. The controller owns the state, and this component renders again when the
 * accepted terms or the installed apps change. WeChat and QQ appear only once their apps have been
 * found on the phone, whereas the password login is always offered.
 */
import { observer } from 'mobx-react-lite';
import type { PageProps } from '@/app/navigation/routeTable';
import { useLeaveHandler, usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { preloadPictures } from '@/ui_kit/images/assets';
import { AppCheckbox } from '@/ui_kit/inputs/AppCheckbox';
import { Page } from '@/ui_kit/layout/Page';
import { AgreementText } from './AgreementText';
import { LoginMainController } from './LoginMainController';
import styles from './LoginMainPage.module.css';

const background = 'assets/source/login_bg.webp';
const logo = 'assets/source/login_logo.svg';
const unchecked = 'assets/images/checkbox_false_white.svg';
/**
 * Kept in one object so that the preloading below also covers an icon that is added here.
 */
const optionIcons = {
  account: 'assets/svgs/login_by_account.svg',
  weChat: 'assets/svgs/login_by_wechat.svg',
  qq: 'assets/svgs/login_by_qq.svg',
};
// Runs once, when this module is first loaded, so the pictures can start to load before the page
// is rendered.
preloadPictures(background, logo, unchecked, ...Object.values(optionIcons));

export default observer(function LoginMainPage({ info }: PageProps<'/login_login_main'>) {
  // The controller binds its methods, so the buttons below can take them directly as click
  // handlers, without a wrapper that keeps `this`.
  const login = usePageController((services) => new LoginMainController(services, info));
  const { weChatInstalled, qqInstalled } = login.vendorAccounts;
  // This is the first page of the login, so leaving it is passed on to `leaveApp`.
  useLeaveHandler(useServices().leaveApp);
  return (
    <Page bar={false} scrolls={false} statusBar="light" testId="login_main">
      <div className={styles.page}>
        <AppImage className={styles.background} source="asset" path={background} />
        <AppImage className={styles.logo} source="asset" path={logo} width={97} height={55} alt="Quon" />
        <div className={styles.loginButton}>
          <GradientActionButton onClick={login.loginWithSimCard}>{t('loginWithPhone')}</GradientActionButton>
        </div>
        <div className={styles.agreement}>
          <AppCheckbox
            checked={login.hasAgreed}
            onChange={(agreed) => login.setAgreed(agreed)}
            label={t('byContinuingYouAgree') + t('userTermsLink')}
            unchecked={unchecked}
            size={12}
            top={1.5}
          />
          <AgreementText />
        </div>
        <div className={styles.options}>
          <LoginOption
            icon={optionIcons.account}
            name={t('password')}
            label={t('loginWithPassword')}
            onClick={login.loginWithPassword}
          />
          {weChatInstalled && (
            <LoginOption icon={optionIcons.weChat} name={t('wechat')} onClick={login.loginWithWechat} />
          )}
          {qqInstalled && <LoginOption icon={optionIcons.qq} name="QQ" onClick={login.loginWithQq} />}
        </div>
      </div>
    </Page>
  );
});

/**
 * One entry in the row of login methods.
 */
interface LoginOptionProps {
  icon: string;
  /**
   * The visible text below the icon.
   */
  name: string;
  /** For screen readers, if the name alone isn't clear enough. */
  label?: string;
  onClick: () => void;
}

/**
 * Icon and text lie in the same pressable area, so a tap on either starts the login. Without a
 * `label`, the visible name has to be clear by itself: the password entry passes a longer one,
 * WeChat and QQ don't.
 */
function LoginOption({ icon, name, label, onClick }: LoginOptionProps) {
  return (
    <Pressable className={styles.option} label={label} onClick={onClick}>
      <AppImage source="asset" path={icon} width={40} height={40} />
      {name}
    </Pressable>
  );
}
