import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { type ConversationItem, type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { isFromBlocked } from '@/im/service/isFromBlocked';
import { listPreview, type Preview } from '@/im/service/previews';
import type { Person } from '@/people/Person';
import { AppImage } from '@/ui_kit/images/AppImage';
import { preloadIcons } from '@/ui_kit/images/assets';
import { Icon } from '@/ui_kit/images/Icon';
import { PreviewText } from '@/ui_kit/richtext/PreviewText';
import styles from './PreviewLine.module.css';

// The icon is shown when the phone is offline, so it must be loaded before that.
preloadIcons('assets/images/convo_waiting_12.svg');

interface PreviewLineProps {
  conversation: ConversationItem;
  user?: Person;
}

/**
 * The second line of a conversation: the distance, and the draft or the newest message with its send status.
 */
export const PreviewLine = observer(function PreviewLine({ conversation, user }: PreviewLineProps) {
  const services = useServices();
  const { imUid } = services.currentUser.profile;
  const { channel, lastMessage } = conversation;
  const draft = channel.extra?.draftText;
  const isOwn = lastMessage?.fromUid === imUid;
  const isSeen = !draft && isOwn && lastMessage.extra.readed && user?.isMember === false;
  const distance = user?.hiddenLocation ? '' : user?.distance;
  const messagePreview = (message: MessageRecord): Preview =>
    isFromBlocked(services, message)
      ? { label: '', text: t('messageYouBlockedHim') }
      : listPreview(message, message.fromUid === imUid);
  const preview: Preview | undefined =
    typeof draft === 'string' && draft !== ''
      ? { label: `[${t('draft')}]`, text: draft }
      : lastMessage && messagePreview(lastMessage);
  return (
    <span className={styles.line}>
      {isOwn && !draft && <UnsentMark status={lastMessage.status} />}
      {preview && (
        <>
          {distance && `${distance} · `}
          {isSeen && `${t('seen')} · `}
          {preview.label && <i className={styles.label}>{preview.label}</i>}
          <PreviewText text={preview.text} stickerSize={14} />
        </>
      )}
    </span>
  );
});

function UnsentMark({ status }: Pick<MessageRecord, 'status'>) {
  if (status === MessageStatus.sent) return null;
  const isWaiting = status === MessageStatus.sending;
  return (
    <span className={styles.unsent} data-testid={isWaiting ? 'waiting' : 'failed'}>
      {isWaiting ? (
        <Icon name="assets/images/convo_waiting_12.svg" width={12} />
      ) : (
        <AppImage source="asset" path="assets/images/convo_bubble_resend_16.svg" width={12} />
      )}
    </span>
  );
}
