import { WORD_JOINER } from './wordJoiner';

/**
 * Escapes a name or another text of a user, so that it can be inserted into a text with markup. The result looks like
 * the original, but contains no stickers or links.
 */
export const escapeMarkup = (text: string): string => text.replace(/[[<]|:(?=\/\/)/g, `$&${WORD_JOINER}`);
