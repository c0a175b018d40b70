import type { MessageContent } from './MessageContent';

/** A message on one line of a list: a label in a colour of its own, words, or both; what is missing is empty. */
export interface Preview {
  label: string;
  text: string;
}

/** What stands for a message where there is no room for it. A text key means its text in the user's language. */
interface Lines {
  /** In notifications and banners. */
  notice?: string;
  /** In the conversation list. */
  list?: Partial<Preview>;
  /** Where another message answers it. */
  quote?: string;
}

/** By content type. Kinds that say it in words of their own are missing. */
const LINES: Partial<Record<MessageContent['type'], Lines>> = {
  13: { notice: '[text00255]', list: { label: '[text00255]' }, quote: '[text00255]' },
  14: { notice: '[text00270]', list: { label: '[text00270]' }, quote: '[text00270]' },
  15: { notice: '[text00256]', list: { label: '[text00256]' }, quote: '[text00256]' },
  16: { notice: '[text00343]', list: { label: '[text00295]' }, quote: '[text00295]' },
  17: { notice: '[text00273]', list: { text: '[text00273]' }, quote: '[text00273]' },
  18: { notice: 'text00298', list: { text: 'text00298' }, quote: 'text00298' },
  19: { notice: '我已向你解锁我的隐私相册', list: { text: 'text00299' }, quote: 'text00299' },
  20: { notice: '[text00348]', list: { text: '[text00348]' }, quote: '[text00277]' },
  21: { notice: '[text00350]', list: { label: '[text00350]' } },
  23: { notice: '[text00276]', list: { label: '[text00345]', text: 'text00022' }, quote: '[text00276]' },
  24: { notice: '[text00274]', list: { label: '[text00345]', text: 'text00346' }, quote: '[text00274]' },
  25: { notice: '[text00275]', list: { label: '[text00345]', text: 'text00347' }, quote: '[text00275]' },
  26: { notice: '[text01099]', quote: '[text00255]' },
  2: { notice: '[图片]' },
  4: { notice: '[语音]' },
  5: { notice: '[视频]' },
  7: { notice: '[名片]' },
  [-1]: { notice: '[未知消息]' },
};
const UNSUPPORTED = '[text00251]';

type Translate = (key: string) => string;

const inLanguage = (line: string, translate: Translate) => line.replace(/text\d{5}/, translate);

const stickerName = ({ data }: { data: string }, translate: Translate) =>
  `[${data || translate('text00272')}]`;

/** One line for notifications and banners. */
export function previewText(content: MessageContent, translate: Translate): string {
  if (content.type === 12) return `[${content.data}]`;
  const notice = LINES[content.type]?.notice;
  if (notice === undefined) return 'text' in content ? content.text : '';
  return inLanguage(notice, translate);
}

/** What a quoted message says. The words can hold stickers and links. */
export function quotePreview(content: MessageContent, translate: Translate): string {
  if (content.type === 11) return content.text;
  if (content.type === 12) return stickerName(content, translate);
  if (content.type === 21) return content.title;
  return inLanguage(LINES[content.type]?.quote ?? UNSUPPORTED, translate);
}

/** The message as far as its line depends on it. */
interface PreviewedMessage {
  body: MessageContent;
  extra: { revoke: boolean; revoker: string };
}

/** What the conversation list shows of its last message. The words can hold stickers and links. */
export function listPreview(
  { body, extra }: PreviewedMessage,
  isOwn: boolean,
  translate: Translate,
): Preview {
  const words = (text: string) => ({ label: '', text });
  if (extra.revoke) return words(translate('text00296'));
  if (body.type === 11 || body.type === 28) return words(body.text);
  if (body.type === 12) return words(stickerName(body, translate));
  if (body.type === 26) {
    const isAnswered = extra.revoker !== '' && extra.revoker !== '0';
    return words(translate(isAnswered ? 'text01104' : isOwn ? 'text01102' : 'text01103'));
  }
  const { label = '', text = '' } = LINES[body.type]?.list ?? { text: UNSUPPORTED };
  return {
    label: inLanguage(label, translate),
    text: body.type === 21 ? body.text : inLanguage(text, translate),
  };
}
