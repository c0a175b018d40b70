import { texts } from '@/app/texts/texts';
import table from './languages.json';

export interface SpokenLanguage {
  id: number;
  /** In the language of the app. */
  name: string;
  /** What else people call it: the table has its own names even for Korean and Mandarin. */
  also: string;
}

/**
 * The languages that people say they speak, in the order of their names. Some have English names of their own: browsers
 * know no other for them than their codes.
 */
export function spokenLanguages(): SpokenLanguage[] {
  const { language } = texts;
  const names = new Intl.DisplayNames(language, { type: 'language', languageDisplay: 'standard' });
  const { compare } = new Intl.Collator(language);
  return table
    .map(({ id, code, name, english, also = '' }) => ({
      id,
      also,
      name: language === 'zh' ? name : (english ?? names.of(code) ?? name),
    }))
    .sort((one, other) => compare(one.name, other.name));
}

/** "英文" is another word for "英语". */
const plain = (text: string) => text.toLowerCase().replaceAll('文', '语');

/** Those with the typed text in their name, or at the start of another one: "国语" is no part of "韩国语". */
export function findLanguages(text: string, languages: readonly SpokenLanguage[]): SpokenLanguage[] {
  const typed = plain(text.trim());
  return languages.filter(
    ({ name, also }) => plain(name).includes(typed) || plain(` ${also}`).includes(` ${typed}`),
  );
}

/** The names of what somebody speaks, in his own order. */
export function languageNames(ids: readonly number[]): string[] {
  const languages = ids.length > 0 ? spokenLanguages() : [];
  return ids.flatMap((id) => languages.find((language) => language.id === id)?.name ?? []);
}
