import { observer } from 'mobx-react-lite';
import type { CooperationData } from '@/api/schema/gen/system/v1/system_pb';
import { useClose } from '@/app/navigation/useLayer';
import { type Services, useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { openSupport } from '@/im/service/openSupport';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { TextLink } from '@/ui_kit/richtext/TextLink';
import styles from './openPartner.module.css';

/** Opens a partner's mini program in WeChat. If that fails, a dialog refers the user to the support. */
export async function openPartner(services: Services, partner: CooperationData): Promise<void> {
  const { analytics, currentUser, device } = services;
  const { miniProgramId: userName, jumpUrl: path } = partner;
  const user = { user_id: String(currentUser.userId) };
  analytics.reportAnalyticsEvent('c_health_service_click', { ...user, appid: userName, path });
  const hasWeChat = await device.weChat.isWeChatInstalled();
  const isOpen = hasWeChat && (await device.weChat.launchMiniProgram({ userName, path }));
  if (!isOpen) {
    void showTipDialog(<UnavailableMessage />, { title: t('importantNotes'), buttonText: t('guideGotIt') });
  }
  const result = isOpen ? 'success' : hasWeChat ? 'fail' : 'no_wechat';
  analytics.reportAnalyticsEvent('s_weapp_launch_result', { ...user, result });
}

const UnavailableMessage = observer(function UnavailableMessage() {
  const services = useServices();
  const close = useClose();
  const link = t('contactSupport');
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
