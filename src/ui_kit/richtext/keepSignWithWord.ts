import { WORD_JOINER } from './wordJoiner';

/**
 * Prevents a line break between a "#" or "@" and the word after it, which browsers allow before Chinese
 * characters. Leaves out the "#" of the emoji #️⃣, which is followed by U+FE0F.
 */
export const keepSignWithWord = (text: string) => text.replace(/[#@](?!\ufe0f)(?=\S)/g, `$&${WORD_JOINER}`);
