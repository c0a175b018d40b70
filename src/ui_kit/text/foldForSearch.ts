import { foldLetters } from '@/app/texts/foldLetters';

/**
 * Normalizes text for a search that ignores case, accents, apostrophes, full-width letters and invisible
 * characters. Call this for both the query and the searched text.
 */
export const foldForSearch = (text: string): string =>
  foldLetters(text.normalize('NFKD').replace(/[\p{M}\p{Cf}'’]/gu, ''))
    .replaceAll('&', 'and')
    .replaceAll('ß', 'ss');
