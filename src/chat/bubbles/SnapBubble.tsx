import { observer } from 'mobx-react-lite';
import { openScreen } from '@/app/navigation/openScreen';
import { type TextKey, t } from '@/app/texts/texts';
import { serverNow } from '@/device/serverClock';
import { isSpent, type MessageRecord } from '@/im/client/store/records';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { openUntilRecalled } from '../model/openUntilRecalled';
import { chatScreens } from '../page/chatScreens';
import type { SnapViewerOptions } from '../snap/SnapViewer';
import type { BubbleProps } from './BubbleProps';
import styles from './SnapBubble.module.css';

const DAY = 24 * 60 * 60 * 1000;

/** A picture that is seen once, within a day. */
export const SnapBubble = observer(function SnapBubble({ chat, message, content, isMine }: BubbleProps<17>) {
  const open = () =>
    openUntilRecalled(chat.messages, message.clientMsgNo, () =>
      openScreen<SnapViewerOptions, void>(chatScreens.snap, {
        local: content.localPath,
        url: content.url,
        spend: async () => isMine || chat.actions.burn(message),
      }),
    );
  return (
    <Pressable className={styles.snap} disabled={!canOpen(message)} onClick={() => void open()}>
      <SnapState message={message} isMine={isMine} size={34} />
    </Pressable>
  );
});

const isFresh = ({ timestamp }: MessageRecord) => serverNow() - timestamp * 1000 < DAY;
const canOpen = (message: MessageRecord) => !isSpent(message) && isFresh(message);

interface SnapStateProps {
  message: MessageRecord;
  isMine: boolean;
  /** Of the sign. */
  size: number;
}

/** Whether it can still be seen: a sign, and a word below it. */
export function SnapState({ message, isMine, size }: SnapStateProps) {
  const label: TextKey = isSpent(message)
    ? 'snapSeen'
    : !isFresh(message)
      ? 'snapExpired'
      : isMine
        ? 'snap'
        : 'snapTapToView';
  const picture = `assets/images/chat_${canOpen(message) ? 'image' : 'fire'}_34.svg`;
  return (
    <>
      <AppImage source="asset" path={picture} width={size} />
      {t(label)}
    </>
  );
}
