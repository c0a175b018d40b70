/*
 * Answers messages that ask for a map tile, sending back the request's id with either a JPEG or
 * the error as text.
 */
import sharp from 'sharp';
import type { TileRequest, TileResponse } from './drawInWorker';
import { drawTile } from './drawTile';

process.on('message', async ({ id, ...tile }: TileRequest) => {
  let response: TileResponse;
  try {
    const svg = Buffer.from(drawTile(tile));
    response = { id, tile: await sharp(svg).jpeg({ quality: 88 }).toBuffer() };
  } catch (error) {
    response = { id, error: String(error) };
  }
  process.send?.(response);
});
process.on('disconnect', () => process.exit());
