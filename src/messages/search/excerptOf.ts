import { parseRichText } from '@/ui_kit/richtext/parseRichText';

/** So much of the text stands before the word, that both are seen. */
const BEFORE = 12;

const words = new Intl.Segmenter(undefined, { granularity: 'word' });

/** What was said around a keyword: from the start or, where that lies far off, from a whole word on. */
export function excerptOf(text: string, keyword: string): string {
  const units = parseRichText(text, { links: true }).flatMap((piece) =>
    piece.kind === 'sticker' ? piece.text : [...words.segment(piece.text)].map(({ segment }) => segment),
  );
  const whole = units.join('');
  const place = whole.toLowerCase().indexOf(keyword.toLowerCase());
  if (place <= BEFORE * 1.5) return whole;
  let start = 0;
  for (const unit of units) {
    if (start + unit.length > place - BEFORE) break;
    start += unit.length;
  }
  return `…${whole.slice(start).trimStart()}`;
}
