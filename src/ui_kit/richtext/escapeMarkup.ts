import { WORD_JOINER } from './wordJoiner';

/** Escapes a user's name, so that no part of it is rendered as a link or a sticker. */
export const escapeMarkup = (text: string): string => text.replace(/[[<]|:(?=\/\/)/g, `$&${WORD_JOINER}`);
