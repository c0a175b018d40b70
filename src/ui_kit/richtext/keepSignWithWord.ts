import { WORD_JOINER } from './wordJoiner';

/**
 * Prevents a line break between a "#" or "@" and the word after it. Browsers allow one before Chinese characters. In
 * the emoji #️⃣, the sign is followed by U+FE0F and needs no joiner.
 */
export const keepSignWithWord = (text: string) => text.replace(/[#@](?!\ufe0f)(?=\S)/g, `$&${WORD_JOINER}`);
