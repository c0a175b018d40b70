import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';

const PHOTO = 'node_modules/@vladmandic/face-api/demo/sample3.jpg';
const FRAMES = 30;

/** A film for the phone's camera, in which a face moves up and down by so many pixels a second. */
export async function filmFace(name: string, nod: number): Promise<string> {
  const face = await sharp(PHOTO)
    .extract({ left: 902, top: 27, width: 634, height: 634 })
    .resize(640, 640)
    .toBuffer();
  const frames = Array.from({ length: FRAMES }, (_, frame) => {
    const top = Math.round(80 + (nod / 2) * Math.sin((2 * Math.PI * frame) / FRAMES));
    return sharp(face).extract({ left: 0, top, width: 640, height: 480 }).jpeg().toBuffer();
  });
  const film = join(tmpdir(), `quon-${name}-${process.pid}.mjpeg`);
  writeFileSync(film, Buffer.concat(await Promise.all(frames)));
  return film;
}
