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
  const account = usePageController(() => new AccountSettingsController(services));
  useAutoRetry(account.hasFailed, account.load);
  // Split the number, because the asterisks have a style of their own.
  const [start = '', stars = '', end = ''] = account.maskedPhone.split(/(\*+)/);
  const otherAccounts: [LinkedAccount, title: string, name: string][] = [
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
        <Row title={t('changePhone')} onClick={account.changePhone} />
        <Row title={t('changePassword')} onClick={() => openNamedRoute('/me_setting_password')} />
      </RowCard>
      <RowLabel>{t('otherLogins')}</RowLabel>
      <RowCard>
        {otherAccounts.map(([link, title, name]) => (
          <Row
            key={link}
            title={title}
            value={account.isLinked(link) ? t('accountLinked') : undefined}
            onClick={() => account.toggle(link, name)}
          />
        ))}
      </RowCard>
      <RowCard hasGapAbove>
        <Row title={t('deleteAccount')} onClick={() => offerIncognito(services, close)} />
      </RowCard>
    </Page>
  );
});
