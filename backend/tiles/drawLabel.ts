import { readFileSync } from 'node:fs';

type Glyph = [width: number, path: string];

const glyphs = JSON.parse(readFileSync(new URL('./glyphs.json', import.meta.url), 'utf8')) as Record<
  string,
  Glyph
>;

/** Returns the shape of a letter. Letters with rare accents are drawn without the accent. */
const glyphOf = (letter: string): Glyph => glyphs[letter] ?? glyphs[letter.normalize('NFD')[0]!] ?? [28, ''];

export interface Label {
  text: string;
  /** Center of the text, in pixels. */
  x: number;
  y: number;
  /** In degrees. */
  rotation?: number;
  size: number;
  color: string;
}

export const textWidth = (text: string, size: number) =>
  ([...text].reduce((width, letter) => width + glyphOf(letter)[0], 0) * size) / 100;

/**
 * Draws a label as SVG. The outline has the color of the land, so that the label stays readable on streets.
 */
export function drawLabel({ text, x, y, rotation = 0, size, color }: Label, halo: string): string {
  let left = -textWidth(text, 50);
  const letters = [...text].map((letter) => {
    const [advance, path] = glyphOf(letter);
    left += advance;
    return path && `<path transform="translate(${(left - advance).toFixed(1)} 35)" d="${path}"/>`;
  });
  const place = `translate(${x.toFixed(1)} ${y.toFixed(1)}) rotate(${rotation.toFixed(1)}) scale(${size / 100})`;
  const shapes = letters.join('');
  return `<g transform="${place}"><g stroke="${halo}" stroke-width="26">${shapes}</g><g fill="${color}">${shapes}</g></g>`;
}
