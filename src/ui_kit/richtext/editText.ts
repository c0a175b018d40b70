import { truncateText } from '../text/truncateText';
import { findTokens, type Token } from './inputTokens';

/** A text while it is typed: the selection is empty where the caret stands. */
export interface Draft {
  text: string;
  start: number;
  end: number;
}

export interface Change {
  from: number;
  to: number;
  insert: string;
}

const graphemes = new Intl.Segmenter();

/** What was done to a text, seen from what became of it: every edit ends at the caret it leaves. */
export function changeBetween(before: string, after: string, caret: number): Change {
  const to = before.length - (after.length - caret);
  let from = 0;
  while (from < Math.min(to, caret) && before[from] === after[from]) from++;
  return { from, to, insert: after.slice(from, caret) };
}

/** Applies a change. Tokens that it cuts into go as a whole; what has no room any more isn't inserted: then it `isCut`. */
export function applyChange(
  text: string,
  tokens: readonly Token[],
  change: Change,
  maxLength: number,
): Draft & { isCut: boolean } {
  let { from, to } = change;
  if (to > from) {
    const cut = tokens.filter(({ start, end }) => start < change.to && end > change.from);
    from = Math.min(from, ...cut.map(({ start }) => start));
    to = Math.max(to, ...cut.map(({ end }) => end));
  }
  const room = maxLength - (text.length - (to - from));
  const insert = wholeStart(change.insert, room);
  const caret = from + insert.length;
  const isCut = insert.length < change.insert.length;
  return { text: text.slice(0, from) + insert + text.slice(to), start: caret, end: caret, isCut };
}

/** What the backspace key takes away: the selection, or what the eye sees as one character before the caret. */
export function backspace({ text, start, end }: Draft): Change {
  if (start < end) return { from: start, to: end, insert: '' };
  const last = [...graphemes.segment(text.slice(0, start))].at(-1);
  return { from: last?.index ?? 0, to: start, insert: '' };
}

/** As much of a text's start as fits without cutting a character or an emoji's code in two. */
function wholeStart(text: string, length: number): string {
  const { length: end } = truncateText(text, length);
  if (end === text.length) return text;
  const cut = findTokens(text, {}, ['sticker']).find((token) => token.start < end && token.end > end);
  return text.slice(0, cut?.start ?? end);
}
