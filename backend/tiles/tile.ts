import type { Language } from '../formatting';

export const MAX_ZOOM = 20;
export const TILE_PIXELS = 256;

export type MapStyle = 'dark' | 'light';

export interface TilePosition {
  z: number;
  x: number;
  y: number;
}

export interface Tile extends TilePosition {
  style: MapStyle;
  /** The language of names on the map. */
  language: Language;
  /** The number of pixels for each of the tile's 256 units. High-resolution screens need 2. */
  pixelRatio: 1 | 2;
}
