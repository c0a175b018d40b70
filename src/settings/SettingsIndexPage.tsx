/*
 * Shows the main settings page as three cards of rows. Most rows just open a named route. The
 * other two act on the services directly: the version row checks for an update through a
 * `BlockingAction`, which gets `reportError` for failures, and the logout row asks for
 * confirmation before it ends the session.
 */
import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { usePageController } from '@/app/navigation/useLayer';
import { type Services, useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { checkAppVersionNow } from '@/appUpdate/appUpdate';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { Page } from '@/ui_kit/layout/Page';
import { Row, RowCard } from '@/ui_kit/rows/Row';

export default observer(function SettingsIndexPage() {
  const services = useServices();
  // Creating the action through the page's controller hook, not in the render body, keeps one
  // action for the page, so a render during a check doesn't replace it.
  const versionCheck = usePageController(({ reportError }) => new BlockingAction(reportError));
  return (
    <Page title={t('settings')} background="gray" testId="setting_index">
      <RowCard>
        <Row title={t('themeSettings')} onClick={() => openNamedRoute('/me_setting_theme')} />
        <Row title={t('languageSettings')} onClick={() => openNamedRoute('/me_setting_language')} />
        <Row title={t('privacySettings')} onClick={() => openNamedRoute('/me_setting_privacy')} />
        <Row title={t('notificationSettings')} onClick={() => openNamedRoute('/me_setting_notify')} />
        <Row title={t('teenMode')} onClick={() => openNamedRoute('/me_setting_young')} />
        <Row title={t('chatFontSize')} onClick={() => openNamedRoute('/me_setting_font')} />
      </RowCard>
      <RowCard>
        <Row title={t('termsAndPolicies')} onClick={() => openNamedRoute('/me_setting_terms')} />
        <Row title={t('aboutQuon')} onClick={() => openNamedRoute('/me_setting_about')} />
        <Row
          title={t('currentVersion')}
          value={`v${services.deviceInfo.appVersion}`}
          onClick={() => versionCheck.run(() => checkAppVersionNow(services))}
        />
      </RowCard>
      <RowCard>
        <Row title={t('logOut')} isDestructive onClick={() => confirmLogout(services)} />
      </RowCard>
    </Page>
  );
});

/**
 * Waits for the dialog's answer before it touches the session. Any falsy answer, such as a
 * cancelled dialog, leaves the user logged in.
 */
async function confirmLogout({ currentUser }: Services): Promise<void> {
  const isSure = await showConfirmDialog({
    title: t('logOut'),
    content: t('logOutWarning'),
    confirmText: t('logOut'),
  });
  if (isSure) await currentUser.logout();
}
