import { readFileSync } from 'node:fs';
import { cities } from '../regions';

type Glyph = [width: number, path: string];

const glyphs = JSON.parse(readFileSync(new URL('./glyphs.json', import.meta.url), 'utf8')) as Record<
  string,
  Glyph
>;

interface Name {
  text: string;
  /** Middle of the name, in pixels of the whole world at its zoom level. */
  x: number;
  y: number;
  width: number;
}

const size = 13;
const pixels = 256;
const byZoom = new Map<number, Name[]>();

/** The names that a tile shows, as SVG. One that reaches over the edge is on both tiles. */
export function drawNames(z: number, tileX: number, tileY: number, colour: string, halo: string): string {
  if (z < 4 || z > 13) return '';
  const names = byZoom.get(z) ?? chooseNames(z);
  byZoom.set(z, names);
  return names
    .map((name) => ({ ...name, x: name.x - tileX * pixels, y: name.y - tileY * pixels }))
    .filter(({ x, y }) => x > -100 && x < pixels + 100 && y > -20 && y < pixels + 20)
    .map(({ text, x, y, width }) => {
      let left = 0;
      const letters = [...text].map((letter) => {
        const [advance, path] = glyphs[letter] ?? [50, ''];
        left += advance;
        return `<path transform="translate(${left - advance})" d="${path}"/>`;
      });
      const place = `translate(${(x - width / 2).toFixed(1)} ${(y + size / 3).toFixed(1)}) scale(${size / 100})`;
      const shapes = letters.join('');
      return `<g transform="${place}"><g stroke="${halo}" stroke-width="26">${shapes}</g><g fill="${colour}">${shapes}</g></g>`;
    })
    .join('');
}

/** Greatest cities first; a name that would touch another is left out until there is room further in. */
function chooseNames(z: number): Name[] {
  const world = pixels * 2 ** z;
  const chosen: Name[] = [];
  for (const { lat, lng, name, region, adminCode } of cities) {
    // Rows that only tell which country a position lies in carry its name.
    const isPlace =
      name !== region || adminCode.endsWith('0000') || ['344', '446', '702'].includes(adminCode);
    const width = [...name].length * size;
    const x = ((lng + 180) / 360) * world;
    const y = ((1 - Math.asinh(Math.tan((lat * Math.PI) / 180)) / Math.PI) / 2) * world;
    const touches = (other: Name) =>
      Math.abs(other.x - x) < (other.width + width) / 2 + 30 && Math.abs(other.y - y) < size * 3;
    if (isPlace && !chosen.some((other) => other.text === name || touches(other))) {
      chosen.push({ text: name, x, y, width });
    }
  }
  return chosen;
}
