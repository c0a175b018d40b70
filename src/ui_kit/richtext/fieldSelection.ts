import { nodeText } from './fieldText';

/** Returns the selection as offsets in the field's text, or undefined if it is outside the field. */
export function readSelection(field: HTMLElement): { start: number; end: number } | undefined {
  const selection = document.getSelection();
  if (!selection?.rangeCount) return undefined;
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
  if (!field.contains(startContainer) || !field.contains(endContainer)) return undefined;
  return {
    start: textOffset(field, startContainer, startOffset),
    end: textOffset(field, endContainer, endOffset),
  };
}

export function select(field: HTMLElement, start: number, end: number): void {
  document.getSelection()?.setBaseAndExtent(...domPosition(field, start), ...domPosition(field, end));
}

export function rangeOf(field: HTMLElement, start: number, end: number): Range {
  const range = new Range();
  range.setStart(...domPosition(field, start));
  range.setEnd(...domPosition(field, end));
  return range;
}

/** Converts a position in the DOM to an offset in the field's text. */
function textOffset(field: HTMLElement, node: Node, offset: number): number {
  const children = [...field.childNodes];
  const before = children.slice(0, node === field ? offset : children.indexOf(node as ChildNode));
  const length = before.reduce((sum, child) => sum + nodeText(child).length, 0);
  return node instanceof Text ? length + offset : length;
}

/** Converts an offset in the field's text to a position in the DOM. */
function domPosition(field: HTMLElement, offset: number): [node: Node, offset: number] {
  let remaining = offset;
  for (const [index, child] of [...field.childNodes].entries()) {
    const { length } = nodeText(child);
    if (child instanceof Text && remaining <= length) return [child, remaining];
    if (remaining === 0) return [field, index];
    remaining -= length;
  }
  return [field, field.childNodes.length];
}
