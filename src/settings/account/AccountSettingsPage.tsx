/*
 * Shows the phone number, the ways to change the login, the linked accounts and the row for
 * deleting the account. The controller holds the state, and this observer renders it and passes
 * taps back. The masked number is split with a capturing pattern, which keeps the asterisks as a
 * part of their own: 138****8000 gives "138", "****" and "8000", while a fully hidden number gives
 * just the asterisks between two empty parts.
 */
import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { Page } from '@/ui_kit/layout/Page';
import { Row, RowCard, RowLabel } from '@/ui_kit/rows/Row';
import { AccountSettingsController, type LinkedAccount } from './AccountSettingsController';
import styles from './AccountSettingsPage.module.css';
import { offerIncognito } from './offerIncognito';

export default observer(function AccountSettingsPage() {
  const services = useServices();
  const close = useClose();
  const settings = usePageController(() => new AccountSettingsController(services));
  // While the last load counts as failed, this hook gets `load` to try again. The method can be
  // passed on its own because the controller binds it.
  useAutoRetry(settings.hasFailed, settings.load);
  // Split the number, because the asterisks have a style of their own.
  const [start = '', stars = '', end = ''] = settings.maskedPhone.split(/(\*+)/);
  // The title labels the row, while the name goes into the question before unlinking. They differ
  // only for WeChat. The list is built during rendering, so its texts are looked up anew each
  // time.
  const otherAccounts: [account: LinkedAccount, title: string, name: string][] = [
    ['bindWechat', t('wechatAccount'), t('wechat')],
    ['bindQq', 'QQ', 'QQ'],
    ['bindApple', 'Apple', 'Apple'],
  ];
  return (
    <Page title={t('accountAndSecurity')} background="gray" testId="setting_account">
      <RowCard>
        <Row
          title={t('phoneNumber')}
          value={
            <>
              {start}
              <span className={styles.stars}>{stars}</span>
              {end}
            </>
          }
        />
        <Row title={t('changePhone')} onClick={settings.changePhone} />
        <Row title={t('changePassword')} onClick={() => openNamedRoute('/me_setting_password')} />
      </RowCard>
      <RowLabel>{t('otherLogins')}</RowLabel>
      <RowCard>
        {otherAccounts.map(([account, title, name]) => (
          <Row
            key={account}
            title={title}
            value={settings.isLinked(account) ? t('accountLinked') : undefined}
            onClick={() => settings.toggle(account, name)}
          />
        ))}
      </RowCard>
      <RowCard hasGapAbove>
        <Row title={t('deleteAccount')} onClick={() => offerIncognito(services, close)} />
      </RowCard>
    </Page>
  );
});
