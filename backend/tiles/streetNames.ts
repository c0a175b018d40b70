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
const PARK_NAME_SIZE = 11.5;
const QUARTER_NAME_SIZE = 13;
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

/** A name that is always the same for these two numbers. */
const nameFor = (names: Record<Language, string>[], one: number, other: number, language: Language) =>
  names[Math.floor(chance(one, other) * names.length)]![language];

function streetLabels(
  kind: LineKind,
  { area, toPixels, isTown, pixelsPerUnit }: Grid,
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
  for (const { column, row } of blocksOf(area, perUnit)) {
    const [gridX, gridY] = [column * block, row * block];
    const hasRowLabel =
      !isWider(row) && (column + 2 * row) % blocksPerLabel === 0 && exists(gridX + block / 3, gridY, isTown);
    const hasColumnLabel =
      !isWider(column) &&
      (row + 2 * column + 1) % blocksPerLabel === 0 &&
      exists(gridX, gridY + block / 3, isTown);
    for (let n = 0; n < labelsPerBlock; n++) {
      const position = ((n + 0.5) / labelsPerBlock) * block;
      const centre = blockPixels > 4 * NAME_DISTANCE ? position : betweenCrossings(position);
      const [start, end] = [centre - block / labelsPerBlock / 8, centre + block / labelsPerBlock / 8];
      if (hasRowLabel) {
        const text = nameFor(placeNames[kind], row, Math.floor(gridX / UNITS_PER_NAME) + 0.5, language);
        labels.push(labelAlong('street', text, toPixels(gridX + start, gridY), toPixels(gridX + end, gridY)));
      }
      if (hasColumnLabel) {
        const text = nameFor(placeNames[kind], column + 0.3, Math.floor(gridY / UNITS_PER_NAME), language);
        labels.push(labelAlong('street', text, toPixels(gridX, gridY + start), toPixels(gridX, gridY + end)));
      }
    }
  }
  return labels;
}

function riverLabels({ area, toPixels, pixelsPerUnit }: Grid, language: Language): PlaceLabel[] {
  const step = NAME_DISTANCE / pixelsPerUnit;
  const labels: PlaceLabel[] = [];
  const lastRiver = area.to.x / RIVER_DISTANCE + 1;
  for (let river = Math.floor(area.from.x / RIVER_DISTANCE) - 1; river <= lastRiver; river++) {
    for (let n = Math.floor(area.from.y / step); n <= area.to.y / step; n++) {
      const gridY = (n + 0.5) * step;
      const pointOnRiver = (gridY: number) => toPixels(riverAt(river, gridY), gridY);
      const text = nameFor(placeNames.rivers, river, 0.7, language);
      labels.push(
        labelAlong('river', text, pointOnRiver(gridY - step / 20), pointOnRiver(gridY + step / 20)),
      );
    }
  }
  return labels;
}

/** Labels at regular distances, also in the outskirts: markers of users and places hide the city's centre. */
function quarterLabels({ area, toPixels, pixelsPerUnit }: Grid, language: Language): PlaceLabel[] {
  const gap = 140 / pixelsPerUnit;
  return blocksOf(area, 1 / gap).map(({ column, row }): PlaceLabel => {
    const text = nthName(placeNames.quarters, column + 3 * row)[language];
    return { kind: 'quarter', text, size: 12, ...toPixels((column + 0.5) * gap, (row + 0.5) * gap) };
  });
}

/** Labels of parks, and of some quarters between the streets. Names are left out where they don't fit. */
function parkAndQuarterLabels(
  { area, toPixels, isTown, pixelsPerUnit }: Grid,
  language: Language,
): PlaceLabel[] {
  const gap = 1 / parksPerUnit;
  const gapPixels = gap * pixelsPerUnit;
  const labels: PlaceLabel[] = [];
  for (const { column, row } of blocksOf(area, parksPerUnit)) {
    const [gridX, gridY] = [column * gap, row * gap];
    const centre = toPixels(gridX + gap / 2, gridY + gap / 2);
    const hasQuarterName =
      column % 2 === 0 &&
      row % 2 === 0 &&
      pixelsPerUnit < 5000 &&
      isTown(gridX, gridY) &&
      chance(gridX + 0.6, gridY - 0.4) < 0.35;
    // Names are used in a fixed order, so that the same name doesn't appear twice in an area.
    if (isPark(gridX, gridY)) {
      const text = nthName(placeNames.parks, column + 5 * row)[language];
      if (textWidth(text, PARK_NAME_SIZE) < gapPixels)
        labels.push({ kind: 'park', text, size: PARK_NAME_SIZE, ...centre });
    } else if (hasQuarterName) {
      const text = nthName(placeNames.quarters, (column + 5 * row) / 2)[language];
      if (textWidth(text, QUARTER_NAME_SIZE) < 1.4 * gapPixels)
        labels.push({ kind: 'quarter', text, size: QUARTER_NAME_SIZE, ...centre });
    }
  }
  return labels;
}

/** The name with this index, which may be negative or exceed the number of names. */
const nthName = <Name>(names: Name[], index: number): Name =>
  names[((index % names.length) + names.length) % names.length]!;

function blocksOf({ from, to }: Grid['area'], perUnit: number): { column: number; row: number }[] {
  const [left, top] = [Math.floor(from.x * perUnit) - 1, Math.floor(from.y * perUnit) - 1];
  const columns = Math.ceil(to.x * perUnit) - left + 1;
  const rows = Math.ceil(to.y * perUnit) - top + 1;
  return Array.from({ length: columns * rows }, (_, n) => ({
    column: left + (n % columns),
    row: top + Math.floor(n / columns),
  }));
}

/** A label between two points, never upside down. */
function labelAlong(kind: PlaceLabel['kind'], text: string, from: Point, to: Point): PlaceLabel {
  const turn = (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI;
  const upright = turn > 90 ? turn - 180 : turn <= -90 ? turn + 180 : turn;
  return { kind, text, size: 11.5, rotation: upright, x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
}

type UncolouredLabel = Omit<Label, 'colour'>;

/**
 * Enlarges a city's name, so that other names keep a distance. A quarter's name directly below it would look like a
 * part of it.
 */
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
