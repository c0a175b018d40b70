import { cityAt, distanceKm } from '../places/regions';
import { TILE_PIXELS, type TilePosition } from './tile';

/**
 * Invented streets, rivers and parks for one tile of the map. They follow a distorted grid with cells of
 * about four kilometers. The distortion depends only on the position, so that neighboring tiles match.
 */
export interface Streets {
  /** All fields are SVG paths. Their coordinates are pixels on the tile. */
  roads: string;
  streets: string;
  lanes: string;
  rivers: string;
  parks: string;
  buildings: string;
}

export interface Point {
  x: number;
  y: number;
}

/** At this zoom level, a tile has the size of one grid unit. */
const GRID_ZOOM = 13;
/** The first zoom levels that show rivers, parks and buildings. */
const RIVERS_ZOOM = 10;
const PARKS_ZOOM = 11;
const BUILDINGS_ZOOM = 13;

export function drawStreets(tile: TilePosition): Streets {
  const { z } = tile;
  const { area, toPixels, isTown } = gridOf(tile);
  const toSvgPoint = (gridX: number, gridY: number) => {
    const { x, y } = toPixels(gridX, gridY);
    return `${x} ${y}`.replace(/(\.\d)\d+/g, '$1');
  };
  const lines = (kind: LineKind) => {
    const { perUnit, fromZoom, exists } = lineKinds[kind];
    if (z < fromZoom) return '';
    return gridLines(area, perUnit, toSvgPoint, (gridX, gridY) => exists(gridX, gridY, isTown));
  };
  const isBuilding = (gridX: number, gridY: number) =>
    isTown(gridX, gridY) && chance(gridX * 5, gridY * 3) < 0.35;
  return {
    roads: lines('roads'),
    streets: lines('streets'),
    lanes: lines('lanes'),
    rivers: z < RIVERS_ZOOM ? '' : rivers(area, toSvgPoint),
    parks: z < PARKS_ZOOM ? '' : cells(area, PARKS_PER_UNIT, toSvgPoint, isPark),
    buildings: z < BUILDINGS_ZOOM ? '' : cells(area, BUILDINGS_PER_UNIT, toSvgPoint, isBuilding),
  };
}

type IsTown = (gridX: number, gridY: number) => boolean;
export type LineKind = 'roads' | 'streets' | 'lanes';

/**
 * `perUnit` is the number of parallel lines in a grid unit, and `fromZoom` is the first zoom level that shows
 * them. `exists` decides which sections between two crossings are drawn.
 */
export const lineKinds: Record<
  LineKind,
  { perUnit: number; fromZoom: number; exists: (gridX: number, gridY: number, isTown: IsTown) => boolean }
> = {
  roads: {
    perUnit: 1,
    fromZoom: 10,
    exists: (gridX, gridY, isTown) =>
      isTown(gridX, gridY) || chance(Math.round(gridX), Math.round(gridY)) < 0.6,
  },
  streets: {
    perUnit: 4,
    fromZoom: 12,
    exists: (gridX, gridY, isTown) => chance(gridX * 4, gridY * 4) < (isTown(gridX, gridY) ? 0.93 : 0.25),
  },
  lanes: {
    perUnit: 16,
    fromZoom: 14,
    exists: (gridX, gridY, isTown) => chance(gridX * 16, gridY * 16) < (isTown(gridX, gridY) ? 0.72 : 0),
  },
};

const BUILDINGS_PER_UNIT = 16;
export const PARKS_PER_UNIT = 4;
export const isPark = (gridX: number, gridY: number) => chance(gridX + 7, gridY - 3) < 0.07;

/** The part of the grid that a tile shows, and a function that converts grid positions to pixels. */
export function gridOf({ z, x: tileX, y: tileY }: TilePosition) {
  const size = 2 ** (GRID_ZOOM - z);
  const corner = { x: tileX * size, y: tileY * size };
  const toPixels = (gridX: number, gridY: number): Point => {
    const { x, y } = distort(gridX, gridY);
    return { x: ((x - corner.x) / size) * TILE_PIXELS, y: ((y - corner.y) / size) * TILE_PIXELS };
  };
  return {
    area: gridAround(corner, size),
    toPixels,
    isTown: townTest(size),
    pixelsPerUnit: TILE_PIXELS / size,
  };
}

interface Area {
  from: Point;
  to: Point;
  step: number;
}

function distort(gridX: number, gridY: number): Point {
  return {
    x:
      gridX +
      0.2 * Math.sin(gridY * 1.7 + 1.3 * Math.sin(gridX * 0.9)) +
      0.05 * Math.sin(gridY * 4.1 + gridX * 2.3),
    y:
      gridY +
      0.2 * Math.sin(gridX * 1.5 + 1.7 * Math.sin(gridY * 1.1)) +
      0.05 * Math.sin(gridX * 3.7 - gridY * 2.9),
  };
}

/** The inverse of `distort`, by successive approximation. */
function undistort({ x, y }: Point): Point {
  let guess = { x, y };
  for (let n = 0; n < 12; n++) {
    const bent = distort(guess.x, guess.y);
    guess = { x: guess.x + x - bent.x, y: guess.y + y - bent.y };
  }
  return guess;
}

/** The part of the grid that a tile shows, with a small margin. */
function gridAround(corner: Point, size: number): Area {
  const edge = [0, 0.25, 0.5, 0.75, 1].flatMap((t) => [
    ...[0, 1].map((side) => undistort({ x: corner.x + t * size, y: corner.y + side * size })),
    ...[0, 1].map((side) => undistort({ x: corner.x + side * size, y: corner.y + t * size })),
  ]);
  const xs = edge.map(({ x }) => x);
  const ys = edge.map(({ y }) => y);
  const margin = size * 0.1;
  return {
    from: { x: Math.min(...xs) - margin, y: Math.min(...ys) - margin },
    to: { x: Math.max(...xs) + margin, y: Math.max(...ys) + margin },
    step: size / 10,
  };
}

/** Converts a grid position to the coordinates in an SVG path. */
type ToSvgPoint = (gridX: number, gridY: number) => string;

/**
 * Draws the horizontal and vertical lines of the grid. `exists` decides for each section between two
 * crossings whether the section is drawn.
 */
function gridLines(
  { from, to, step }: Area,
  perUnit: number,
  toSvgPoint: ToSvgPoint,
  exists: (gridX: number, gridY: number) => boolean,
) {
  const gap = 1 / perUnit;
  const steps = Math.max(1, Math.ceil(gap / step));
  let path = '';
  for (let column = Math.floor(from.x / gap); column <= Math.ceil(to.x / gap); column++) {
    for (let row = Math.floor(from.y / gap); row <= Math.ceil(to.y / gap); row++) {
      const gridX = column * gap;
      const gridY = row * gap;
      const points = Array.from({ length: steps + 1 }, (_, n) => (n * gap) / steps);
      if (exists(gridX + gap / 3, gridY))
        path += `M${points.map((t) => toSvgPoint(gridX + t, gridY)).join('L')}`;
      if (exists(gridX, gridY + gap / 3))
        path += `M${points.map((t) => toSvgPoint(gridX, gridY + t)).join('L')}`;
    }
  }
  return path;
}

/** The distance between neighboring rivers, in grid units. */
export const RIVER_DISTANCE = 3;

/** The x coordinate of a river's center at `gridY`, in grid units. */
export const riverAt = (river: number, gridY: number) =>
  (river + 0.5) * RIVER_DISTANCE + 0.5 * Math.sin(gridY * 0.8 + river * 2);

function rivers({ from, to, step }: Area, toSvgPoint: ToSvgPoint): string {
  let path = '';
  const last = Math.ceil(to.x / RIVER_DISTANCE);
  for (let river = Math.floor(from.x / RIVER_DISTANCE) - 1; river <= last; river++) {
    const points: string[] = [];
    for (let gridY = Math.floor(from.y / step) * step; gridY <= to.y + step; gridY += step) {
      points.push(toSvgPoint(riverAt(river, gridY), gridY));
    }
    path += `M${points.join('L')}`;
  }
  return path;
}

/** The SVG path of all grid cells for which `isWanted` is true. Their edges are bent like the streets. */
function cells(
  { from, to }: Area,
  perUnit: number,
  toSvgPoint: ToSvgPoint,
  isWanted: (gridX: number, gridY: number) => boolean,
): string {
  const gap = 1 / perUnit;
  const sides = [0, 0.25, 0.5, 0.75].map((t) => t * gap);
  let path = '';
  for (let column = Math.floor(from.x / gap); column <= to.x / gap; column++) {
    for (let row = Math.floor(from.y / gap); row <= to.y / gap; row++) {
      const gridX = column * gap;
      const gridY = row * gap;
      if (!isWanted(gridX, gridY)) continue;
      const around = [
        ...sides.map((t) => toSvgPoint(gridX + t, gridY)),
        ...sides.map((t) => toSvgPoint(gridX + gap, gridY + t)),
        ...sides.map((t) => toSvgPoint(gridX + gap - t, gridY + gap)),
        ...sides.map((t) => toSvgPoint(gridX, gridY + gap - t)),
      ];
      path += `M${around.join('L')}Z`;
    }
  }
  return path;
}

const TOWN_RADIUS_KM = 16;

/** Returns a function that tests whether a grid position is in a town. Nearby positions share a result. */
function townTest(size: number): (gridX: number, gridY: number) => boolean {
  const known = new Map<string, boolean>();
  return (gridX, gridY) => {
    const cell = Math.max(1, size / 8);
    const x = Math.floor(gridX / cell) * cell;
    const y = Math.floor(gridY / cell) * cell;
    const key = `${x} ${y}`;
    const answer = known.get(key) ?? isNearCity(x + cell / 2, y + cell / 2);
    known.set(key, answer);
    return answer;
  };
}

function isNearCity(x: number, y: number): boolean {
  const mapSize = 2 ** GRID_ZOOM;
  const here = {
    lat: (Math.atan(Math.sinh(Math.PI * (1 - (2 * y) / mapSize))) * 180) / Math.PI,
    lng: (x / mapSize) * 360 - 180,
  };
  const city = cityAt(here.lat, here.lng);
  return city !== undefined && distanceKm(here, city) < TOWN_RADIUS_KM;
}

/** Returns a pseudo-random number from 0 to 1. The same grid position always gets the same number. */
export function chance(gridX: number, gridY: number): number {
  const mixed = Math.sin(Math.round(gridX * 48) * 127.1 + Math.round(gridY * 48) * 311.7) * 43758.5453;
  return mixed - Math.floor(mixed);
}
