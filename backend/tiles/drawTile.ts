import { createRequire } from 'node:module';
import type { Feature, MultiPolygon } from 'geojson';
import GeoJSONVT from 'geojson-vt';
import { feature, mesh } from 'topojson-client';
import type { GeometryCollection, Topology } from 'topojson-specification';
import type { Language } from '../formatting';
import { cityNames } from './cityNames';
import { MAX_ZOOM } from './drawInWorker';
import { drawLabel, type Label } from './drawLabel';
import { pointsOf, streetNames } from './streetNames';
import { drawStreets } from './streets';

export type MapStyle = 'dark' | 'light';

const colours = {
  dark: {
    sea: '#0a2a5c',
    land: '#0e1a33',
    park: '#12343b',
    building: '#122043',
    lane: '#1b3260',
    street: '#20407c',
    road: '#3b5f9f',
    edge: '#0a142a',
    border: '#5873a3',
    name: '#7f9bcb',
    quarterName: '#a9bfe6',
    parkName: '#5fa58f',
    riverName: '#5f8fd6',
    streetName: '#6f89b8',
  },
  light: {
    sea: '#b7d9f7',
    land: '#eaeff6',
    park: '#cdeacb',
    building: '#e1e8f1',
    lane: '#f8fafd',
    street: '#ffffff',
    road: '#ffe2a0',
    edge: '#d3dce8',
    border: '#9aa9c0',
    name: '#5b6b85',
    quarterName: '#56647d',
    parkName: '#4f9660',
    riverName: '#5c93c9',
    streetName: '#8390a6',
  },
};

const scale = 4;
const options = { maxZoom: MAX_ZOOM, indexMaxZoom: 4, tolerance: 2, extent: 256 * scale, buffer: 16 };

/** Coastlines and borders from Natural Earth. They are loaded for the first tile. */
let worldMap: { land: GeoJSONVT; borders: GeoJSONVT } | undefined;

function loadWorld() {
  const read = createRequire(import.meta.url);
  const land = read('world-atlas/land-10m.json') as Topology<{ land: GeometryCollection }>;
  const countries = read('world-atlas/countries-50m.json') as Topology<{ countries: GeometryCollection }>;
  const borders = mesh(countries, countries.objects.countries, (a, b) => a !== b);
  return {
    land: new GeoJSONVT({ type: 'Feature', properties: {}, geometry: joinAcrossDateLine(land) }, options),
    borders: new GeoJSONVT({ type: 'Feature', properties: {}, geometry: borders }, options),
  };
}

/** Continues land beyond the date line. Otherwise, its outline would jump to the other side of the map. */
function joinAcrossDateLine(land: Topology<{ land: GeometryCollection }>): MultiPolygon {
  const [{ geometry }] = feature(land, land.objects.land).features as [Feature<MultiPolygon>];
  return { ...geometry, coordinates: geometry.coordinates.map((polygon) => polygon.map(unwrap)) };
}

function unwrap(ring: Point[]): Point[] {
  let turns = 0;
  const path = ring.map(([lng = 0, lat = 0], index): Point => {
    const step = lng - (ring[index - 1]?.[0] ?? lng);
    if (Math.abs(step) > 180) turns -= Math.sign(step);
    return [lng + 360 * turns, lat];
  });
  // The outline of Antarctica goes around the world once, so it is closed along the South Pole.
  return turns === 0 ? path : [...path, [path.at(-1)![0]!, -90], [path[0]![0]!, -90], path[0]!];
}

type Point = number[];

export interface Tile {
  style: MapStyle;
  z: number;
  x: number;
  y: number;
  /** The language of names on the map. */
  language: Language;
  /** Pixels for each of the tile's 256 units: 2 for high-resolution screens. */
  pixelRatio: 1 | 2;
}

/** Draws a tile of the map as SVG. */
export function drawTile({ style, z, x, y, language, pixelRatio }: Tile): string {
  worldMap ??= loadWorld();
  const colour = colours[style];
  const land = pathOf(worldMap.land, z, x, y, 'Z');
  const { roads, streets, lanes, rivers, parks, buildings } = land ? drawStreets(z, x, y) : noStreets;
  const label = (name: Omit<Label, 'colour'>, written: string) =>
    drawLabel({ ...name, colour: written }, colour.land);
  // Leaves out names that the coastline would cut.
  const isWhole = (name: Omit<Label, 'colour'>) => pointsOf(name).every((point) => isLand(z, x, y, point));
  const near = land ? streetNames(z, x, y, language).filter(isWhole) : [];
  const streetScale = 2 ** (z - 14);
  const line = (path: string, stroke: string, width: number) =>
    path && `<path d="${path}" stroke="${stroke}" stroke-width="${width.toFixed(2)}"/>`;
  const road = Math.min(Math.max(3 * streetScale, 0.8), 22);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${256 * pixelRatio}" height="${256 * pixelRatio}" viewBox="0 0 256 256" fill="none" stroke-linejoin="round" stroke-linecap="round">
    <clipPath id="land"><path d="${land}"/></clipPath>
    <rect width="256" height="256" fill="${colour.sea}"/>
    <path d="${land}" fill="${colour.land}"/>
    <g clip-path="url(#land)">
      <path d="${buildings}" fill="${colour.building}"/>
      <path d="${parks}" fill="${colour.park}"/>
      ${line(lanes, colour.lane, Math.min(1.4 * streetScale, 9))}
      ${line(rivers, colour.sea, Math.max(24 * streetScale, 0.6))}
      ${line(streets, colour.edge, Math.min(2.2 * streetScale, 14) + 1)}
      ${line(streets, colour.street, Math.min(2.2 * streetScale, 14))}
      ${line(roads, colour.edge, road + 1.6)}
      ${line(roads, colour.road, road)}
      ${near.map((name) => label(name, colour[`${name.kind}Name`])).join('')}
    </g>
    ${line(pathOf(worldMap.borders, z, x, y, ''), colour.border, 0.8)}
    ${cityNames(z, x, y, language)
      .map((name) => label(name, colour.name))
      .join('')}
  </svg>`;
}

const noStreets = { roads: '', streets: '', lanes: '', rivers: '', parks: '', buildings: '' };

/** Whether a point is on land. It may lie in a neighbouring tile, because names can extend beyond their tile. */
function isLand(z: number, tileX: number, tileY: number, point: Record<'x' | 'y', number>): boolean {
  const [column, row] = [Math.floor(point.x / 256), Math.floor(point.y / 256)];
  const [x, y] = [(point.x - column * 256) * scale, (point.y - row * 256) * scale];
  let isInside = false;
  for (const ring of shapesOf(worldMap!.land, z, tileX + column, tileY + row)) {
    let [lastX, lastY] = ring.at(-1)!;
    for (const [nextX, nextY] of ring) {
      const crosses = nextY > y !== lastY > y;
      if (crosses && x < nextX + ((y - nextY) / (lastY - nextY)) * (lastX - nextX)) isInside = !isInside;
      [lastX, lastY] = [nextX, nextY];
    }
  }
  return isInside;
}

const shapesOf = (index: GeoJSONVT, z: number, x: number, y: number) =>
  index.getTile(z, x, y)?.features.flatMap(({ geometry }) => geometry as [number, number][][]) ?? [];

function pathOf(index: GeoJSONVT, z: number, x: number, y: number, end: string): string {
  return shapesOf(index, z, x, y)
    .map((ring) => `M${ring.map(([px, py]) => `${px / scale} ${py / scale}`).join('L')}${end}`)
    .join('');
}
