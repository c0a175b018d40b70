import { assetUrl } from '../images/assets';
import type { Token } from './findTokens';
import styles from './RichInput.module.css';
import { stickerLabel, stickerOfCode } from './stickers';

/**
 * Returns the text that a child node of the field stands for. A sticker's picture stands for the sticker's
 * code. A `<br>` stands for a line break, except at the end of the field, where it only makes the empty last
 * line visible.
 */
export function nodeText(node: Node): string {
  if (node instanceof HTMLImageElement) return node.dataset.code ?? '';
  if (node instanceof HTMLBRElement) return node.nextSibling ? '\n' : '';
  return node.textContent ?? '';
}

export const readText = (field: HTMLElement) => [...field.childNodes].map(nodeText).join('');

/** Whether the field's content already matches what `renderText` would render. */
export function isUpToDate(field: HTMLElement, text: string, tokens: readonly Token[]): boolean {
  const shownStickers = [...field.querySelectorAll('img')].map((picture) => picture.dataset.code);
  const stickers = tokens.filter(({ kind }) => kind === 'sticker').map((token) => token.text);
  const showsLastLine = !text.endsWith('\n') || field.lastChild instanceof HTMLBRElement;
  return readText(field) === text && showsLastLine && shownStickers.join() === stickers.join();
}

export function renderText(field: HTMLElement, text: string, tokens: readonly Token[]): void {
  const nodes: (string | Node)[] = [];
  let renderedEnd = 0;
  for (const { kind, start, end, text: code } of tokens) {
    if (kind !== 'sticker') continue;
    nodes.push(text.slice(renderedEnd, start), createPicture(code));
    renderedEnd = end;
  }
  nodes.push(text.slice(renderedEnd));
  if (text.endsWith('\n')) nodes.push(document.createElement('br'));
  field.replaceChildren(...nodes.filter((node) => node !== ''));
}

function createPicture(code: string): HTMLImageElement {
  const sticker = stickerOfCode(code)!;
  const picture = new Image();
  picture.className = styles.sticker!;
  picture.src = assetUrl(sticker.picture);
  picture.alt = `[${stickerLabel(sticker)}]`;
  picture.dataset.code = code;
  picture.draggable = false;
  return picture;
}
