import { INVISIBLE } from '@/ui_kit/text/isBlank';

const MAX_WIDTH = 20;

const characters = new Intl.Segmenter();

/** Half a dozen Chinese characters fill a line as a dozen Latin ones do: each counts twice. */
const widthOf = (character: string) => (/[\u4e00-\u9fa5]/.test(character) ? 2 : character.length);

/** What may stand in a nickname of a text that was typed or pasted: no spaces, and no more than fits. */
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
