import { type TextKey, t } from '@/app/texts/texts';
import type { MessageContent } from '../contents';

/** A message on one line of a list: a label in a colour of its own, words, or both; what is missing is empty. */
export interface Preview {
  label: string;
  text: string;
}

/** What stands for a message where there is no room for it. */
interface Lines {
  /** In notifications and banners. */
  notice: string;
  /** In the conversation list. */
  list?: Partial<Preview>;
  /** Where another message answers it. */
  quote?: string;
}

const marked = (key: TextKey) => `[${t(key)}]`;
const shared = (what: TextKey) => ({ label: marked('share'), text: t(what) });

/** By content type. Kinds that say it in words of their own are missing. */
const LINES: Partial<Record<MessageContent['type'], () => Lines>> = {
  13: () => ({ notice: marked('image'), list: { label: marked('image') }, quote: marked('image') }),
  14: () => ({ notice: marked('voice'), list: { label: marked('voice') }, quote: marked('voice') }),
  15: () => ({ notice: marked('video'), list: { label: marked('video') }, quote: marked('video') }),
  16: () => ({
    notice: marked('location'),
    list: { label: marked('locationMessage') },
    quote: marked('locationMessage'),
  }),
  17: () => ({ notice: marked('snap'), list: { text: marked('snap') }, quote: marked('snap') }),
  18: () => ({
    notice: t('wantsToSeeAlbum'),
    list: { text: t('wantsToSeeAlbum') },
    quote: t('wantsToSeeAlbum'),
  }),
  19: () => ({
    notice: '我已向你解锁我的隐私相册',
    list: { text: t('albumUnlockedForYou') },
    quote: t('albumUnlockedForYou'),
  }),
  20: () => ({
    notice: marked('contactInfo'),
    list: { text: marked('contactInfo') },
    quote: marked('contactCard'),
  }),
  21: () => ({ notice: marked('serviceNotice'), list: { label: marked('serviceNotice') } }),
  23: () => ({ notice: marked('sharePost'), list: shared('posts'), quote: marked('sharePost') }),
  24: () => ({ notice: marked('shareProfile'), list: shared('users'), quote: marked('shareProfile') }),
  25: () => ({ notice: marked('sharePlace'), list: shared('places'), quote: marked('sharePlace') }),
  26: () => ({ notice: marked('photoSwap'), quote: marked('image') }),
  2: () => ({ notice: '[图片]' }),
  4: () => ({ notice: '[语音]' }),
  5: () => ({ notice: '[视频]' }),
  7: () => ({ notice: '[名片]' }),
  [-1]: () => ({ notice: '[未知消息]' }),
};

const stickerName = ({ data }: { data: string }) => `[${data || t('sticker')}]`;

/** One line for notifications and banners. */
export function previewText(content: MessageContent): string {
  if (content.type === 12) return `[${content.data}]`;
  const lines = LINES[content.type]?.();
  if (lines) return lines.notice;
  return 'text' in content ? content.text : '';
}

/** What a quoted message says. The words can hold stickers and links. */
export function quotePreview(content: MessageContent): string {
  if (content.type === 11) return content.text;
  if (content.type === 12) return stickerName(content);
  if (content.type === 21) return content.title;
  return LINES[content.type]?.().quote ?? marked('unsupportedMessage');
}

/** The message as far as its line depends on it. */
interface PreviewedMessage {
  body: MessageContent;
  extra: { revoke: boolean; revoker: string };
}

/** What the conversation list shows of its last message. The words can hold stickers and links. */
export function listPreview({ body, extra }: PreviewedMessage, isOwn: boolean): Preview {
  const words = (text: string) => ({ label: '', text });
  if (extra.revoke) return words(t('messageRecalled'));
  if (body.type === 11 || body.type === 28) return words(body.text);
  if (body.type === 12) return words(stickerName(body));
  if (body.type === 21) return { label: marked('serviceNotice'), text: body.text };
  if (body.type === 26) {
    const isAnswered = extra.revoker !== '' && extra.revoker !== '0';
    return words(t(isAnswered ? 'photoSwapAnswered' : isOwn ? 'photoSwapSent' : 'photoSwapReceived'));
  }
  return { label: '', text: '', ...(LINES[body.type]?.().list ?? { text: marked('unsupportedMessage') }) };
}
