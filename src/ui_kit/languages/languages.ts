import { computed } from 'mobx';
import { texts } from '@/app/texts/texts';
import { foldForSearch } from '../text/foldForSearch';
import table from './languages.json';

export interface SpokenLanguage {
  id: number;
  name: string;
  /** Other common names, separated by spaces. */
  aliases: string;
}

/** All languages that users can say they speak, named in the language of the app and sorted by name. */
export const spokenLanguages = computed((): SpokenLanguage[] => {
  const { language } = texts;
  const names = new Intl.DisplayNames(language, { type: 'language', languageDisplay: 'standard' });
  const { compare } = new Intl.Collator(language);
  return table
    .map(({ id, code, name, english, also = '' }) => ({
      id,
      aliases: also,
      // `english` is set for languages whose English name browsers don't know.
      name: language === 'zh' ? name : (english ?? names.of(code) ?? name),
    }))
    .sort((one, other) => compare(one.name, other.name));
});

/** Finds a query anywhere in a name, but only at the start of an alias: "国语" must not find "韩国语". */
export function findLanguages(query: string, languages: readonly SpokenLanguage[]): SpokenLanguage[] {
  const wanted = normalize(query.trim());
  return languages.filter(
    ({ name, aliases }) =>
      normalize(name).includes(wanted) || normalize(` ${aliases}`).includes(` ${wanted}`),
  );
}

/** Languages can end in 文 or 语: "英文" and "英语" both mean English. */
const normalize = (text: string) => foldForSearch(text).replaceAll('文', '语');

export function languageNames(ids: readonly number[]): string[] {
  if (ids.length === 0) return [];
  const languages = spokenLanguages.get();
  return ids.flatMap((id) => languages.find((language) => language.id === id)?.name ?? []);
}
