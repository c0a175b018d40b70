/*
 * Builds one map tile as an SVG string, painted from back to front: sea, land, streets and their
 * names, borders, and finally city names. The land path serves both as a fill and as a clip, so
 * the invented street map ends at the coast. Where a tile has no land, the path is empty and the
 * street map is skipped entirely.
 */
import { cityNames } from './cityNames';
import { drawLabel } from './drawLabel';
import { pointsOf } from './labelOverlaps';
import { streetNames } from './streetNames';
import { drawStreets } from './streets';
import { TILE_PIXELS, type Tile } from './tile';
import { borderPath, isLand, landPath } from './worldMap';

const colors = {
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

export function drawTile(tile: Tile): string {
  const color = colors[tile.style];
  const land = landPath(tile);
  // Only the output size grows with the pixel ratio. The viewBox stays the same, so all
  // coordinates and widths below hold for both resolutions.
  const size = TILE_PIXELS * tile.pixelRatio;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 ${TILE_PIXELS} ${TILE_PIXELS}" fill="none" stroke-linejoin="round" stroke-linecap="round">
    <clipPath id="land"><path d="${land}"/></clipPath>
    <rect width="${TILE_PIXELS}" height="${TILE_PIXELS}" fill="${color.sea}"/>
    <path d="${land}" fill="${color.land}"/>
    <g clip-path="url(#land)">
      ${land && drawStreetMap(tile)}
      ${land && drawStreetNames(tile)}
    </g>
    ${drawLine(borderPath(tile), color.border, 0.8)}
    ${drawCityNames(tile)}
  </svg>`;
}

function drawStreetMap(tile: Tile): string {
  const color = colors[tile.style];
  const { roads, streets, lanes, rivers, parks, buildings } = drawStreets(tile);
  // Widths are in pixels at zoom level 14, and double with each level.
  const zoomFactor = 2 ** (tile.z - 14);
  // At zoom level 17 the factor is 8, so a lane would be 11.2 pixels wide and is capped at 9. At
  // level 10 a road would shrink to 0.19 pixels and is kept at 0.8.
  const laneWidth = Math.min(1.4 * zoomFactor, 9);
  const streetWidth = Math.min(2.2 * zoomFactor, 14);
  const roadWidth = Math.min(Math.max(3 * zoomFactor, 0.8), 22);
  const riverWidth = Math.max(24 * zoomFactor, 0.6);
  // Later shapes cover earlier ones: rivers interrupt lanes, while streets and roads cross rivers
  // like bridges. Each edge is drawn for all streets before their fill, so that no edge cuts
  // through a crossing of the same kind.
  return `
    <path d="${buildings}" fill="${color.building}"/>
    <path d="${parks}" fill="${color.park}"/>
    ${drawLine(lanes, color.lane, laneWidth)}
    ${drawLine(rivers, color.sea, riverWidth)}
    ${drawLine(streets, color.edge, streetWidth + 1)}
    ${drawLine(streets, color.street, streetWidth)}
    ${drawLine(roads, color.edge, roadWidth + 1.6)}
    ${drawLine(roads, color.road, roadWidth)}`;
}

/**
 * An empty path yields an empty string instead of an element.
 */
const drawLine = (path: string, color: string, width: number): string =>
  path && `<path d="${path}" stroke="${color}" stroke-width="${width.toFixed(2)}"/>`;

/** Draws the names of streets, rivers, parks and quarters. Leaves out names that would reach into the sea. */
function drawStreetNames(tile: Tile): string {
  const color = colors[tile.style];
  // The clip would cut a name at the coast, so a name is dropped if even one of its five points is
  // off the land. A name's kind selects its color, so each kind needs a matching entry in both
  // styles.
  return streetNames(tile, tile.language)
    .filter((name) => pointsOf(name).every((point) => isLand(tile, point)))
    .map((name) => drawLabel({ ...name, color: color[`${name.kind}Name`] }, color.land))
    .join('');
}

/**
 * These names are drawn outside the clip, so those of coastal cities may extend over the sea.
 */
function drawCityNames(tile: Tile): string {
  const color = colors[tile.style];
  return cityNames(tile, tile.language)
    .map((name) => drawLabel({ ...name, color: color.name }, color.land))
    .join('');
}
