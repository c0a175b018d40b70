import sharp from 'sharp';
import { WebError, type WebRequest } from '../web';
import { drawAside } from './drawAside';
import type { MapStyle } from './drawTile';

const styles: Record<string, MapStyle> = { 'shenlan-style': 'dark', 'qianlan-style': 'light' };
const deepest = 18;

/** Map tiles at /styles/STYLE/Z/X/Y.jpg, and the national map service's layer of names, which is empty here. */
export async function tiles({ response, path }: WebRequest): Promise<void> {
  if (path === 'cva_w/wmts') {
    response
      .writeHead(200, { 'content-type': 'image/png', 'cache-control': 'max-age=604800' })
      .end(await nothing);
    return;
  }
  const [, name = '', ...numbers] =
    path.match(/^styles\/([a-z-]+)\/(\d{1,2})\/(\d{1,6})\/(\d{1,6})\.jpg$/) ?? [];
  const [z = 0, x = 0, y = 0] = numbers.map(Number);
  const style = Object.hasOwn(styles, name) ? styles[name] : undefined;
  if (!style || z > deepest || x >= 2 ** z || y >= 2 ** z) throw new WebError(404, 'No such tile');
  const tile = await drawAside({ style, z, x, y });
  response.writeHead(200, { 'content-type': 'image/jpeg', 'cache-control': 'max-age=604800' }).end(tile);
}

const transparent = { r: 0, g: 0, b: 0, alpha: 0 };
const nothing = sharp({ create: { width: 256, height: 256, channels: 4, background: transparent } })
  .png()
  .toBuffer();
