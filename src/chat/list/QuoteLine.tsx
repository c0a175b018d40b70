import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import * as contents from '@/im/contents';
import { quotePreview } from '@/im/service/previews';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { LinkifiedText } from '@/ui_kit/richtext/RichText';
import { StickerIndex } from '@/ui_kit/richtext/stickers';
import { ChatPicture } from '../bubbles/ChatPicture';
import type { ChatModel } from '../model/ChatModel';
import { isMediaExpired } from '../model/mediaExpiry';
import styles from './QuoteLine.module.css';

interface QuoteLineProps {
  chat: ChatModel;
  reply: contents.MessageReply;
}

/** Under a message, the one that it answers: as it is now or, if that isn't here, as it was then. A tap leads to it. */
export const QuoteLine = observer(function QuoteLine({ chat, reply }: QuoteLineProps) {
  const quoted = chat.messages.byId(reply.messageId);
  const content = quoted?.body ?? reply.payload;
  if (!content) return null;
  const isRecalled = reply.revoke || quoted?.extra.revoke;
  const show = () => void chat.showQuoted(reply.messageId);
  return (
    <div className={styles.quote}>
      {isRecalled ? (
        t('messageRecalled')
      ) : (
        <Preview
          content={content}
          name={chat.senderOf(quoted ?? reply).name}
          isExpired={isMediaExpired(reply.timestamp ?? 0)}
        />
      )}
      <Pressable className={styles.jump} press="none" label={t('quote')} onClick={show} />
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
  content: contents.MessageContent;
  name: string;
  isExpired: boolean;
}

const Preview = observer(function Preview({ content, name, isExpired }: PreviewProps) {
  const label = `${name}: `;
  if (content.type === contents.TextContent.type)
    return <LinkifiedText text={content.text} maxLines={2} before={label} />;
  return (
    <>
      {!nameless.has(content.type) && <span className={styles.name}>{label}</span>}
      <PreviewPicture content={content} isExpired={isExpired} />
    </>
  );
});

const PreviewPicture = observer(function PreviewPicture({ content, isExpired }: Omit<PreviewProps, 'name'>) {
  const box = { width: 34, height: 34, radius: 4, className: styles.picture };
  switch (content.type) {
    case contents.EmojiContent.type: {
      const sticker = StickerIndex.get(String(content.index));
      return sticker ? <AppImage {...box} source="asset" path={sticker.picture} fit="contain" /> : null;
    }
    case contents.ImageContent.type:
      return (
        <ChatPicture
          {...box}
          local={content.coverLocalPath || content.localPath}
          url={content.url}
          isExpired={isExpired}
        />
      );
    case contents.VoiceContent.type:
      return (
        <>
          <Icon name="assets/images/play_voice_he_3.svg" width={10} height={13} className={styles.picture} />
          {`${content.timeTrad}''`}
        </>
      );
    case contents.VideoContent.type:
      return (
        <span className={styles.video}>
          <ChatPicture {...box} local={content.coverLocalPath} url={content.coverUrl} isExpired={isExpired} />
          <AppImage
            source="asset"
            path="assets/images/button_video_play_55.svg"
            width={20}
            className={styles.picture}
          />
        </span>
      );
    case contents.LocationContent.type:
      return (
        <>
          {content.name}
          <span className={styles.tile}>
            <Icon name="assets/images/convo_location_18.svg" width={18} />
          </span>
        </>
      );
    case contents.OperationContent.type:
      return `[${t('unsupportedMessage')}]`;
    default:
      return quotePreview(content);
  }
});
