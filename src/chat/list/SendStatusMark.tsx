import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { MessageStatus } from '@/im/client/store/records';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './SendStatusMark.module.css';

interface SendStatusMarkProps {
  status: number;
  onResend: () => void;
}

/** Shows that one of the user's messages is being sent, was refused or couldn't be sent. */
export const SendStatusMark = observer(function SendStatusMark({ status, onResend }: SendStatusMarkProps) {
  if (status === MessageStatus.sending) return <span className={styles.sending} role="status" />;
  if (hasExclamationPoint(status)) return <span className={styles.refused} />;
  const picture = <AppImage source="asset" path="assets/images/convo_bubble_resend_16.svg" width={16} />;
  if (status !== MessageStatus.failed) return picture;
  return (
    <Pressable label={t('resendMessage')} onClick={onResend}>
      {picture}
    </Pressable>
  );
});

/**
 * Whether the user sees an exclamation point next to a message with this status. Some refused messages have
 * the resend icon instead, such as those with the status `strangerLimitReached`.
 */
const hasExclamationPoint = (status: number) =>
  (status >= 3 && status <= 9) || status === 26 || status === 27;
