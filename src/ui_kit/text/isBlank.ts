/**
 * Matches spaces, invisible characters and characters that only change the direction of the text. Doesn't
 * match the invisible characters inside emoji.
 */
export const INVISIBLE =
  /(?!\u200d\p{Extended_Pictographic}|(?<=\p{Emoji})\ufe0f)[\s\p{Cc}\p{Default_Ignorable_Code_Point}\u2800]/gu;

/**
 * Whether text consists only of spaces and invisible characters. `trim` doesn't remove characters such as
 * U+3164.
 */
export const isBlank = (text: string): boolean => text.replace(INVISIBLE, '') === '';
