import type { Language } from '../formatting';
import { cityNames } from './cityNames';
import { type Label, textWidth } from './drawLabel';
import { placeNames } from './placeNames';
import {
  chance,
  gridOf,
  isPark,
  type LineKind,
  lineKinds,
  type Point,
  parksPerUnit,
  RIVER_DISTANCE,
  riverAt,
} from './streets';

export type PlaceLabel = Omit<Label, 'colour'> & { kind: 'street' | 'park' | 'quarter' | 'river' };

const STREET_NAMES_ZOOM = 13;
/** From this zoom level on, quarters have names. */
const QUARTERS_ZOOM = 10;
/** Distance between two labels of the same street, in pixels. */
const NAME_DISTANCE = 420;
/** A street keeps its name for this many units of the grid. */
const UNITS_PER_NAME = 6;

/**
 * The names of streets, rivers, parks and quarters on a tile. Their positions depend only on the grid, so that
 * neighbouring tiles match. They avoid crossings, so that they don't overlap.
 */
export function streetNames(z: number, tileX: number, tileY: number, language: Language): PlaceLabel[] {
  if (z < QUARTERS_ZOOM) return [];
  const grid = gridOf(z, tileX, tileY);
  const streets = (['roads', 'streets', 'lanes'] as const).flatMap((kind) =>
    streetLabels(kind, grid, language),
  );
  const lines = [...streets, ...withoutOverlaps(riverLabels(grid, language), streets)];
  const names =
    z < STREET_NAMES_ZOOM
      ? withoutOverlaps(quarterLabels(grid, language), cityNames(z, tileX, tileY, language).map(withMargin))
      : [...lines, ...withoutOverlaps(parkAndQuarterLabels(grid, language), lines)];
  // Names from neighbouring tiles can reach into this one.
  const margin = 70;
  const isNear = (value: number) => value > -margin && value < 256 + margin;
  return names.filter(({ x, y }) => isNear(x) && isNear(y));
}

type Grid = ReturnType<typeof gridOf>;

const nameOf = (names: Record<Language, string>[], a: number, b: number, language: Language) =>
  names[Math.floor(chance(a, b) * names.length)]![language];

function streetLabels(
  kind: LineKind,
  { area, at, isTown, pixelsPerUnit }: Grid,
  language: Language,
): PlaceLabel[] {
  const { perUnit, exists } = lineKinds[kind];
  // A block is the stretch of a street between two crossings, here in units of the grid.
  const block = 1 / perUnit;
  const blockPixels = block * pixelsPerUnit;
  if (blockPixels < 256) return [];
  const labelsPerBlock = Math.max(1, Math.round(blockPixels / NAME_DISTANCE));
  const blocksPerLabel = Math.max(1, Math.round(NAME_DISTANCE / blockPixels));
  // Labels are centred between two lanes if there is enough room for a name, and otherwise between two streets.
  const crossingsPerUnit = pixelsPerUnit / 16 < 128 ? 4 : 16;
  const betweenCrossings = (position: number) =>
    (Math.floor(position * crossingsPerUnit) + 0.5) / crossingsPerUnit;
  // Every fourth street is also a road, which has its own labels.
  const isWider = (line: number) => kind !== 'roads' && line % 4 === 0;
  const labels: PlaceLabel[] = [];
  for (const { i, j } of blocksOf(area, perUnit)) {
    const [a, b] = [i * block, j * block];
    const hasRowLabel = !isWider(j) && (i + 2 * j) % blocksPerLabel === 0 && exists(a + block / 3, b, isTown);
    const hasColumnLabel =
      !isWider(i) && (j + 2 * i + 1) % blocksPerLabel === 0 && exists(a, b + block / 3, isTown);
    for (let n = 0; n < labelsPerBlock; n++) {
      const position = ((n + 0.5) / labelsPerBlock) * block;
      const centre = blockPixels > 4 * NAME_DISTANCE ? position : betweenCrossings(position);
      const [start, end] = [centre - block / labelsPerBlock / 8, centre + block / labelsPerBlock / 8];
      if (hasRowLabel) {
        const text = nameOf(placeNames[kind], j, Math.floor(a / UNITS_PER_NAME) + 0.5, language);
        labels.push(labelAlong('street', text, at(a + start, b), at(a + end, b)));
      }
      if (hasColumnLabel) {
        const text = nameOf(placeNames[kind], i + 0.3, Math.floor(b / UNITS_PER_NAME), language);
        labels.push(labelAlong('street', text, at(a, b + start), at(a, b + end)));
      }
    }
  }
  return labels;
}

function riverLabels({ area, at, pixelsPerUnit }: Grid, language: Language): PlaceLabel[] {
  const step = NAME_DISTANCE / pixelsPerUnit;
  const labels: PlaceLabel[] = [];
  for (
    let river = Math.floor(area.from.x / RIVER_DISTANCE) - 1;
    river <= area.to.x / RIVER_DISTANCE + 1;
    river++
  ) {
    for (let n = Math.floor(area.from.y / step); n <= area.to.y / step; n++) {
      const b = (n + 0.5) * step;
      const on = (row: number) => at(riverAt(river, row), row);
      const text = nameOf(placeNames.rivers, river, 0.7, language);
      labels.push(labelAlong('river', text, on(b - step / 20), on(b + step / 20)));
    }
  }
  return labels;
}

/** Labels at regular distances, also in the outskirts: markers of users and places hide the city's centre. */
function quarterLabels({ area, at, pixelsPerUnit }: Grid, language: Language): PlaceLabel[] {
  const gap = 140 / pixelsPerUnit;
  return blocksOf(area, 1 / gap).map(({ i, j }): PlaceLabel => {
    const { [language]: text } = nthName(placeNames.quarters, i + 3 * j)!;
    return { kind: 'quarter', text, size: 12, ...at((i + 0.5) * gap, (j + 0.5) * gap) };
  });
}

/** Labels of parks, and of some quarters between the streets. */
function parkAndQuarterLabels({ area, at, isTown, pixelsPerUnit }: Grid, language: Language): PlaceLabel[] {
  const gap = 1 / parksPerUnit;
  return blocksOf(area, parksPerUnit).flatMap(({ i, j }): PlaceLabel[] => {
    const [a, b] = [i * gap, j * gap];
    const middle = at(a + gap / 2, b + gap / 2);
    const park = isPark(a, b);
    // Names are used in a fixed order, so that the same name doesn't appear twice in an area.
    const name = park ? nthName(placeNames.parks, i + 5 * j) : nthName(placeNames.quarters, (i + 5 * j) / 2);
    const text = name?.[language] ?? '';
    const size = park ? 11.5 : 13;
    const isQuarter =
      i % 2 === 0 && j % 2 === 0 && pixelsPerUnit < 5000 && isTown(a, b) && chance(a + 0.6, b - 0.4) < 0.35;
    const isWanted = park || isQuarter;
    return isWanted && textWidth(text, size) < pixelsPerUnit * gap * (park ? 1 : 1.4)
      ? [{ kind: park ? 'park' : 'quarter', text, size, ...middle }]
      : [];
  });
}

/** The name with this index. The names repeat in both directions. */
const nthName = <Name>(names: Name[], index: number): Name | undefined =>
  names[((index % names.length) + names.length) % names.length];

function blocksOf({ from, to }: Grid['area'], perUnit: number): { i: number; j: number }[] {
  const [left, top] = [Math.floor(from.x * perUnit) - 1, Math.floor(from.y * perUnit) - 1];
  const columns = Math.ceil(to.x * perUnit) - left + 1;
  const rows = Math.ceil(to.y * perUnit) - top + 1;
  return Array.from({ length: columns * rows }, (_, n) => ({
    i: left + (n % columns),
    j: top + Math.floor(n / columns),
  }));
}

/** A label between two points, never upside down. */
function labelAlong(kind: PlaceLabel['kind'], text: string, from: Point, to: Point): PlaceLabel {
  const turn = (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI;
  const upright = turn > 90 ? turn - 180 : turn <= -90 ? turn + 180 : turn;
  return { kind, text, size: 11.5, rotation: upright, x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
}

type UncolouredLabel = Omit<Label, 'colour'>;

/** Keeps a distance to city names. A quarter's name directly below a city's name would look like a part of it. */
const withMargin = <Name extends UncolouredLabel>(name: Name): Name => ({ ...name, size: 2 * name.size });

/** Removes labels that would overlap others. */
const withoutOverlaps = (names: PlaceLabel[], others: UncolouredLabel[]) =>
  names.filter((name) => !others.some((other) => touches(name, other)));

function touches(one: UncolouredLabel, other: UncolouredLabel): boolean {
  const reach = (one.size + other.size) / 2 + 4;
  const points = pointsOf(other);
  return pointsOf(one).some(({ x, y }) =>
    points.some((point) => Math.hypot(point.x - x, point.y - y) < reach),
  );
}

/** Some points along the centre line of a label. */
export function pointsOf({ text, size, rotation = 0, x, y }: UncolouredLabel): Point[] {
  const half = textWidth(text, size) / 2;
  const angle = (rotation * Math.PI) / 180;
  return [-1, -0.5, 0, 0.5, 1].map((part) => ({
    x: x + Math.cos(angle) * half * part,
    y: y + Math.sin(angle) * half * part,
  }));
}
