import type { Language } from '../formatting';
import { cities, isInChina } from '../places/regions';
import { type Label, textWidth } from './drawLabel';
import { TILE_PIXELS, type TilePosition } from './tile';

type Name = Pick<Label, 'text' | 'x' | 'y'> & { width: number };

const FONT_SIZE = 13;
/** Hong Kong, Macau and Singapore. */
const cityStates = ['344', '446', '702'];
const byZoom = new Map<string, Name[]>();

/** The names of cities on a tile. A name that crosses the edge appears on both tiles. */
export function cityNames(tile: TilePosition, language: Language): Omit<Label, 'color'>[] {
  const { z } = tile;
  if (z < 4 || z > 12) return [];
  const key = `${z} ${language}`;
  const names = byZoom.get(key) ?? chooseNames(z, language);
  byZoom.set(key, names);
  return names
    .map(({ text, x, y }) => ({
      text,
      size: FONT_SIZE,
      x: x - tile.x * TILE_PIXELS,
      y: y - tile.y * TILE_PIXELS,
    }))
    .filter(({ x, y }) => x > -100 && x < TILE_PIXELS + 100 && y > -30 && y < TILE_PIXELS + 30);
}

/** If two names would overlap, chooses the larger city. The other name appears at a higher zoom level. */
function chooseNames(z: number, language: Language): Name[] {
  const mapSize = TILE_PIXELS * 2 ** z;
  const chosen: Name[] = [];
  for (const { lat, lng, name, english, region, adminCode } of cities) {
    // For some cities, the table contains only the name of their country, which must not appear as a city.
    const hasOwnName = name !== region || isInChina(adminCode) || cityStates.includes(adminCode);
    const text = language === 'zh' ? name : english;
    const width = textWidth(text, FONT_SIZE);
    const x = ((lng + 180) / 360) * mapSize;
    const y = ((1 - Math.asinh(Math.tan((lat * Math.PI) / 180)) / Math.PI) / 2) * mapSize;
    const touches = (other: Name) =>
      Math.abs(other.x - x) < (other.width + width) / 2 + 30 && Math.abs(other.y - y) < FONT_SIZE * 3;
    if (hasOwnName && !chosen.some((other) => other.text === text || touches(other))) {
      chosen.push({ text, x, y, width });
    }
  }
  return chosen;
}
