/** Matches a Latin letter that can have an accent, in regular expressions and in SQLite's GLOB patterns. */
export const ACCENTED_LETTER = '[\u00c0-\u024f\u1e00-\u1eff]';
const accentedLetters = new RegExp(ACCENTED_LETTER, 'g');

/**
 * Converts a text to lowercase and removes the accents of Latin letters, so that a search can ignore both.
 * The result has the same length as the text, so that a match has the same position in both.
 */
export const foldLetters = (text: string): string =>
  text.replace(accentedLetters, withoutAccents).toLowerCase();

const withoutAccents = (letter: string) =>
  strokedLetters[letter] ?? letter.normalize('NFD').replace(/\p{M}/gu, '');

/** In Unicode, the stroke of these letters isn't an accent. */
const strokedLetters: Record<string, string> = { Đ: 'd', đ: 'd', Ł: 'l', ł: 'l', Ø: 'o', ø: 'o' };
