/**
 * Removes the differences between a name and the way people type it: capitals, accents, apostrophes,
 * full-width letters and invisible characters. Compare two texts only after folding both.
 */
export const foldForSearch = (text: string): string =>
  text
    .normalize('NFKD')
    .replace(/[\p{M}\p{Cf}'’]/gu, '')
    .replaceAll('&', 'and')
    .toLowerCase();
