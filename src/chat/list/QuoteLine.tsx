import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import * as contents from '@/im/contents';
import { inReadersLanguage } from '@/im/service/inReadersLanguage';
import { quotePreview } from '@/im/service/previews';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { LinkifiedText, RichText } from '@/ui_kit/richtext/RichText';
import { StickerIndex } from '@/ui_kit/richtext/stickers';
import { ChatPicture } from '../bubbles/ChatPicture';
import { SnapState } from '../bubbles/SnapBubble';
import { SwapPicture } from '../bubbles/SwapBubble';
import type { ChatModel } from '../model/ChatModel';
import { isMediaExpired } from '../model/mediaExpiry';
import styles from './QuoteLine.module.css';

interface QuoteLineProps {
  chat: ChatModel;
  message: MessageRecord;
}

/**
 * Under a message, the one that it answers, as it is now. One that the phone doesn't know isn't shown: its words
 * would be what the sender says that somebody said. A tap leads to it.
 */
export const QuoteLine = observer(function QuoteLine({ chat, message }: QuoteLineProps) {
  const { messageId } = message.body.reply!;
  const quoted = chat.messages.byId(messageId) ?? message.quoted;
  const isMissing = !quoted;
  useEffect(() => {
    if (isMissing) void chat.history.fetchQuoted(message);
  }, [chat, message, isMissing]);
  if (!quoted) return null;
  const show = () => void chat.showQuoted(messageId);
  return (
    <div className={styles.quote}>
      {quoted.extra.revoke ? (
        t('messageRecalled')
      ) : quoted.isDeleted ? (
        t('messageDeleted')
      ) : chat.authors.isFolded(quoted) ? (
        t('messageYouBlockedHim')
      ) : (
        <Preview chat={chat} quoted={quoted} />
      )}
      {!quoted.isDeleted && (
        <Pressable className={styles.jump} press="none" label={t('quote')} onClick={show} />
      )}
    </div>
  );
});

/** Kinds that speak for themselves are told without a name. */
const nameless = new Set<number>([
  contents.AlbumApplyContent.type,
  contents.AlbumUnlockedContent.type,
  contents.OperationContent.type,
  contents.UnknownContent.type,
]);

interface PreviewProps {
  chat: ChatModel;
  quoted: MessageRecord;
}

const Preview = observer(function Preview({ chat, quoted }: PreviewProps) {
  const body = inReadersLanguage(quoted.body);
  const label = (
    <>
      <bdi>{chat.authors.of(quoted).name}</bdi>
      {': '}
    </>
  );
  if (body.type === contents.TextContent.type)
    return <LinkifiedText text={body.text} maxLines={2} before={label} />;
  if (body.type === contents.LocationContent.type)
    return (
      <>
        <RichText text={body.name} maxLines={2} before={label} />
        <span className={styles.tile}>
          <Icon name="assets/images/convo_location_18.svg" width={18} />
        </span>
      </>
    );
  return (
    <>
      {!nameless.has(body.type) && <span className={styles.name}>{label}</span>}
      <PreviewPicture chat={chat} quoted={quoted} />
    </>
  );
});

const PreviewPicture = observer(function PreviewPicture({ chat, quoted }: PreviewProps) {
  const body = inReadersLanguage(quoted.body);
  const box = { width: 34, height: 34, radius: 4, className: styles.picture };
  const isExpired = isMediaExpired(quoted.timestamp);
  switch (body.type) {
    case contents.EmojiContent.type: {
      const sticker = StickerIndex.get(String(body.index));
      return sticker ? <AppImage {...box} source="asset" path={sticker.picture} fit="contain" /> : null;
    }
    case contents.ImageContent.type:
      return (
        <ChatPicture
          {...box}
          local={body.coverLocalPath || body.localPath}
          url={body.url}
          isExpired={isExpired}
        />
      );
    case contents.VoiceContent.type:
      return (
        <>
          <Icon name="assets/images/play_voice_he_3.svg" width={10} height={13} className={styles.picture} />
          {`${body.timeTrad}''`}
        </>
      );
    case contents.VideoContent.type:
      return (
        <span className={styles.video}>
          <ChatPicture {...box} local={body.coverLocalPath} url={body.coverUrl} isExpired={isExpired} />
          <AppImage
            source="asset"
            path="assets/images/button_video_play_55.svg"
            width={20}
            className={styles.picture}
          />
        </span>
      );
    case contents.FlameContent.type:
      return (
        <span className={styles.tile}>
          <SnapState message={quoted} isMine={chat.authors.isMine(quoted)} size={15} />
        </span>
      );
    case contents.ExchangeContent.type:
      return (
        <span className={styles.swap}>
          <SwapPicture message={quoted} content={body} isMine={chat.authors.isMine(quoted)} size={34} />
        </span>
      );
    case contents.OperationContent.type:
      return `[${t('unsupportedMessage')}]`;
    default:
      return quotePreview(body);
  }
});
