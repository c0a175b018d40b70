/*
 * Tells the user to verify their face before chatting, beneath the partner's avatar, and offers a
 * button that opens the verification popup. It reads the partner but changes nothing in it.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { showFaceVerifyPopup } from '@/ui_kit/dialogs/showFaceVerifyPopup';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { AppText } from '@/ui_kit/text/AppText';
import type { ChatPartner } from '../model/ChatPartner';
import styles from './VerificationNotice.module.css';

/**
 * Shown instead of the messages if the partner only accepts messages from users who have verified their face.
 */
export const VerificationNotice = observer(function VerificationNotice({
  partner,
}: {
  partner: ChatPartner;
}) {
  // The popup's result is ignored here. The notice disappears when `partner.wantsVerification`
  // becomes false, because `PersonChatPage` observes that value and then renders the messages
  // instead.
  return (
    <div className={styles.notice} data-testid="verification_notice">
      <AppText size={16} weight="semibold">
        {t('chatVerifyRequested')}
      </AppText>
      <span className={styles.ring}>
        <UserAvatar avatar={partner.person.avatar} size={147} />
      </span>
      <AppText size={14} weight="semibold" align="center" maxLines={2}>
        {t('chatVerifyFirst')}
      </AppText>
      <AppText size={11} lineHeight={1.7} align="center" color="var(--secondary)" maxLines={4}>
        {t('chatVerifyAvatarHint')}
      </AppText>
      <GradientActionButton
        width={159}
        height={42}
        labelSize={11}
        onClick={() => void showFaceVerifyPopup(t('chatVerifyWhy'))}
      >
        {t('chatVerifyGo')}
      </GradientActionButton>
    </div>
  );
});
