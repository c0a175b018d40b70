import { tileHost } from '@/app/addresses';
import type { Language } from '@/app/texts/texts';
import { request } from '@/device/http';
import { mediaType } from '@/device/mediaFile';
import type { LoadTile } from './TileLayer';

const TIME_LIMIT = 8000;

/** The browser keeps what it has loaded and answers with it, also without a network. */
const tilesOf = (style: string, language: Language): LoadTile => {
  return async (z, x, y) => {
    const sharp = devicePixelRatio > 1 ? '@2x' : '';
    const address = `${tileHost}/styles/${style}/${z}/${x}/${y}${sharp}.jpg`;
    // Streets and cities have their names in the app's language.
    const headers = { 'accept-language': language };
    const signal = AbortSignal.timeout(TIME_LIMIT);
    const ask = async (cache: RequestCache) => {
      const answer = await request(address, { userAgent: 'QuonMap/1.0', cache, headers, signal });
      const file = await answer.blob();
      if (!answer.ok || !(await mediaType(file))) throw new Error(`HTTP ${answer.status} for a map tile`);
      return file;
    };
    // It has kept failures, too, and the login page of a hotel's network: those it must not answer with.
    return ask('force-cache').catch(() => ask('reload'));
  };
};

const loaders = new Map<string, LoadTile>();

/** The same function for the same looks: another one draws the whole map anew. */
export function mapTiles(isDark: boolean, language: Language): LoadTile {
  const style = isDark ? 'shenlan-style' : 'qianlan-style';
  const load = loaders.get(style + language) ?? tilesOf(style, language);
  loaders.set(style + language, load);
  return load;
}
