import { WORD_JOINER } from './wordJoiner';

/** Escapes a user's name for a text with markup, so that nothing in the name becomes a link or a sticker. */
export const escapeMarkup = (text: string): string => text.replace(/[[<]|:(?=\/\/)/g, `$&${WORD_JOINER}`);
