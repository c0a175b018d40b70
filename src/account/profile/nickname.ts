import { INVISIBLE } from '@/ui_kit/text/isBlank';

export const MIN_NICKNAME_LENGTH = 2;
const MAX_WIDTH = 20;

const characters = new Intl.Segmenter();

/** Chinese characters are about twice as wide as Latin ones, so they count twice. */
const widthOf = (character: string) => (/[\u4e00-\u9fa5]/.test(character) ? 2 : character.length);

/** Removes spaces and invisible characters from a nickname, and cuts it to the maximum width. */
export function limitNickname(text: string): string {
  let nickname = '';
  let width = 0;
  for (const { segment } of characters.segment(text.replace(INVISIBLE, ''))) {
    width += widthOf(segment);
    if (width > MAX_WIDTH) break;
    nickname += segment;
  }
  return nickname;
}
