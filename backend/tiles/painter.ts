import sharp from 'sharp';
import type { TileAnswer, TileQuestion } from './drawAside';
import { drawTile } from './drawTile';

/** The process that draws tiles. It ends with the back end. */
process.on('message', async ({ id, ...question }: TileQuestion) => {
  let answer: TileAnswer;
  try {
    const svg = Buffer.from(drawTile(question));
    answer = { id, tile: await sharp(svg).jpeg({ quality: 88 }).toBuffer() };
  } catch (error) {
    answer = { id, problem: String(error) };
  }
  process.send?.(answer);
});
process.on('disconnect', () => process.exit());
