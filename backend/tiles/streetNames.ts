import type { Language } from '../formatting';
import { cityNames } from './cityNames';
import { type Label, textWidth } from './drawLabel';
import { withMargin, withoutOverlaps } from './labelOverlaps';
import { placeNames } from './placeNames';
import {
  chance,
  gridOf,
  isPark,
  type LineKind,
  lineKinds,
  PARKS_PER_UNIT,
  type Point,
  RIVER_DISTANCE,
  riverAt,
} from './streets';
import { TILE_PIXELS, type TilePosition } from './tile';

export type PlaceLabel = Omit<Label, 'color'> & { kind: 'street' | 'park' | 'quarter' | 'river' };

const STREET_NAMES_ZOOM = 13;
/** The first zoom level that shows the names of quarters. */
const QUARTERS_ZOOM = 10;
/** Distance between two labels of the same street, in pixels. */
const NAME_DISTANCE = 420;
/** Font sizes in pixels. */
const STREET_NAME_SIZE = 11.5;
const PARK_NAME_SIZE = 11.5;
const QUARTER_NAME_SIZE = 13;
const OVERVIEW_NAME_SIZE = 12;
/** Distance between the names of quarters in the overview, in pixels. */
const OVERVIEW_NAME_DISTANCE = 140;
/** Names from neighboring tiles can reach this many pixels into a tile. */
const MAX_OVERHANG = 70;
/** A name fits between two crossings if they are this many pixels apart. */
const MIN_SPACE_FOR_NAME = 128;
/** The name of a street changes after this many grid units. */
const UNITS_PER_NAME = 6;

/**
 * The names of streets, rivers, parks and quarters on a tile. Their positions depend only on the grid, so
 * that neighboring tiles match.
 */
export function streetNames(tile: TilePosition, language: Language): PlaceLabel[] {
  if (tile.z < QUARTERS_ZOOM) return [];
  const names = tile.z < STREET_NAMES_ZOOM ? overviewNames(tile, language) : closeUpNames(tile, language);
  const isNear = (value: number) => value > -MAX_OVERHANG && value < TILE_PIXELS + MAX_OVERHANG;
  return names.filter(({ x, y }) => isNear(x) && isNear(y));
}

/**
 * Returns only the names of quarters. At these zoom levels, the streets are too close together for labels.
 */
function overviewNames(tile: TilePosition, language: Language): PlaceLabel[] {
  const cities = cityNames(tile, language).map(withMargin);
  return withoutOverlaps(quarterLabels(gridOf(tile), language), cities);
}

function closeUpNames(tile: TilePosition, language: Language): PlaceLabel[] {
  const grid = gridOf(tile);
  const kinds: LineKind[] = ['roads', 'streets', 'lanes'];
  const streets = kinds.flatMap((kind) => streetLabels(kind, grid, language));
  const rivers = withoutOverlaps(riverLabels(grid, language), streets);
  const areas = withoutOverlaps(parkAndQuarterLabels(grid, language), [...streets, ...rivers]);
  return [...streets, ...rivers, ...areas];
}

type Grid = ReturnType<typeof gridOf>;

/** The indexes of the two streets that meet at a crossing. */
interface Crossing {
  column: number;
  row: number;
}

/** A position in grid units. */
type GridPoint = [gridX: number, gridY: number];

/** Chooses a pseudo-random name. The same two numbers always give the same name. */
const nameFor = (names: Record<Language, string>[], one: number, other: number, language: Language) =>
  names[Math.floor(chance(one, other) * names.length)]![language];

function streetLabels(kind: LineKind, grid: Grid, language: Language): PlaceLabel[] {
  const { area, toPixels, isTown, pixelsPerUnit } = grid;
  const { perUnit, exists } = lineKinds[kind];
  // The length of a block, from one crossing to the next, in grid units.
  const block = 1 / perUnit;
  const blockPixels = block * pixelsPerUnit;
  if (blockPixels < TILE_PIXELS) return [];
  const stretches = labelStretches(block, pixelsPerUnit);
  const blocksPerLabel = Math.max(1, Math.round(NAME_DISTANCE / blockPixels));
  // Every fourth street is part of a road, and every fourth lane is part of a street. These have their own
  // labels.
  const isPartOfWiderStreet = (line: number) => kind !== 'roads' && line % 4 === 0;
  const labels: PlaceLabel[] = [];
  for (const crossing of blocksOf(area, perUnit)) {
    for (const { line, position, nameSeeds, pointAt } of streetsFrom(crossing, block)) {
      const isLabeled = position % blocksPerLabel === 0;
      if (!isLabeled || isPartOfWiderStreet(line) || !exists(...pointAt(block / 3), isTown)) continue;
      const text = nameFor(placeNames[kind], ...nameSeeds, language);
      for (const { start, end } of stretches)
        labels.push(labelAlong('street', text, toPixels(...pointAt(start)), toPixels(...pointAt(end))));
    }
  }
  return labels;
}

/** The part of a street between two crossings. */
interface StreetBlock {
  /** The index of the street among all parallel ones. */
  line: number;
  /** Counts the blocks along the street. Shifted for each parallel street, so that labels are staggered. */
  position: number;
  nameSeeds: [number, number];
  /** The point on the street at this distance from the first crossing, in grid units. */
  pointAt: (distance: number) => GridPoint;
}

/**
 * The two streets that lead from a crossing to the east and to the south. The seeds of their names contain
 * different fractions, so that the two get different names.
 */
function streetsFrom(
  { column, row }: Crossing,
  block: number,
): [eastward: StreetBlock, southward: StreetBlock] {
  const x = column * block;
  const y = row * block;
  return [
    {
      line: row,
      position: column + 2 * row,
      nameSeeds: [row, Math.floor(x / UNITS_PER_NAME) + 0.5],
      pointAt: (distance) => [x + distance, y],
    },
    {
      line: column,
      position: row + 2 * column + 1,
      nameSeeds: [column + 0.3, Math.floor(y / UNITS_PER_NAME)],
      pointAt: (distance) => [x, y + distance],
    },
  ];
}

/**
 * Returns where a street's labels start and end within a block, in grid units from the start of the block.
 */
function labelStretches(block: number, pixelsPerUnit: number): { start: number; end: number }[] {
  const blockPixels = block * pixelsPerUnit;
  const count = Math.max(1, Math.round(blockPixels / NAME_DISTANCE));
  const halfLength = block / count / 8;
  // Labels are centered between two lanes if a name fits there, and otherwise between two streets.
  const crossingsPerUnit =
    pixelsPerUnit / lineKinds.lanes.perUnit < MIN_SPACE_FOR_NAME
      ? lineKinds.streets.perUnit
      : lineKinds.lanes.perUnit;
  const betweenCrossings = (position: number) =>
    (Math.floor(position * crossingsPerUnit) + 0.5) / crossingsPerUnit;
  return Array.from({ length: count }, (_, n) => {
    const position = ((n + 0.5) / count) * block;
    const center = blockPixels > 4 * NAME_DISTANCE ? position : betweenCrossings(position);
    return { start: center - halfLength, end: center + halfLength };
  });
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

/**
 * Spreads the labels evenly over the map, because markers of users and places hide the labels in the city
 * center.
 */
function quarterLabels({ area, toPixels, pixelsPerUnit }: Grid, language: Language): PlaceLabel[] {
  const gap = OVERVIEW_NAME_DISTANCE / pixelsPerUnit;
  return blocksOf(area, 1 / gap).map(({ column, row }): PlaceLabel => {
    const text = nthName(placeNames.quarters, column + 3 * row)[language];
    return {
      kind: 'quarter',
      text,
      size: OVERVIEW_NAME_SIZE,
      ...toPixels((column + 0.5) * gap, (row + 0.5) * gap),
    };
  });
}

/** Labels of parks and of some city quarters, such as "Old Pier". Names are left out where they don't fit. */
function parkAndQuarterLabels(
  { area, toPixels, isTown, pixelsPerUnit }: Grid,
  language: Language,
): PlaceLabel[] {
  const gap = 1 / PARKS_PER_UNIT;
  const gapPixels = gap * pixelsPerUnit;
  const labels: PlaceLabel[] = [];
  for (const { column, row } of blocksOf(area, PARKS_PER_UNIT)) {
    const gridX = column * gap;
    const gridY = row * gap;
    const center = toPixels(gridX + gap / 2, gridY + gap / 2);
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
        labels.push({ kind: 'park', text, size: PARK_NAME_SIZE, ...center });
    } else if (hasQuarterName) {
      const text = nthName(placeNames.quarters, (column + 5 * row) / 2)[language];
      if (textWidth(text, QUARTER_NAME_SIZE) < 1.4 * gapPixels)
        labels.push({ kind: 'quarter', text, size: QUARTER_NAME_SIZE, ...center });
    }
  }
  return labels;
}

/** Returns a name by its index. Indexes outside the list wrap around. */
const nthName = <Name>(names: Name[], index: number): Name =>
  names[((index % names.length) + names.length) % names.length]!;

/** The blocks in an area of the grid, with a margin of one block. A grid unit has `perUnit` blocks. */
function blocksOf({ from, to }: Grid['area'], perUnit: number): Crossing[] {
  const left = Math.floor(from.x * perUnit) - 1;
  const top = Math.floor(from.y * perUnit) - 1;
  const columns = Math.ceil(to.x * perUnit) - left + 1;
  const rows = Math.ceil(to.y * perUnit) - top + 1;
  return Array.from({ length: columns * rows }, (_, n) => ({
    column: left + (n % columns),
    row: top + Math.floor(n / columns),
  }));
}

/** A label between two points, never upside down. */
function labelAlong(kind: PlaceLabel['kind'], text: string, from: Point, to: Point): PlaceLabel {
  let rotation = (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI;
  if (rotation > 90) rotation -= 180;
  if (rotation <= -90) rotation += 180;
  return { kind, text, size: STREET_NAME_SIZE, rotation, x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
}
