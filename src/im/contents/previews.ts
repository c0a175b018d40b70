import type { MessageContent } from './MessageContent';

/** A message on one line of a list: a label in a colour of its own, words, or both; what is missing is empty. */
export interface Preview {
  label: string;
  text: string;
}

/** By content type. A text key stands for its text in the user's language. */
const LINES: Partial<Record<MessageContent['type'], Partial<Preview>>> = {
  13: { label: '[text00255]' },
  14: { label: '[text00270]' },
  15: { label: '[text00256]' },
  16: { label: '[text00295]' },
  17: { text: '[text00273]' },
  18: { text: 'text00298' },
  19: { text: 'text00299' },
  20: { text: '[text00348]' },
  21: { label: '[text00350]' },
  23: { label: '[text00345]', text: 'text00022' },
  24: { label: '[text00345]', text: 'text00346' },
  25: { label: '[text00345]', text: 'text00347' },
};
const UNSUPPORTED: Partial<Preview> = { text: '[text00251]' };

/** The message as far as its line depends on it. */
interface PreviewedMessage {
  body: MessageContent;
  extra: { revoke: boolean; revoker: string };
}

/** What the conversation list shows of its last message. The words can hold stickers and links. */
export function listPreview(
  { body, extra }: PreviewedMessage,
  isOwn: boolean,
  translate: (key: string) => string,
): Preview {
  const words = (text: string) => ({ label: '', text });
  if (extra.revoke) return words(translate('text00296'));
  if (body.type === 11 || body.type === 28) return words(body.text);
  if (body.type === 12) return words(`[${body.data || translate('text00272')}]`);
  if (body.type === 26) {
    const isAnswered = extra.revoker !== '' && extra.revoker !== '0';
    return words(translate(isAnswered ? 'text01104' : isOwn ? 'text01102' : 'text01103'));
  }
  const line = LINES[body.type] ?? UNSUPPORTED;
  const inLanguage = (text = '') => text.replace(/text\d{5}/, translate);
  return { label: inLanguage(line.label), text: body.type === 21 ? body.text : inLanguage(line.text) };
}
