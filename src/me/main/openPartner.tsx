/*
 * Launches a partner's mini program and reports two events, the click before the attempt and the
 * result after it. `launchMiniProgram` turns the answers of WeChat into one of three results, and
 * anything but a success opens the dialog.
 */
import { observer } from 'mobx-react-lite';
import type { CooperationData } from '@/api/schema/gen/system/v1/system_pb';
import { useClose } from '@/app/navigation/useLayer';
import { type Services, useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { openSupport } from '@/im/service/openSupport';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { TextLink } from '@/ui_kit/richtext/TextLink';
import styles from './openPartner.module.css';

/**
 * Opens a partner's mini program in WeChat. If that fails, shows a dialog with a link to customer support.
 */
export async function openPartner(services: Services, partner: CooperationData): Promise<void> {
  const { analytics, currentUser, device } = services;
  const { miniProgramId: userName, jumpUrl: path } = partner;
  const user = { user_id: String(currentUser.userId) };
  analytics.reportAnalyticsEvent('c_health_service_click', { ...user, appid: userName, path });
  const result = await launchMiniProgram(device, { userName, path });
  if (result !== 'success') {
    // Not awaited, so the result is reported while the dialog is still open.
    void showTipDialog(<UnavailableMessage />, { title: t('importantNotes'), buttonText: t('guideGotIt') });
  }
  analytics.reportAnalyticsEvent('s_weapp_launch_result', { ...user, result });
}

async function launchMiniProgram(
  { weChat }: Services['device'],
  program: { userName: string; path: string },
): Promise<'success' | 'fail' | 'no_wechat'> {
  // Asked first, because a failed launch alone wouldn't reveal that WeChat is missing. If either
  // call rejects, the error goes to the caller and no result is reported.
  if (!(await weChat.isWeChatInstalled())) return 'no_wechat';
  return (await weChat.launchMiniProgram(program)) ? 'success' : 'fail';
}

const UnavailableMessage = observer(function UnavailableMessage() {
  const services = useServices();
  const close = useClose();
  const link = t('contactSupport');
  // Splits the translated sentence at the link's own text, so each language can place the link
  // where it fits. "Please contact us now" with the link "contact us" gives "Please " and " now".
  // If the sentence doesn't contain the link, `after` is undefined and the text appears without a
  // link.
  const [before, after] = t('healthServiceUnavailable', { x: link }).split(link);
  const contactSupport = () => {
    close();
    void openSupport(services);
  };
  return (
    <span className={styles.message}>
      {before}
      {after !== undefined && (
        <TextLink className={styles.link} onOpen={contactSupport}>
          {link}
        </TextLink>
      )}
      {after}
    </span>
  );
});
