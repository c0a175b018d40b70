import { tileHost } from '@/app/addresses';
import type { Language } from '@/app/texts/texts';
import { request } from '@/device/http';
import { mediaType } from '@/device/mediaFile';
import type { LoadTile } from './TileLayer';

const TIMEOUT_MS = 8000;

const createTileLoader = (style: string, language: Language): LoadTile => {
  return async (z, x, y) => {
    const suffix = devicePixelRatio > 1 ? '@2x' : '';
    const address = `${tileHost}/styles/${style}/${z}/${x}/${y}${suffix}.jpg`;
    // The language of street and city names.
    const headers = { 'accept-language': language };
    const signal = AbortSignal.timeout(TIMEOUT_MS);
    const load = async (cache: RequestCache) => {
      const response = await request(address, { userAgent: 'QuonMap/1.0', cache, headers, signal });
      const file = await response.blob();
      if (!response.ok || !(await mediaType(file))) throw new Error(`HTTP ${response.status} for a map tile`);
      return file;
    };
    // Uses the browser's cache, which also works offline. It may contain an error, or the login page of a public
    // Wi-Fi.
    return load('force-cache').catch(() => load('reload'));
  };
};

const loaders = new Map<string, LoadTile>();

/**
 * Returns the same function each time for the same theme and language, because a new one makes the map load all
 * tiles.
 */
export function mapTiles(isDark: boolean, language: Language): LoadTile {
  const style = isDark ? 'shenlan-style' : 'qianlan-style';
  const loader = loaders.get(style + language) ?? createTileLoader(style, language);
  loaders.set(style + language, loader);
  return loader;
}
