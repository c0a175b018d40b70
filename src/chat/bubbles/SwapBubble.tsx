import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { isSpent, type MessageRecord } from '@/im/client/store/records';
import type { ExchangeContent } from '@/im/contents';
import { Icon } from '@/ui_kit/images/Icon';
import { w } from '@/ui_kit/layout/units';
import { isPhotoExpired } from '../model/mediaExpiry';
import { openChatViewer } from '../viewer/openChatViewer';
import type { BubbleProps } from './BubbleProps';
import { ChatPicture, PictureFrame } from './ChatPicture';
import styles from './SwapBubble.module.css';

/** A photo for a photo. */
export const SwapBubble = observer(function SwapBubble({ chat, message, content, isMine }: BubbleProps<26>) {
  const services = useServices();
  const isOpen = isSpent(message);
  const isPending = isMine || (!isOpen && chat.actions.hasAnsweredSwap(content.id));
  const onTap = () => {
    if (isOpen) void openChatViewer(services, chat, message);
    else if (!isPending) void chat.actions.answerSwap(message, content);
  };
  const media = { local: content.localPath, url: content.url, isExpired: isOpen && isPhotoExpired(message) };
  return (
    <PictureFrame media={media} label={isOpen ? t('image') : undefined} onTap={onTap}>
      <SwapPicture message={message} content={content} isMine={isMine} size={145}>
        <Icon name="assets/svgs/convo_func_exchange.svg" width={34} color="#ffffff" />
        {t(isPending ? 'photoSwapPending' : 'photoSwapTap')}
      </SwapPicture>
    </PictureFrame>
  );
});

interface SwapPictureProps {
  message: MessageRecord;
  content: ExchangeContent;
  isMine: boolean;
  size: number;
  /** What stands on the veil. */
  children?: ReactNode;
}

/** A veil lies over each of the two until both are there. The other one's comes to this phone only with the swap. */
export function SwapPicture({ message, content, isMine, size, children }: SwapPictureProps) {
  const isOpen = isSpent(message);
  return (
    <span className={styles.swap} style={{ width: w(size), height: w(size) }} data-veiled={!isOpen}>
      {(isOpen || isMine) && (
        <ChatPicture
          local={content.localPath}
          url={content.url}
          isExpired={isPhotoExpired(message)}
          width={size}
          height={size}
        />
      )}
      {!isOpen && <span className={styles.veil}>{children}</span>}
    </span>
  );
}
