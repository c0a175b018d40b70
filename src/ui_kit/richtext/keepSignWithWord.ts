import { WORD_JOINER } from './wordJoiner';

/**
 * Prevents a line break after a "#" or "@". Otherwise, browsers break the line there if a Chinese character
 * follows.
 *
 * Skips the emoji #️⃣, in which U+FE0F follows the "#".
 */
export const keepSignWithWord = (text: string) => text.replace(/[#@](?!\ufe0f)(?=\S)/g, `$&${WORD_JOINER}`);
