import { cityAt, distanceKm } from '../places/regions';

/**
 * Streets, rivers and parks for the whole world, generated for each tile. They follow a grid with cells of about four
 * kilometres, distorted by a few waves. The distortion depends only on the position, so neighbouring tiles match.
 */
export interface Streets {
  /** SVG paths by kind, in pixels of the tile. */
  roads: string;
  streets: string;
  lanes: string;
  rivers: string;
  parks: string;
  /** Built-up areas. */
  blocks: string;
}

export interface Point {
  x: number;
  y: number;
}

/** At this zoom level, a tile has the size of one grid unit. */
const gridZoom = 13;
const pixels = 256;

export function drawStreets(z: number, tileX: number, tileY: number): Streets {
  const { area, at, isTown } = gridOf(z, tileX, tileY);
  const place = (a: number, b: number) => {
    const { x, y } = at(a, b);
    return `${x} ${y}`.replace(/(\.\d)\d+/g, '$1');
  };
  const lines = (kind: LineKind) => {
    const { perUnit, fromZoom, exists } = lineKinds[kind];
    return z < fromZoom ? '' : gridLines(area, perUnit, place, (a, b) => exists(a, b, isTown));
  };
  return {
    roads: lines('roads'),
    streets: lines('streets'),
    lanes: lines('lanes'),
    rivers: z < 10 ? '' : rivers(area, place),
    parks: z < 11 ? '' : cells(area, parksPerUnit, place, isPark),
    blocks: z < 13 ? '' : cells(area, 16, place, (a, b) => isTown(a, b) && chance(a * 5, b * 3) < 0.35),
  };
}

type IsTown = (a: number, b: number) => boolean;
export type LineKind = 'roads' | 'streets' | 'lanes';

/** Lines per grid unit, the lowest zoom level that shows them, and which stretches between crossings exist. */
export const lineKinds: Record<
  LineKind,
  { perUnit: number; fromZoom: number; exists: (a: number, b: number, isTown: IsTown) => boolean }
> = {
  roads: {
    perUnit: 1,
    fromZoom: 10,
    exists: (a, b, isTown) => isTown(a, b) || chance(Math.round(a), Math.round(b)) < 0.6,
  },
  streets: {
    perUnit: 4,
    fromZoom: 12,
    exists: (a, b, isTown) => chance(a * 4, b * 4) < (isTown(a, b) ? 0.93 : 0.25),
  },
  lanes: {
    perUnit: 16,
    fromZoom: 14,
    exists: (a, b, isTown) => chance(a * 16, b * 16) < (isTown(a, b) ? 0.72 : 0),
  },
};

export const parksPerUnit = 4;
export const isPark = (a: number, b: number) => chance(a + 7, b - 3) < 0.07;

/** The part of the grid that a tile shows, and a function that converts grid positions to pixels of the tile. */
export function gridOf(z: number, tileX: number, tileY: number) {
  const size = 2 ** (gridZoom - z);
  const corner = { x: tileX * size, y: tileY * size };
  const at = (a: number, b: number): Point => {
    const { x, y } = distort(a, b);
    return { x: ((x - corner.x) / size) * pixels, y: ((y - corner.y) / size) * pixels };
  };
  return { area: gridAround(corner, size), at, isTown: townTest(size), pixelsPerUnit: pixels / size };
}

interface Area {
  from: Point;
  to: Point;
  step: number;
}

function distort(a: number, b: number): Point {
  return {
    x: a + 0.2 * Math.sin(b * 1.7 + 1.3 * Math.sin(a * 0.9)) + 0.05 * Math.sin(b * 4.1 + a * 2.3),
    y: b + 0.2 * Math.sin(a * 1.5 + 1.7 * Math.sin(b * 1.1)) + 0.05 * Math.sin(a * 3.7 - b * 2.9),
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
  const [xs, ys] = [edge.map(({ x }) => x), edge.map(({ y }) => y)];
  const margin = size * 0.1;
  return {
    from: { x: Math.min(...xs) - margin, y: Math.min(...ys) - margin },
    to: { x: Math.max(...xs) + margin, y: Math.max(...ys) + margin },
    step: size / 10,
  };
}

type Place = (a: number, b: number) => string;

/** Lines in both directions. Each stretch between two crossings is either drawn completely or left out. */
function gridLines(
  { from, to, step }: Area,
  perUnit: number,
  place: Place,
  exists: (a: number, b: number) => boolean,
) {
  const gap = 1 / perUnit;
  const steps = Math.max(1, Math.ceil(gap / step));
  let path = '';
  for (let i = Math.floor(from.x / gap); i <= Math.ceil(to.x / gap); i++) {
    for (let j = Math.floor(from.y / gap); j <= Math.ceil(to.y / gap); j++) {
      const [a, b] = [i * gap, j * gap];
      const points = Array.from({ length: steps + 1 }, (_, n) => (n * gap) / steps);
      if (exists(a + gap / 3, b)) path += `M${points.map((t) => place(a + t, b)).join('L')}`;
      if (exists(a, b + gap / 3)) path += `M${points.map((t) => place(a, b + t)).join('L')}`;
    }
  }
  return path;
}

/** In units of the grid. */
export const RIVER_DISTANCE = 3;

/** The centre of a river at the row `b` of the grid. */
export const riverAt = (river: number, b: number) =>
  (river + 0.5) * RIVER_DISTANCE + 0.5 * Math.sin(b * 0.8 + river * 2);

function rivers({ from, to, step }: Area, place: Place): string {
  let path = '';
  for (let i = Math.floor(from.x / RIVER_DISTANCE) - 1; i <= Math.ceil(to.x / RIVER_DISTANCE); i++) {
    const points: string[] = [];
    for (let b = Math.floor(from.y / step) * step; b <= to.y + step; b += step) {
      points.push(place(riverAt(i, b), b));
    }
    path += `M${points.join('L')}`;
  }
  return path;
}

/** Areas between four crossings for which `wanted` returns true. */
function cells(
  { from, to }: Area,
  perUnit: number,
  place: Place,
  wanted: (a: number, b: number) => boolean,
): string {
  const gap = 1 / perUnit;
  const sides = [0, 0.25, 0.5, 0.75].map((t) => t * gap);
  let path = '';
  for (let i = Math.floor(from.x / gap); i <= to.x / gap; i++) {
    for (let j = Math.floor(from.y / gap); j <= to.y / gap; j++) {
      const [a, b] = [i * gap, j * gap];
      if (!wanted(a, b)) continue;
      const around = [
        ...sides.map((t) => place(a + t, b)),
        ...sides.map((t) => place(a + gap, b + t)),
        ...sides.map((t) => place(a + gap - t, b + gap)),
        ...sides.map((t) => place(a, b + gap - t)),
      ];
      path += `M${around.join('L')}Z`;
    }
  }
  return path;
}

const townRadiusKm = 16;

/**
 * Returns a function that tests whether a grid position is in a town. Nearby positions share a result, to save time.
 */
function townTest(size: number): (a: number, b: number) => boolean {
  const known = new Map<string, boolean>();
  return (a, b) => {
    const cell = Math.max(1, size / 8);
    const [x, y] = [Math.floor(a / cell) * cell, Math.floor(b / cell) * cell];
    const key = `${x} ${y}`;
    const answer = known.get(key) ?? isNearCity(x + cell / 2, y + cell / 2);
    known.set(key, answer);
    return answer;
  };
}

function isNearCity(x: number, y: number): boolean {
  const mapSize = 2 ** gridZoom;
  const here = {
    lat: (Math.atan(Math.sinh(Math.PI * (1 - (2 * y) / mapSize))) * 180) / Math.PI,
    lng: (x / mapSize) * 360 - 180,
  };
  const city = cityAt(here.lat, here.lng);
  return city !== undefined && distanceKm(here, city) < townRadiusKm;
}

/** A pseudo-random number from 0 to 1 that is always the same for a crossing. */
export function chance(a: number, b: number): number {
  const mixed = Math.sin(Math.round(a * 48) * 127.1 + Math.round(b * 48) * 311.7) * 43758.5453;
  return mixed - Math.floor(mixed);
}
