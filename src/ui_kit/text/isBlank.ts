/**
 * Matches spaces, and characters that are invisible or only change the direction of the text. Those that join
 * or colour the parts of an emoji don't match.
 */
export const INVISIBLE =
  /(?!\u200d\p{Extended_Pictographic}|(?<=\p{Emoji})\ufe0f)[\s\p{Cc}\p{Default_Ignorable_Code_Point}\u2800]/gu;

/**
 * Whether text consists only of spaces and invisible characters. `trim` doesn't remove characters such as
 * U+3164.
 */
export const isBlank = (text: string): boolean => text.replace(INVISIBLE, '') === '';
