import { type TextKey, t } from '@/app/texts/texts';
import { StickerIndex, stickerLabel } from '@/ui_kit/richtext/stickers';
import { isOpened } from '../client/store/records';
import * as contents from '../contents';
import { localizeContent } from './localizeContent';

/**
 * A chat's last message, as shown in the chat list: a colored label, text, or both. Missing parts are empty.
 */
export interface Preview {
  label: string;
  text: string;
}

/**
 * Short texts that represent a message, for example in the chat list. They may contain emoji codes and link
 * markup.
 */
interface PreviewTexts {
  /** For notifications and banners. */
  notice: string;
  /** For the chat list. */
  list: Partial<Preview>;
  /** For a reply that quotes the message. */
  quote: string;
}

interface MessageState {
  isOwn: boolean;
  isSwapped: boolean;
}

type PreviewTextsByType = {
  [Type in contents.ContentType]: (
    content: contents.ContentOfType<Type>,
    state: MessageState,
  ) => PreviewTexts;
};

const bracketed = (key: TextKey) => `[${t(key)}]`;
const sameText = (text: string): PreviewTexts => ({ notice: text, list: { text }, quote: text });
const media = (what: TextKey): PreviewTexts => ({
  ...sameText(bracketed(what)),
  list: { label: bracketed(what) },
});
const shared = (notice: TextKey, what: TextKey): PreviewTexts => ({
  ...sameText(bracketed(notice)),
  list: { label: bracketed('share'), text: t(what) },
});
/** Returns the previews of a message that this version of the app can't show. */
const unsupported = (notice: string): PreviewTexts => ({
  ...sameText(bracketed('unsupportedMessage')),
  notice,
});

function photoSwapText({ isOwn, isSwapped }: MessageState): TextKey {
  if (isSwapped) return 'photoSwapAnswered';
  return isOwn ? 'photoSwapSent' : 'photoSwapReceived';
}

const previewTexts: PreviewTextsByType = {
  [contents.TextContent.type]: ({ text }) => sameText(text),
  [contents.EmojiContent.type]: ({ index, data }) => {
    const sticker = StickerIndex.get(String(index));
    return sameText(`[${(sticker ? stickerLabel(sticker) : data) || t('sticker')}]`);
  },
  [contents.ImageContent.type]: () => media('image'),
  [contents.VoiceContent.type]: () => media('voice'),
  [contents.VideoContent.type]: () => media('video'),
  [contents.LocationContent.type]: () => ({ ...media('locationMessage'), notice: bracketed('location') }),
  [contents.FlameContent.type]: () => sameText(bracketed('snap')),
  [contents.AlbumApplyContent.type]: () => sameText(t('wantsToSeeAlbum')),
  [contents.AlbumUnlockedContent.type]: () => sameText(t('albumUnlockedForYou')),
  [contents.ContactContent.type]: () => ({
    ...sameText(bracketed('contactInfo')),
    quote: bracketed('contactCard'),
  }),
  [contents.OperationContent.type]: ({ title, text }) => ({
    notice: bracketed('serviceNotice'),
    list: { label: bracketed('serviceNotice'), text },
    quote: title,
  }),
  [contents.SharePostContent.type]: () => shared('sharePost', 'posts'),
  [contents.ShareUserContent.type]: () => shared('shareProfile', 'users'),
  [contents.ShareClubContent.type]: () => shared('sharePlace', 'places'),
  [contents.ExchangeContent.type]: (_, state) => ({
    notice: bracketed('photoSwap'),
    list: { text: t(photoSwapText(state)) },
    quote: bracketed('image'),
  }),
  [contents.SysTextContent.type]: ({ text }) => ({ ...unsupported(text), list: { text } }),
  [contents.CmdContent.type]: () => unsupported(''),
  [contents.BasicTextContent.type]: ({ text }) => unsupported(text),
  [contents.BasicImageContent.type]: () => unsupported(bracketed('image')),
  [contents.BasicVoiceContent.type]: () => unsupported(bracketed('voice')),
  [contents.BasicVideoContent.type]: () => unsupported(bracketed('video')),
  [contents.BasicCardContent.type]: () => unsupported(bracketed('contactCard')),
  [contents.UnknownContent.type]: () => sameText(bracketed('unsupportedMessage')),
};

function previewTextsOf(
  content: contents.MessageContent,
  state = { isOwn: false, isSwapped: false },
): PreviewTexts {
  // TypeScript can't infer that the function for a type gets content of the same type.
  const toTexts = previewTexts[content.type] as (
    content: contents.MessageContent,
    state: MessageState,
  ) => PreviewTexts;
  return toTexts(localizeContent(content), state);
}

/** Returns the text for notifications and banners. */
export const previewText = (content: contents.MessageContent): string => previewTextsOf(content).notice;

export const quotePreview = (content: contents.MessageContent): string => previewTextsOf(content).quote;

interface PreviewedMessage {
  body: contents.MessageContent;
  extra: { revoke: boolean; revoker: string };
}

/** Returns the preview of a conversation's last message for the chat list. */
export function listPreview(message: PreviewedMessage, isOwn: boolean): Preview {
  const { body, extra } = message;
  const state = { isOwn, isSwapped: isOpened(message) };
  const preview = extra.revoke ? { text: t('messageRecalled') } : previewTextsOf(body, state).list;
  return { label: '', text: '', ...preview };
}
