import { texts } from '@/app/texts/texts';
import type { MessageContent } from '../contents';

/** Returns the English translation if the app is in English. Only messages from system accounts have one. */
export const localizeContent = (content: MessageContent): MessageContent =>
  (texts.language === 'en' && content.english) || content;
