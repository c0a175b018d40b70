/**
 * Converts a text to lowercase and removes the accents of Latin letters, so that a search can ignore both.
 * The result has the same length as the text, so that a match has the same position in both.
 */
export const foldLetters = (text: string): string =>
  text.replace(/[\u00c0-\u024f\u1e00-\u1eff]/g, withoutAccents).toLowerCase();

const withoutAccents = (letter: string) => letter.normalize('NFD').replace(/\p{M}/gu, '');
