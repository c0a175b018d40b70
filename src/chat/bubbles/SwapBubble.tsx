/*
 * Draws the photos of a photo swap and handles the taps on them. A message that isn't opened yet
 * shows a covered square, and a tap on it can answer the swap. Once the message is opened, the
 * same square shows the photo, and a tap leads to the chat's viewer.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { isOpened, type MessageRecord } from '@/im/client/store/records';
import type { ExchangeContent } from '@/im/contents';
import { Icon } from '@/ui_kit/images/Icon';
import { w } from '@/ui_kit/layout/units';
import { isPhotoExpired } from '../model/mediaExpiry';
import { openChatViewer } from '../viewer/openChatViewer';
import type { BubbleProps } from './BubbleProps';
import { ChatPicture, PictureButton } from './ChatPicture';
import styles from './SwapBubble.module.css';

/** In a photo swap, two people each send a photo. Neither can see the other's photo until both are sent. */
export const SwapBubble = observer(function SwapBubble({
  chat,
  message,
  content,
  isMine,
}: BubbleProps<ExchangeContent>) {
  const services = useServices();
  const isOpen = isOpened(message);
  // The user's own photo waits for the other person. A received one waits only after the user has
  // answered, until the message counts as opened.
  const isPending = isMine || (!isOpen && chat.requests.hasAnsweredSwap(content.id));
  const onTap = () => {
    // `isOpen` must be checked first, because `isPending` stays true for the user's own messages
    // even after the swap is complete. While the swap is pending, a tap does nothing.
    if (isOpen) void openChatViewer(services, chat, message);
    else if (!isPending) void chat.requests.answerSwap(message, content);
  };
  const { localPath, url } = content;
  // A photo only counts as expired here once the swap is open. Before that, an expired and
  // uncached photo would disable the button, and the swap couldn't be answered.
  const media = { localPath, url, isExpired: isOpen && isPhotoExpired(message) };
  return (
    <PictureButton media={media} label={isOpen ? t('image') : undefined} onTap={onTap}>
      <SwapPicture message={message} content={content} isMine={isMine} size={145}>
        <Icon name="assets/svgs/convo_func_exchange.svg" width={34} color="#ffffff" />
        {t(isPending ? 'photoSwapPending' : 'photoSwapTap')}
      </SwapPicture>
    </PictureButton>
  );
});

interface SwapPictureProps {
  message: MessageRecord;
  content: ExchangeContent;
  isMine: boolean;
  /**
   * The side of the square, in the units of `w`. Below 100, an expired photo gets the small mark.
   */
  size: number;
  /** Shown above the blurred photo. */
  children?: ReactNode;
}

/** One of the two photos in a photo swap. It stays blurred until both people have sent a photo. */
export function SwapPicture({ message, content, isMine, size, children }: SwapPictureProps) {
  // Until the swap is open, the other person's photo isn't rendered at all, so there is nothing
  // under the blur to load or uncover. The user's own photo is rendered and blurred by the style.
  const isOpen = isOpened(message);
  return (
    <span className={styles.swap} style={{ width: w(size), height: w(size) }} data-blurred={!isOpen}>
      {(isOpen || isMine) && (
        <ChatPicture
          localPath={content.localPath}
          url={content.url}
          isExpired={isPhotoExpired(message)}
          width={size}
          height={size}
        />
      )}
      {!isOpen && <span className={styles.overlay}>{children}</span>}
    </span>
  );
}
