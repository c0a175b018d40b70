import { foldLetters } from '@/app/texts/foldLetters';

/** Splits a text at the keyword, ignoring case and accents. Every second part is an occurrence of the keyword. */
export function splitAtKeyword(text: string, keyword: string): string[] {
  // The parentheses in the pattern make `split` return the keywords, too.
  const parts = foldLetters(text).split(new RegExp(`(${escapeRegExp(foldLetters(keyword))})`));
  let end = 0;
  return parts.map(({ length }) => {
    end += length;
    return text.slice(end - length, end);
  });
}

const escapeRegExp = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
