import { tileHost } from '@/app/addresses';
import type { Language } from '@/app/texts/texts';
import { request } from '@/device/http';
import { mediaType } from '@/device/mediaFile';
import type { LoadTile } from './TileLayer';

const TIMEOUT_MS = 8000;

/** `language` is the language of the street and city names. */
function createTileLoader(style: string, language: Language): LoadTile {
  return async (z, x, y) => {
    const suffix = devicePixelRatio > 1 ? '@2x' : '';
    const url = `${tileHost}/styles/${style}/${z}/${x}/${y}${suffix}.jpg`;
    const headers = { 'accept-language': language };
    const signal = AbortSignal.timeout(TIMEOUT_MS);
    const load = async (cache: RequestCache) => {
      const response = await request(url, { userAgent: 'QuonMap/1.0', cache, headers, signal });
      const file = await response.blob();
      const isImage = (await mediaType(file)) !== undefined;
      if (!response.ok || !isImage) throw new Error(`HTTP ${response.status} for a map tile`);
      return file;
    };
    // Prefer the browser's cache, because it works offline. If it contains an error or the login page of a
    // public Wi-Fi instead of the tile, download the tile again.
    return load('force-cache').catch(() => load('reload'));
  };
}

const loaders = new Map<string, LoadTile>();

/**
 * Returns the tile loader for a theme and a language. Returns the same function each time, because the map
 * reloads all tiles when the function changes.
 */
export function mapTiles(isDark: boolean, language: Language): LoadTile {
  const style = isDark ? 'shenlan-style' : 'qianlan-style';
  const loader = loaders.get(style + language) ?? createTileLoader(style, language);
  loaders.set(style + language, loader);
  return loader;
}
