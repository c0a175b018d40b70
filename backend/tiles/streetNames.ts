import type { Language } from '../formatting';
import { type Label, widthOf } from './lettering';
import { cityNames } from './names';
import { placeNames } from './placeNames';
import {
  chance,
  gridOf,
  isPark,
  type LineKind,
  lineKinds,
  type Point,
  parksPerUnit,
  riverAt,
} from './streets';

export type Naming = Omit<Label, 'colour'> & { of: 'street' | 'park' | 'quarter' | 'river' };

const firstZoom = 13;
/** From here on streets show, but only a few quarters have their names. */
const firstQuarters = 10;
/** Between two names of one street, in pixels. */
const apart = 420;
/** A name stays the same for so many units of the grid. */
const reach = 6;

/**
 * What a tile calls its streets, rivers, parks and quarters. Each name has its place on the grid, so that all tiles
 * agree, and keeps off the crossings, so that no two names meet.
 */
export function streetNames(z: number, tileX: number, tileY: number, language: Language): Naming[] {
  if (z < firstQuarters) return [];
  const grid = gridOf(z, tileX, tileY);
  const streets = (['roads', 'streets', 'lanes'] as const).flatMap((kind) => onLines(kind, grid, language));
  const lines = [...streets, ...offOthers(onRivers(grid, language), streets)];
  const names =
    z < firstZoom
      ? offOthers(greatQuarters(grid, language), cityNames(z, tileX, tileY, language).map(withRoom))
      : [...lines, ...offOthers(inCells(grid, language), lines)];
  // Half a name may reach in from the next tile.
  const margin = 70;
  const isNear = (value: number) => value > -margin && value < 256 + margin;
  return names.filter(({ x, y }) => isNear(x) && isNear(y));
}

type Grid = ReturnType<typeof gridOf>;

const nameOf = (names: Record<Language, string>[], a: number, b: number, language: Language) =>
  names[Math.floor(chance(a, b) * names.length)]![language];

function onLines(kind: LineKind, { area, at, isTown, unit }: Grid, language: Language): Naming[] {
  const { perUnit, isThere } = lineKinds[kind];
  const block = unit / perUnit;
  if (block < 256) return [];
  const gap = 1 / perUnit;
  const perBlock = Math.max(1, Math.round(block / apart));
  const every = Math.max(1, Math.round(apart / block));
  // Between two crossings of the narrowest streets that leave room for a name.
  const crossings = unit / 16 < 128 ? 4 : 16;
  const free = (t: number) => (Math.floor(t * crossings) + 0.5) / crossings;
  // Every fourth street is a road and has its name from there.
  const isWider = (line: number) => kind !== 'roads' && line % 4 === 0;
  const found: Naming[] = [];
  for (const { i, j } of blocksOf(area, perUnit)) {
    const [a, b] = [i * gap, j * gap];
    for (let n = 0; n < perBlock; n++) {
      const t = block > 4 * apart ? ((n + 0.5) / perBlock) * gap : free(((n + 0.5) / perBlock) * gap);
      const along = gap / perBlock / 8;
      if (!isWider(j) && (i + 2 * j) % every === 0 && isThere(a + gap / 3, b, isTown)) {
        const text = nameOf(placeNames[kind], j, Math.floor(a / reach) + 0.5, language);
        found.push(written('street', text, at(a + t - along, b), at(a + t + along, b)));
      }
      if (!isWider(i) && (j + 2 * i + 1) % every === 0 && isThere(a, b + gap / 3, isTown)) {
        const text = nameOf(placeNames[kind], i + 0.3, Math.floor(b / reach), language);
        found.push(written('street', text, at(a, b + t - along), at(a, b + t + along)));
      }
    }
  }
  return found;
}

function onRivers({ area, at, unit }: Grid, language: Language): Naming[] {
  const step = apart / unit;
  const found: Naming[] = [];
  for (let river = Math.floor(area.from.x / 3) - 1; river <= area.to.x / 3 + 1; river++) {
    for (let n = Math.floor(area.from.y / step); n <= area.to.y / step; n++) {
      const b = (n + 0.5) * step;
      const on = (row: number) => at(riverAt(river, row), row);
      const text = nameOf(placeNames.rivers, river, 0.7, language);
      found.push(written('river', text, on(b - step / 20), on(b + step / 20)));
    }
  }
  return found;
}

/** Names all over: in a city's middle people and places hide them, and the rest would be a pattern without words. */
function greatQuarters({ area, at, unit }: Grid, language: Language): Naming[] {
  const gap = 140 / unit;
  return blocksOf(area, 1 / gap).map(({ i, j }): Naming => {
    const { length } = placeNames.quarters;
    const { [language]: text } = placeNames.quarters[(((i + 3 * j) % length) + length) % length]!;
    return { of: 'quarter', text, size: 12, ...at((i + 0.5) * gap, (j + 0.5) * gap) };
  });
}

/** Parks in their middle, and some of the quarters between the streets. */
function inCells({ area, at, isTown, unit }: Grid, language: Language): Naming[] {
  const gap = 1 / parksPerUnit;
  return blocksOf(area, parksPerUnit).flatMap(({ i, j }): Naming[] => {
    const [a, b] = [i * gap, j * gap];
    const middle = at(a + gap / 2, b + gap / 2);
    const park = isPark(a, b);
    // In their order, so that no two of a name lie near each other.
    const names = park ? placeNames.parks : placeNames.quarters;
    const place = (park ? 1 : 0.5) * (i + 5 * j);
    const text = names[((place % names.length) + names.length) % names.length]?.[language] ?? '';
    const size = park ? 11.5 : 13;
    const isQuarter =
      i % 2 === 0 && j % 2 === 0 && unit < 5000 && isTown(a, b) && chance(a + 0.6, b - 0.4) < 0.35;
    const isWanted = park || isQuarter;
    return isWanted && widthOf(text, size) < unit * gap * (park ? 1 : 1.4)
      ? [{ of: park ? 'park' : 'quarter', text, size, ...middle }]
      : [];
  });
}

function blocksOf({ from, to }: Grid['area'], perUnit: number): { i: number; j: number }[] {
  const [left, top] = [Math.floor(from.x * perUnit) - 1, Math.floor(from.y * perUnit) - 1];
  const columns = Math.ceil(to.x * perUnit) - left + 1;
  const rows = Math.ceil(to.y * perUnit) - top + 1;
  return Array.from({ length: columns * rows }, (_, n) => ({
    i: left + (n % columns),
    j: top + Math.floor(n / columns),
  }));
}

/** A name along a stretch, never upside down. */
function written(of: Naming['of'], text: string, from: Point, to: Point): Naming {
  const turn = (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI;
  const upright = turn > 90 ? turn - 180 : turn <= -90 ? turn + 180 : turn;
  return { of, text, size: 11.5, turn: upright, x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
}

type Written = Omit<Label, 'colour'>;

/** A quarter's name right above or below a city's would read like a part of it. */
const withRoom = <Name extends Written>(name: Name): Name => ({ ...name, size: 2 * name.size });

/** Without those that would be written over one of the others. */
const offOthers = (names: Naming[], others: Written[]) =>
  names.filter((name) => !others.some((other) => touches(name, other)));

function touches(one: Written, other: Written): boolean {
  const reach = (one.size + other.size) / 2 + 4;
  const points = pointsOf(other);
  return pointsOf(one).some(({ x, y }) =>
    points.some((point) => Math.hypot(point.x - x, point.y - y) < reach),
  );
}

/** Along the middle of its letters. */
export function pointsOf({ text, size, turn = 0, x, y }: Written): Point[] {
  const half = widthOf(text, size) / 2;
  const angle = (turn * Math.PI) / 180;
  return [-1, -0.5, 0, 0.5, 1].map((part) => ({
    x: x + Math.cos(angle) * half * part,
    y: y + Math.sin(angle) * half * part,
  }));
}
