/*
 * Draws the bubble of a snap and the label that tells its state. Whether a snap can be opened
 * depends on two facts about the message, whether it was opened and whether it has expired, and
 * the same check drives the button and the icon. Opening it hands the viewer the photo's locations
 * and a function with which to ask for permission to show it.
 */
import { observer } from 'mobx-react-lite';
import { openScreen } from '@/app/navigation/openScreen';
import { type TextKey, t } from '@/app/texts/texts';
import { isOpened, type MessageRecord } from '@/im/client/store/records';
import type { FlameContent } from '@/im/contents';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { isSnapExpired } from '../model/mediaExpiry';
import { openUntilRecalled } from '../model/openUntilRecalled';
import { chatScreens } from '../page/chatScreens';
import type { SnapViewerOptions } from '../snap/SnapViewer';
import type { BubbleProps } from './BubbleProps';
import styles from './SnapBubble.module.css';

/** A snap: a photo that the receiver can view once, within a day. */
export const SnapBubble = observer(function SnapBubble({
  chat,
  message,
  content,
  isMine,
}: BubbleProps<FlameContent>) {
  const open = () =>
    openUntilRecalled(chat.messages, message.clientMsgNo, () =>
      openScreen<SnapViewerOptions, void>(chatScreens.snap, {
        local: content.localPath,
        url: content.url,
        // Senders get `true` at once, without a call to `openSnap`, so looking at their own snap
        // doesn't use it up. For the receiver, `openSnap` runs when the viewer asks, not when the
        // bubble is tapped.
        requestView: async () => isMine || chat.actions.openSnap(message),
      }),
    );
  return (
    <Pressable className={styles.snap} disabled={!canOpen(message)} onClick={() => void open()}>
      <SnapState message={message} isMine={isMine} iconSize={34} />
    </Pressable>
  );
});

/**
 * Applies to both sides: the sender can't open the snap either once it was seen or has expired.
 */
const canOpen = (message: MessageRecord) => !isOpened(message) && !isSnapExpired(message);

interface SnapStateProps {
  message: MessageRecord;
  isMine: boolean;
  iconSize: number;
}

/** Shows whether a snap, a photo that can be viewed only once, is still available. */
export const SnapState = observer(function SnapState({ message, isMine, iconSize }: SnapStateProps) {
  const icon = `assets/images/chat_${canOpen(message) ? 'image' : 'fire'}_34.svg`;
  return (
    <>
      <AppImage source="asset" path={icon} width={iconSize} />
      {t(labelOf(message, isMine))}
    </>
  );
});

/**
 * The order matters: a snap that was seen and has expired since is still labelled as seen. The
 * last line is reached only while `canOpen` is true.
 */
function labelOf(message: MessageRecord, isMine: boolean): TextKey {
  if (isOpened(message)) return 'snapSeen';
  if (isSnapExpired(message)) return 'snapExpired';
  return isMine ? 'snap' : 'snapTapToView';
}
