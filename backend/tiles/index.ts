import sharp from 'sharp';
import { languageOf } from '../formatting';
import { HttpError, type HttpRequest } from '../web/http';
import { drawInWorker } from './drawInWorker';
import { MAX_ZOOM, type MapStyle } from './tile';

const styles: Record<string, MapStyle> = { 'shenlan-style': 'dark', 'qianlan-style': 'light' };

const tilePath =
  /^styles\/(?<name>[a-z-]+)\/(?<z>\d{1,2})\/(?<x>\d{1,7})\/(?<y>\d{1,7})(?<resolution>@2x)?\.jpg$/;

/**
 * Serves map tiles at /styles/STYLE/Z/X/Y.jpg, and at Y@2x.jpg for high-resolution screens. The names on the
 * map are in the language of the request.
 *
 * Also serves a separate layer of names at cva_w/wmts, whose tiles are empty.
 */
export async function tiles({ request, response, path }: HttpRequest): Promise<void> {
  if (path === 'cva_w/wmts') {
    response
      .writeHead(200, { 'content-type': 'image/png', 'cache-control': 'max-age=604800' })
      .end(await emptyTile);
    return;
  }
  const { name = '', resolution, ...numbers } = path.match(tilePath)?.groups ?? {};
  const z = Number(numbers.z);
  const x = Number(numbers.x);
  const y = Number(numbers.y);
  const style = Object.hasOwn(styles, name) ? styles[name] : undefined;
  if (!style || z > MAX_ZOOM || x >= 2 ** z || y >= 2 ** z) throw new HttpError(404, 'No such tile');
  const language = languageOf(String(request.headers['accept-language']).slice(0, 2));
  const tile = await drawInWorker({ style, z, x, y, language, pixelRatio: resolution ? 2 : 1 });
  const cached = { 'cache-control': 'max-age=604800', vary: 'accept-language' };
  response.writeHead(200, { 'content-type': 'image/jpeg', ...cached }).end(tile);
}

/** Starts the process that draws tiles, so that the first tile is as fast as the others. */
export async function prepareTiles(): Promise<void> {
  await drawInWorker({ style: 'light', z: 14, x: 13720, y: 6694, language: 'zh', pixelRatio: 1 });
}

const transparent = { r: 0, g: 0, b: 0, alpha: 0 };
const emptyTile = sharp({ create: { width: 256, height: 256, channels: 4, background: transparent } })
  .png()
  .toBuffer();
