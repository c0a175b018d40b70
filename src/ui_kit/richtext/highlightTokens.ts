import { rangeOf } from './fieldSelection';
import type { Token } from './findTokens';

const highlightsByField = new WeakMap<HTMLElement, { highlight: Highlight; range: Range }[]>();

/**
 * Colors mentions and topics with the CSS Highlight API. Wrapping them in elements would cancel the word that
 * the keyboard is composing.
 */
export function highlightTokens(field: HTMLElement, tokens: readonly Token[]): void {
  for (const { highlight, range } of highlightsByField.get(field) ?? []) highlight.delete(range);
  const highlights = tokens
    .filter(({ kind }) => kind !== 'sticker')
    .map(({ kind, start, end }) => ({
      highlight: sharedHighlight(`input-${kind}`),
      range: rangeOf(field, start, end),
    }));
  for (const { highlight, range } of highlights) highlight.add(range);
  highlightsByField.set(field, highlights);
}

/** All fields in the document share one highlight for each kind of token. */
function sharedHighlight(name: string): Highlight {
  const highlight = CSS.highlights.get(name) ?? new Highlight();
  CSS.highlights.set(name, highlight);
  return highlight;
}
