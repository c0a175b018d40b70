import { observer } from 'mobx-react-lite';
import { openScreen } from '@/app/navigation/openScreen';
import { type TextKey, t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { chatScreens } from '../page/chatScreens';
import type { SnapViewerOptions } from '../snap/SnapViewer';
import type { BubbleProps } from './BubbleProps';
import styles from './SnapBubble.module.css';

const DAY = 24 * 60 * 60 * 1000;

/** A picture that is seen once, within a day. */
export const SnapBubble = observer(function SnapBubble({ chat, message, content, isMine }: BubbleProps<17>) {
  const isSeen = message.extra.revoker !== '';
  const isFresh = Date.now() - message.timestamp * 1000 < DAY;
  const canOpen = !isSeen && isFresh;
  const label: TextKey = isSeen ? 'snapSeen' : !isFresh ? 'snapExpired' : isMine ? 'snap' : 'snapTapToView';
  const open = () =>
    openScreen<SnapViewerOptions, void>(chatScreens.snap, {
      url: content.localPath || content.url,
      onSeen: () => void (isMine || chat.actions.burn(message)),
    });
  return (
    <Pressable className={styles.snap} disabled={!canOpen} onClick={() => void open()}>
      <AppImage source="asset" path={`assets/images/chat_${canOpen ? 'image' : 'fire'}_34.svg`} width={34} />
      {t(label)}
    </Pressable>
  );
});
