import { readFileSync } from 'node:fs';

const GRID = 256;

/**
 * Draws a Phosphor icon of the given size around a point. Two-tone icons need two colors, for lines and for
 * areas.
 */
export function glyph(name, size, x, y, color) {
  const [lines, areas] = [color].flat();
  const weight = name.match(/-(bold|fill|duotone)$/)?.[1] ?? 'regular';
  const file = new URL(import.meta.resolve(`@phosphor-icons/core/${weight}/${name}.svg`));
  const paths = readFileSync(file, 'utf8')
    .match(/<path.*(?=<\/svg>)/)[0]
    .replace(' opacity="0.2"', ` fill="${areas}"`);
  const corner = [x, y].map((middle) => round(middle - size / 2)).join(' ');
  return `<g fill="${lines}" transform="translate(${corner}) scale(${round(size / GRID)})">${paths}</g>`;
}

const round = (value) => Number(value.toFixed(5));
