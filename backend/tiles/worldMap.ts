import { createRequire } from 'node:module';
import type { Feature, MultiPolygon } from 'geojson';
import GeoJSONVT from 'geojson-vt';
import { feature, mesh } from 'topojson-client';
import type { GeometryCollection, Topology } from 'topojson-specification';
import { MAX_ZOOM, TILE_PIXELS, type TilePosition } from './tile';

/** Coordinates are stored as integers, in quarters of a pixel. */
const UNITS_PER_PIXEL = 4;

/**
 * Options for cutting the map into tiles. `tolerance` (how much lines may be simplified) and `buffer` (a margin
 * around each tile) are in quarters of a pixel.
 */
const options = {
  maxZoom: MAX_ZOOM,
  /** Tiles up to this level are created at the start, and others when they are needed. */
  indexMaxZoom: 4,
  tolerance: 2,
  extent: TILE_PIXELS * UNITS_PER_PIXEL,
  buffer: 16,
};

/** Coastlines and borders from Natural Earth. */
interface WorldMap {
  land: GeoJSONVT;
  borders: GeoJSONVT;
}

let loadedMap: WorldMap | undefined;

function worldMap(): WorldMap {
  loadedMap ??= loadWorldMap();
  return loadedMap;
}

function loadWorldMap(): WorldMap {
  const read = createRequire(import.meta.url);
  const land = read('world-atlas/land-10m.json') as Topology<{ land: GeometryCollection }>;
  const countries = read('world-atlas/countries-50m.json') as Topology<{ countries: GeometryCollection }>;
  const borders = mesh(countries, countries.objects.countries, (a, b) => a !== b);
  return {
    land: new GeoJSONVT({ type: 'Feature', properties: {}, geometry: joinAcrossDateLine(land) }, options),
    borders: new GeoJSONVT({ type: 'Feature', properties: {}, geometry: borders }, options),
  };
}

type LngLat = number[];

/**
 * Continues outlines beyond a longitude of 180 degrees. Otherwise, an outline that crosses the date line
 * would jump to the other side of the map.
 */
function joinAcrossDateLine(land: Topology<{ land: GeometryCollection }>): MultiPolygon {
  const [{ geometry }] = feature(land, land.objects.land).features as [Feature<MultiPolygon>];
  return { ...geometry, coordinates: geometry.coordinates.map((polygon) => polygon.map(unwrap)) };
}

function unwrap(ring: LngLat[]): LngLat[] {
  let turns = 0;
  const path = ring.map(([lng = 0, lat = 0], index): LngLat => {
    const step = lng - (ring[index - 1]?.[0] ?? lng);
    if (Math.abs(step) > 180) turns -= Math.sign(step);
    return [lng + 360 * turns, lat];
  });
  if (turns === 0) return path;
  // The outline of Antarctica goes around the world once, so it is closed along the South Pole.
  const [firstLng = 0] = path[0]!;
  const [lastLng = 0] = path.at(-1)!;
  return [...path, [lastLng, -90], [firstLng, -90], path[0]!];
}

/** The SVG path of the land on a tile. Empty if there is only sea. */
export const landPath = (tile: TilePosition): string =>
  linesOn(worldMap().land, tile)
    .map((line) => `${svgPath(line)}Z`)
    .join('');

/** The SVG path of the borders between countries on a tile. */
export const borderPath = (tile: TilePosition): string =>
  linesOn(worldMap().borders, tile).map(svgPath).join('');

/**
 * Whether a point is on land. The point is given in pixels of the tile, but may be on a neighboring tile,
 * because names can extend beyond their tile.
 */
export function isLand(tile: TilePosition, point: { x: number; y: number }): boolean {
  const column = Math.floor(point.x / TILE_PIXELS);
  const row = Math.floor(point.y / TILE_PIXELS);
  const x = (point.x - column * TILE_PIXELS) * UNITS_PER_PIXEL;
  const y = (point.y - row * TILE_PIXELS) * UNITS_PER_PIXEL;
  const coastlines = linesOn(worldMap().land, { z: tile.z, x: tile.x + column, y: tile.y + row });
  // A point is inside a shape if a ray from it crosses the outline an odd number of times.
  const crossings = coastlines.map((line) => crossingsOf(line, x, y)).reduce((sum, count) => sum + count, 0);
  return crossings % 2 === 1;
}

type Line = [x: number, y: number][];

/** Counts how many times a closed line crosses the ray that goes from a point to the right. */
function crossingsOf(line: Line, x: number, y: number): number {
  let crossings = 0;
  let [lastX, lastY] = line.at(-1)!;
  for (const [nextX, nextY] of line) {
    const crossesRow = nextY > y !== lastY > y;
    const crossingX = nextX + ((y - nextY) / (lastY - nextY)) * (lastX - nextX);
    if (crossesRow && x < crossingX) crossings++;
    [lastX, lastY] = [nextX, nextY];
  }
  return crossings;
}

const linesOn = (index: GeoJSONVT, { z, x, y }: TilePosition): Line[] =>
  index.getTile(z, x, y)?.features.flatMap(({ geometry }) => geometry as Line[]) ?? [];

const svgPath = (line: Line): string =>
  `M${line.map(([x, y]) => `${x / UNITS_PER_PIXEL} ${y / UNITS_PER_PIXEL}`).join('L')}`;
