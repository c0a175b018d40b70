import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { ConversationItem } from '@/im/client/store/records';
import { listPreview, type Preview } from '@/im/service/previews';
import type { Person } from '@/people/Person';
import { PreviewText } from '@/ui_kit/richtext/PreviewText';
import styles from './PreviewLine.module.css';

interface PreviewLineProps {
  conversation: ConversationItem;
  user?: Person;
}

/** How far away somebody is, and what was said last or is still to be sent. */
export const PreviewLine = observer(function PreviewLine({ conversation, user }: PreviewLineProps) {
  const { imUid } = useServices().currentUser.profile;
  const { channel, lastMessage } = conversation;
  const draft = channel.extra?.draftText;
  const isOwn = lastMessage?.fromUid === imUid;
  const isSeen = !draft && isOwn && lastMessage.extra.readed && user?.isMember === false;
  const distance = user?.hiddenLocation ? '' : user?.distance;
  const preview: Preview | undefined =
    typeof draft === 'string' && draft !== ''
      ? { label: `[${t('draft')}]`, text: draft }
      : lastMessage && listPreview(lastMessage, isOwn);
  return (
    <span className={styles.line}>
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
