import { pointAt } from './fieldText';
import type { Token } from './inputTokens';

const kinds = ['mention', 'topic'] as const;
const ranges = new WeakMap<HTMLElement, { highlight: Highlight; range: Range }[]>();

/** Colours names and tags without touching the document, so that no input method is disturbed. */
export function colourTokens(field: HTMLElement, tokens: readonly Token[]): void {
  for (const { highlight, range } of ranges.get(field) ?? []) highlight.delete(range);
  const drawn = tokens.flatMap(({ kind, start, end }) => {
    if (kind === 'sticker') return [];
    const range = new Range();
    range.setStart(...pointAt(field, start));
    range.setEnd(...pointAt(field, end));
    const highlight = highlightOf(kind);
    highlight.add(range);
    return [{ highlight, range }];
  });
  ranges.set(field, drawn);
}

function highlightOf(kind: (typeof kinds)[number]): Highlight {
  const name = `input-${kind}`;
  const found = CSS.highlights.get(name) ?? new Highlight();
  CSS.highlights.set(name, found);
  return found;
}
