import { texts } from '@/app/texts/texts';
import type { MessageContent } from '../contents';

/** A content as its reader gets it to see: the product writes in both languages, people in their own. */
export const inReadersLanguage = (content: MessageContent): MessageContent =>
  (texts.language === 'en' && content.english) || content;
