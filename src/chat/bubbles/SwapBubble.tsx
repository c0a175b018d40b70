import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { isPhotoExpired } from '../model/mediaExpiry';
import { openChatViewer } from '../viewer/openChatViewer';
import type { BubbleProps } from './BubbleProps';
import { ChatPicture } from './ChatPicture';
import media from './MediaBubbles.module.css';
import styles from './SwapBubble.module.css';

const SIZE = 145;

/** A photo for a photo: a veil lies over each until both are there. */
export const SwapBubble = observer(function SwapBubble({ chat, message, content, isMine }: BubbleProps<26>) {
  const isOpen = message.extra.revoker !== '';
  // The other one's photo comes to this phone only with the swap.
  const hasPicture = isOpen || isMine;
  const onTap = () => {
    if (isOpen) void openChatViewer(chat, message);
    else if (!isMine) void chat.actions.answerSwap(content.id);
  };
  return (
    <Pressable className={`${media.frame} ${styles.swap}`} onClick={onTap} data-picture data-veiled={!isOpen}>
      {hasPicture && (
        <ChatPicture
          local={content.localPath}
          url={content.url}
          isExpired={isPhotoExpired(message)}
          width={SIZE}
          height={SIZE}
          alt={t('image')}
        />
      )}
      {!isOpen && (
        <span className={styles.veil}>
          <Icon name="assets/svgs/convo_func_exchange.svg" width={34} color="#ffffff" />
          {t(isMine ? 'photoSwapPending' : 'photoSwapTap')}
        </span>
      )}
    </Pressable>
  );
});
