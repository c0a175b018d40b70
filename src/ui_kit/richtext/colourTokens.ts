import { rangeOf } from './fieldCaret';
import type { Token } from './inputTokens';

const coloured = new WeakMap<HTMLElement, { highlight: Highlight; range: Range }[]>();

/** Colours names and tags without touching the document, so that no input method is disturbed. */
export function colourTokens(field: HTMLElement, tokens: readonly Token[]): void {
  for (const { highlight, range } of coloured.get(field) ?? []) highlight.delete(range);
  const words = tokens.filter(({ kind }) => kind !== 'sticker');
  const now = words.map(({ kind, start, end }) => ({
    highlight: highlightOf(`input-${kind}`),
    range: rangeOf(field, start, end),
  }));
  for (const { highlight, range } of now) highlight.add(range);
  coloured.set(field, now);
}

/** The document has one of each, whatever the number of its fields. */
function highlightOf(name: string): Highlight {
  const highlight = CSS.highlights.get(name) ?? new Highlight();
  CSS.highlights.set(name, highlight);
  return highlight;
}
