/*
 * Translates between the browser's selection and places in the field's text. Reading the selection
 * goes through `placeOf`; selecting and building ranges go through `pointAt`. Both measure the
 * field's direct child nodes with `textOf`, so places count the same characters in both
 * directions.
 */
import { textOf } from './fieldText';

/** The selection as places in the field's text; nothing while it is elsewhere. */
export function readSelection(field: HTMLElement): { start: number; end: number } | undefined {
  const selection = document.getSelection();
  if (!selection?.rangeCount) return undefined;
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
  if (!field.contains(startContainer) || !field.contains(endContainer)) return undefined;
  return {
    start: placeOf(field, startContainer, startOffset),
    end: placeOf(field, endContainer, endOffset),
  };
}

export function select(field: HTMLElement, start: number, end: number): void {
  document.getSelection()?.setBaseAndExtent(...pointAt(field, start), ...pointAt(field, end));
}

export function rangeOf(field: HTMLElement, start: number, end: number): Range {
  const range = new Range();
  range.setStart(...pointAt(field, start));
  range.setEnd(...pointAt(field, end));
  return range;
}

function placeOf(field: HTMLElement, node: Node, offset: number): number {
  const parts = [...field.childNodes];
  // If the field itself is the container, the DOM offset counts child nodes, not characters.
  const before = parts.slice(0, node === field ? offset : parts.indexOf(node as ChildNode));
  const length = before.reduce((sum, part) => sum + textOf(part).length, 0);
  return node instanceof Text ? length + offset : length;
}

function pointAt(field: HTMLElement, place: number): [Node, number] {
  let left = place;
  for (const [index, part] of [...field.childNodes].entries()) {
    const { length } = textOf(part);
    // A place between two nodes belongs to the earlier text node: with "ab" and "cd", place 2 is
    // offset 2 in "ab".
    if (part instanceof Text && left <= length) return [part, left];
    if (left === 0) return [field, index];
    left -= length;
  }
  return [field, field.childNodes.length];
}
