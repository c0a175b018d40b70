import { foldLetters } from '@/app/texts/foldLetters';
import type { MessageContent } from './MessageContent';
import { codecOf } from './payload';

/** Separates the Chinese from the English text. */
const LANGUAGE_SEPARATOR = '\u001f';

/** Returns the searchable text of a message, including the English translation if there is one. */
export const searchText = (content: MessageContent): string =>
  [content, content.english]
    .flatMap((version) => (version ? codecOf(version.type).searchText(version).trim() : []))
    .join(LANGUAGE_SEPARATOR);

/** Texts contain emoji as codes such as `[1003]`, and links as `<uri=target>label</uri>`. */
const MARKUP = /\[10\d\d\]|<uri=[^>\n]+>(.+?)<\/uri>/g;

/** Removes emoji codes and link targets, so that the search finds only text that the user can see. */
export const withoutMarkup = (text: string): string =>
  text.replace(MARKUP, (_, label: string | undefined) => label ?? ' ');

/**
 * Returns the Chinese or the English part of a searchable text, to show it as a search result. Prefers the
 * user's language, unless only the other language contains the keyword.
 */
export function pickSearchResultText(text: string, keyword: string, language: 'zh' | 'en'): string {
  const [chinese = '', english = chinese] = text.split(LANGUAGE_SEPARATOR);
  const [preferred, other] = language === 'en' ? [english, chinese] : [chinese, english];
  const matches = (version: string) => foldLetters(withoutMarkup(version)).includes(foldLetters(keyword));
  return matches(preferred) || !matches(other) ? preferred : other;
}
