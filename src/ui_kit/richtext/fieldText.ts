import { assetUrl } from '../images/assets';
import type { Token } from './inputTokens';
import styles from './RichInput.module.css';
import { stickerOfCode } from './stickers';

/**
 * The text of an editable element: text as text, stickers as pictures that stand for their code, and where a last
 * line is empty, a break that keeps it open.
 */
function textOf(node: Node): string {
  if (node instanceof Text) return node.data;
  if (node instanceof HTMLImageElement) return node.dataset.code ?? '';
  return node instanceof HTMLBRElement && node.nextSibling ? '\n' : (node.textContent ?? '');
}

export const readText = (field: HTMLElement) => [...field.childNodes].map(textOf).join('');

/** Whether the element shows a text the way it would be drawn: if so, nothing needs to touch it. */
export function shows(field: HTMLElement, text: string, tokens: readonly Token[]): boolean {
  const pictures = [...field.querySelectorAll('img')].map((picture) => picture.dataset.code);
  const stickers = tokens.filter(({ kind }) => kind === 'sticker').map((token) => token.text);
  const hasLastLine = !text.endsWith('\n') || field.lastChild instanceof HTMLBRElement;
  return readText(field) === text && hasLastLine && pictures.join() === stickers.join();
}

export function drawText(field: HTMLElement, text: string, tokens: readonly Token[]): void {
  const nodes: Node[] = [];
  let done = 0;
  for (const { kind, start, end, text: code } of tokens) {
    if (kind !== 'sticker') continue;
    if (start > done) nodes.push(new Text(text.slice(done, start)));
    nodes.push(drawSticker(code));
    done = end;
  }
  if (done < text.length) nodes.push(new Text(text.slice(done)));
  if (text.endsWith('\n')) nodes.push(document.createElement('br'));
  field.replaceChildren(...nodes);
}

function drawSticker(code: string): HTMLImageElement {
  const sticker = stickerOfCode(code)!;
  const picture = new Image();
  picture.className = styles.sticker!;
  picture.src = assetUrl(sticker.picture);
  picture.alt = `[${sticker.name}]`;
  picture.dataset.code = code;
  picture.draggable = false;
  return picture;
}

/** Where a point of the document lies in the text. */
export function offsetOf(field: HTMLElement, node: Node, offset: number): number {
  const children = [...field.childNodes];
  const before =
    node === field ? children.slice(0, offset) : children.slice(0, children.indexOf(node as ChildNode));
  const length = before.reduce((sum, child) => sum + textOf(child).length, 0);
  return node instanceof Text ? length + offset : length;
}

/** Where in the document a place of the text lies. */
export function pointAt(field: HTMLElement, offset: number): [Node, number] {
  let left = offset;
  for (const [index, child] of [...field.childNodes].entries()) {
    const { length } = textOf(child);
    if (child instanceof Text && left <= length) return [child, left];
    if (left === 0) return [field, index];
    left -= length;
  }
  return [field, field.childNodes.length];
}
