/*
 * Turns a quoted message into the small picture, icon or line of text that follows the author's
 * name in a quote. The type of the localized body decides which, and `QuoteLine` hands over only
 * the types it doesn't draw itself. Stickers, images and video covers share one set of thumbnail
 * props, while snaps and swaps reuse parts of the chat's bubbles.
 */
import { observer } from 'mobx-react-lite';
import type { MessageRecord } from '@/im/client/store/records';
import * as contents from '@/im/contents';
import { localizeContent } from '@/im/service/localizeContent';
import { quotePreview } from '@/im/service/previews';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { StickerIndex } from '@/ui_kit/richtext/stickers';
import { ChatPicture } from '../bubbles/ChatPicture';
import { SnapState } from '../bubbles/SnapBubble';
import { SwapPicture } from '../bubbles/SwapBubble';
import type { ChatModel } from '../model/ChatModel';
import { isMediaExpired } from '../model/mediaExpiry';
import styles from './QuoteLine.module.css';

export interface QuotedMessageProps {
  chat: ChatModel;
  quoted: MessageRecord;
}

/**
 * Spread first into each picture, so a prop written after it would win. `SwapPicture` takes its
 * size separately, so a change of the 34 here has to be repeated there.
 */
const thumbnail = { width: 34, height: 34, radius: 4, className: styles.picture };

/** A thumbnail of the quoted message, or its text if the type has no thumbnail. */
export const QuotedMedia = observer(function QuotedMedia({ chat, quoted }: QuotedMessageProps) {
  const body = localizeContent(quoted.body);
  const isMine = chat.authors.isMine(quoted);
  // Counts from the time of the quoted message, not of the reply. Only images and video covers use
  // it.
  const isExpired = isMediaExpired(quoted.timestamp);
  switch (body.type) {
    case contents.EmojiContent.type: {
      const sticker = StickerIndex.get(String(body.index));
      // An index without a sticker draws nothing, which leaves just the author's name in the
      // quote.
      return sticker && <AppImage {...thumbnail} source="asset" path={sticker.picture} fit="contain" />;
    }
    case contents.ImageContent.type: {
      // With `||` an empty cover path also falls through to the picture's own path.
      const localPath = body.coverLocalPath || body.localPath;
      return <ChatPicture {...thumbnail} localPath={localPath} url={body.url} isExpired={isExpired} />;
    }
    case contents.VideoContent.type:
      return (
        <span className={styles.video}>
          <ChatPicture
            {...thumbnail}
            localPath={body.coverLocalPath}
            url={body.coverUrl}
            isExpired={isExpired}
          />
          <AppImage
            source="asset"
            path="assets/images/button_video_play_55.svg"
            width={20}
            className={styles.picture}
          />
        </span>
      );
    case contents.VoiceContent.type:
      return (
        <>
          <Icon name="assets/images/play_voice_he_3.svg" width={10} height={13} className={styles.picture} />
          {`${body.timeTrad}''`}
        </>
      );
    case contents.FlameContent.type:
      return (
        <span className={styles.tile}>
          <SnapState message={quoted} isMine={isMine} iconSize={15} />
        </span>
      );
    case contents.ExchangeContent.type:
      return (
        <span className={styles.swap}>
          <SwapPicture message={quoted} content={body} isMine={isMine} size={34} />
        </span>
      );
    // Types without a case of their own still get a line of text.
    default:
      return quotePreview(body);
  }
});
