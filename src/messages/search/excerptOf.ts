import { foldLetters } from '@/app/texts/foldLetters';
import { parseRichText } from '@/ui_kit/richtext/parseRichText';

/** The excerpt starts about this many characters before the keyword. */
const CONTEXT_LENGTH = 12;

const words = new Intl.Segmenter(undefined, { granularity: 'word' });

/**
 * Shortens the beginning of a text so that the keyword fits on the line. Never cuts a word or a sticker code.
 */
export function excerptOf(text: string, keyword: string): string {
  const units = parseRichText(text, { links: true }).flatMap((piece) =>
    piece.kind === 'sticker' ? piece.text : [...words.segment(piece.text)].map(({ segment }) => segment),
  );
  const whole = units.join('');
  const keywordStart = foldLetters(whole).indexOf(foldLetters(keyword));
  if (keywordStart <= CONTEXT_LENGTH * 1.5) return whole;
  let start = 0;
  for (const unit of units) {
    if (start + unit.length > keywordStart - CONTEXT_LENGTH) break;
    start += unit.length;
  }
  return `…${whole.slice(start).trimStart()}`;
}
