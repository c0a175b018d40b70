import { type TextKey, t } from '@/app/texts/texts';
import type { MessageContent } from '@/im/contents';

const LABELS: Partial<Record<MessageContent['type'], TextKey>> = {
  13: 'text00255',
  14: 'text00270',
  15: 'text00256',
  16: 'text00295',
  17: 'text00273',
  20: 'text00277',
  23: 'text00276',
  24: 'text00274',
  25: 'text00275',
  26: 'text00255',
};

/** What a quoted message says, in words and stickers' codes. */
export function quoteText(content: MessageContent): string {
  switch (content.type) {
    case 11:
      return content.text;
    case 12:
      return `[${content.data || t('text00272')}]`;
    case 18:
      return t('text00298');
    case 19:
      return t('text00299');
    case 21:
      return content.title;
    default:
      return `[${t(LABELS[content.type] ?? 'text00251')}]`;
  }
}
