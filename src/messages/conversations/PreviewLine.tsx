/*
 * Builds the second line of a conversation row from one source, either the draft or the newest
 * message. The message also decides whether a send mark and the seen label appear, and the user
 * adds the distance.
 */
import { observer } from 'mobx-react-lite';
import { type Services, useServices } from '@/app/services';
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

// Load the icon in advance, because it is shown when the phone is offline.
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
  const draft = draftOf(conversation);
  // A draft displaces the newest message entirely, so neither its send mark nor the seen label
  // shows beside the draft.
  const message = draft ? undefined : conversation.lastMessage;
  const isOwn = message?.fromUid === services.currentUser.profile.imUid;
  // Members can hide read receipts, and the list doesn't know who does. So show receipts only of non-members.
  const isSeen = isOwn && message.extra.readed && user?.isMember === false;
  const distance = user?.hiddenLocation ? '' : user?.distance;
  // Without a draft or a message there is no preview, and then the distance is left out too.
  const preview = message ? previewOf(services, message, isOwn) : draft;
  return (
    <span className={styles.line}>
      {isOwn && <UnsentMark status={message.status} />}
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

function draftOf({ channel }: ConversationItem): Preview | undefined {
  // An empty draft counts as none, so the line falls back to the newest message.
  const text = channel.extra?.draftText;
  return typeof text === 'string' && text !== '' ? { label: `[${t('draft')}]`, text } : undefined;
}

/**
 * The check for blocked senders comes first, so their message is replaced by a fixed text and
 * never reaches `listPreview`.
 */
function previewOf(services: Services, message: MessageRecord, isOwn: boolean): Preview {
  if (isFromBlocked(services, message)) return { label: '', text: t('messageYouBlockedHim') };
  return listPreview(message, isOwn);
}

/**
 * A sent message has no mark and one being sent has the waiting icon. Any other status counts as
 * failed and gets the resend icon.
 */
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
