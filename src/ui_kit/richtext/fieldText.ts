import { assetUrl } from '../images/assets';
import type { Token } from './inputTokens';
import styles from './RichInput.module.css';
import { stickerLabel, stickerOfCode } from './stickers';

/**
 * What a part of an editable element stands for: text for itself, a picture for its sticker's code, and a break for
 * a new line, but for the last one, which only keeps an empty line open.
 */
export function textOf(node: Node): string {
  if (node instanceof HTMLImageElement) return node.dataset.code ?? '';
  if (node instanceof HTMLBRElement) return node.nextSibling ? '\n' : '';
  return node.textContent ?? '';
}

export const readText = (field: HTMLElement) => [...field.childNodes].map(textOf).join('');

/** Whether the element shows a text the way it would be drawn: if so, nothing needs to touch it. */
export function shows(field: HTMLElement, text: string, tokens: readonly Token[]): boolean {
  const pictures = [...field.querySelectorAll('img')].map((picture) => picture.dataset.code);
  const stickers = tokens.filter(({ kind }) => kind === 'sticker').map((token) => token.text);
  const lastLineOpen = !text.endsWith('\n') || field.lastChild instanceof HTMLBRElement;
  return readText(field) === text && lastLineOpen && pictures.join() === stickers.join();
}

export function drawText(field: HTMLElement, text: string, tokens: readonly Token[]): void {
  const nodes: (string | Node)[] = [];
  let done = 0;
  for (const { kind, start, end, text: code } of tokens) {
    if (kind !== 'sticker') continue;
    nodes.push(text.slice(done, start), drawSticker(code));
    done = end;
  }
  nodes.push(text.slice(done));
  if (text.endsWith('\n')) nodes.push(document.createElement('br'));
  field.replaceChildren(...nodes.filter((node) => node !== ''));
}

function drawSticker(code: string): HTMLImageElement {
  const sticker = stickerOfCode(code)!;
  const picture = new Image();
  picture.className = styles.sticker!;
  picture.src = assetUrl(sticker.picture);
  picture.alt = `[${stickerLabel(sticker)}]`;
  picture.dataset.code = code;
  picture.draggable = false;
  return picture;
}
