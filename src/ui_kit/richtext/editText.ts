import { truncateText } from '../text/truncateText';
import { findTokens, type Token } from './findTokens';

/** The text of an input with its selection. The selection is empty if `start` equals `end`. */
export interface Snapshot {
  text: string;
  start: number;
  end: number;
}

/** Replaces the text between `from` and `to` with `insert`. */
export interface Change {
  from: number;
  to: number;
  insert: string;
}

const graphemes = new Intl.Segmenter();

/** Computes what an edit changed. The caret is always at the end of the changed part. */
export function changeBetween(before: string, after: string, caret: number): Change {
  const to = before.length - (after.length - caret);
  let from = 0;
  while (from < Math.min(to, caret) && before[from] === after[from]) from++;
  return { from, to, insert: after.slice(from, caret) };
}

/**
 * Applies a change to the text. If the change deletes a part of a token, the whole token is deleted. If the
 * result would exceed `maxLength`, the inserted text is truncated and `isTruncated` is true.
 */
export function applyChange(
  text: string,
  tokens: readonly Token[],
  change: Change,
  maxLength: number,
): Snapshot & { isTruncated: boolean } {
  let { from, to } = change;
  if (to > from) {
    const deleted = tokens.filter(({ start, end }) => start < change.to && end > change.from);
    from = Math.min(from, ...deleted.map(({ start }) => start));
    to = Math.max(to, ...deleted.map(({ end }) => end));
  }
  const room = maxLength - (text.length - (to - from));
  const insert = truncateBetweenStickers(change.insert, room);
  const caret = from + insert.length;
  const isTruncated = insert.length < change.insert.length;
  return { text: text.slice(0, from) + insert + text.slice(to), start: caret, end: caret, isTruncated };
}

/**
 * Returns the change for the backspace key, which deletes the selection or the character before the caret.
 */
export function backspace({ text, start, end }: Snapshot): Change {
  if (start < end) return { from: start, to: end, insert: '' };
  const last = [...graphemes.segment(text.slice(0, start))].at(-1);
  return { from: last?.index ?? 0, to: start, insert: '' };
}

/** Truncates text without cutting a character or a sticker code in two. */
function truncateBetweenStickers(text: string, maxLength: number): string {
  const truncated = truncateText(text, maxLength);
  const { length } = truncated;
  const stickers = length < text.length ? findTokens(text, {}, ['sticker']) : [];
  const cutSticker = stickers.find(({ start, end }) => start < length && end > length);
  return truncated.slice(0, cutSticker?.start);
}
