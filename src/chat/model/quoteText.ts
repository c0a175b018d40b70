import { type TextKey, t } from '@/app/texts/texts';
import { type MessageContent, quotePreview } from '@/im/contents';

/** What a quoted message says, in words and stickers' codes. */
export const quoteText = (content: MessageContent) => quotePreview(content, (key) => t(key as TextKey));
