import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';

const PHOTO = 'node_modules/@vladmandic/face-api/demo/sample3.jpg';
const FRAMES = 30;
const SIDE = 640;

/** A film for the phone's camera, in which people side by side move up and down by so many pixels a second. */
export async function filmFace(name: string, nod: number, people = 1): Promise<string> {
  const width = SIDE / people;
  const input = await sharp(PHOTO)
    .extract({ left: 902, top: 27, width: 634, height: 634 })
    .resize(width, width)
    .toBuffer();
  const scene = await sharp({ create: { width: SIDE, height: SIDE, channels: 3, background: 'grey' } })
    .composite(
      Array.from({ length: people }, (_, at) => ({ input, left: at * width, top: (SIDE - width) / 2 })),
    )
    .png()
    .toBuffer();
  const frames = Array.from({ length: FRAMES }, (_, frame) => {
    const top = Math.round(80 + (nod / 2) * Math.sin((2 * Math.PI * frame) / FRAMES));
    return sharp(scene).extract({ left: 0, top, width: SIDE, height: 480 }).jpeg().toBuffer();
  });
  const film = join(tmpdir(), `quon-${name}-${process.pid}.mjpeg`);
  writeFileSync(film, Buffer.concat(await Promise.all(frames)));
  return film;
}
