import { type TextKey, t } from '@/app/texts/texts';
import { StickerIndex, stickerLabel } from '@/ui_kit/richtext/stickers';
import { isOpened } from '../client/store/records';
import * as contents from '../contents';
import { inReadersLanguage } from './inReadersLanguage';

/**
 * A message on one line of a list: a label in a colour of its own, words, or both; what is missing is empty.
 */
export interface Preview {
  label: string;
  text: string;
}

/** What stands for a message where there is no room for it. */
interface Lines {
  /** In notifications and banners. */
  notice: string;
  /** In the conversation list. */
  list: Partial<Preview>;
  /** Where another message answers it. */
  quote: string;
}

/** What became of the message, as far as its line depends on it. */
interface Fate {
  isOwn: boolean;
  isAnswered: boolean;
}

type LinesOfEach = {
  [Type in contents.ContentType]: (content: contents.ContentOfType<Type>, fate: Fate) => Lines;
};

const marked = (key: TextKey) => `[${t(key)}]`;
const alike = (line: string): Lines => ({ notice: line, list: { text: line }, quote: line });
const media = (what: TextKey): Lines => ({ ...alike(marked(what)), list: { label: marked(what) } });
const shared = (notice: TextKey, what: TextKey): Lines => ({
  ...alike(marked(notice)),
  list: { label: marked('share'), text: t(what) },
});
/** For a kind that chats don't show. */
const unsupported = (notice: string): Lines => ({ ...alike(marked('unsupportedMessage')), notice });

const LINES: LinesOfEach = {
  [contents.TextContent.type]: ({ text }) => alike(text),
  [contents.EmojiContent.type]: ({ index, data }) => {
    const sticker = StickerIndex.get(String(index));
    return alike(`[${(sticker ? stickerLabel(sticker) : data) || t('sticker')}]`);
  },
  [contents.ImageContent.type]: () => media('image'),
  [contents.VoiceContent.type]: () => media('voice'),
  [contents.VideoContent.type]: () => media('video'),
  [contents.LocationContent.type]: () => ({ ...media('locationMessage'), notice: marked('location') }),
  [contents.FlameContent.type]: () => alike(marked('snap')),
  [contents.AlbumApplyContent.type]: () => alike(t('wantsToSeeAlbum')),
  [contents.AlbumUnlockedContent.type]: () => alike(t('albumUnlockedForYou')),
  [contents.ContactContent.type]: () => ({ ...alike(marked('contactInfo')), quote: marked('contactCard') }),
  [contents.OperationContent.type]: ({ title, text }) => ({
    notice: marked('serviceNotice'),
    list: { label: marked('serviceNotice'), text },
    quote: title,
  }),
  [contents.SharePostContent.type]: () => shared('sharePost', 'posts'),
  [contents.ShareUserContent.type]: () => shared('shareProfile', 'users'),
  [contents.ShareClubContent.type]: () => shared('sharePlace', 'places'),
  [contents.ExchangeContent.type]: (_, { isOwn, isAnswered }) => ({
    notice: marked('photoSwap'),
    list: { text: t(isAnswered ? 'photoSwapAnswered' : isOwn ? 'photoSwapSent' : 'photoSwapReceived') },
    quote: marked('image'),
  }),
  [contents.SysTextContent.type]: ({ text }) => ({ ...unsupported(text), list: { text } }),
  [contents.CmdContent.type]: () => unsupported(''),
  [contents.BasicTextContent.type]: ({ text }) => unsupported(text),
  [contents.BasicImageContent.type]: () => unsupported(marked('image')),
  [contents.BasicVoiceContent.type]: () => unsupported(marked('voice')),
  [contents.BasicVideoContent.type]: () => unsupported(marked('video')),
  [contents.BasicCardContent.type]: () => unsupported(marked('contactCard')),
  [contents.UnknownContent.type]: () => alike(marked('unsupportedMessage')),
};

function linesOf(content: contents.MessageContent, fate = { isOwn: false, isAnswered: false }): Lines {
  // Each kind's function takes that kind's content.
  const lines = LINES[content.type] as (content: contents.MessageContent, fate: Fate) => Lines;
  return lines(inReadersLanguage(content), fate);
}

/** One line for notifications and banners. */
export const previewText = (content: contents.MessageContent): string => linesOf(content).notice;

/** What a quoted message says. The words can hold stickers and links. */
export const quotePreview = (content: contents.MessageContent): string => linesOf(content).quote;

/** The message as far as its line depends on it. */
interface PreviewedMessage {
  body: contents.MessageContent;
  extra: { revoke: boolean; revoker: string };
}

/** What the conversation list shows of its last message. The words can hold stickers and links. */
export function listPreview(message: PreviewedMessage, isOwn: boolean): Preview {
  const { body, extra } = message;
  const fate = { isOwn, isAnswered: isOpened(message) };
  const line = extra.revoke ? { text: t('messageRecalled') } : linesOf(body, fate).list;
  return { label: '', text: '', ...line };
}
