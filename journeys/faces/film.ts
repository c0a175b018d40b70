import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';

const PHOTO = 'node_modules/@vladmandic/face-api/demo/sample3.jpg';
const FRAMES = 30;
const SIDE = 640;

/** How far down in the picture. */
const [EYES, NOSE, CHIN] = [304, 368, 478];

interface Acting {
  people?: number;
  /** By so many pixels the picture goes up and down, as if somebody held a photo before the camera. */
  move?: number;
  /** By so many the nose comes nearer to the eyes and to the chin, as it does in a nod. */
  nod?: number;
}

/** A film for the phone's camera, a second long, with people side by side. */
export async function filmFace(name: string, { people = 1, move = 0, nod = 0 }: Acting): Promise<string> {
  const width = SIDE / people;
  const photo = await sharp(PHOTO)
    .extract({ left: 902, top: 27, width: 634, height: 634 })
    .resize(SIDE, SIDE)
    .toBuffer();
  const frames = Array.from({ length: FRAMES }, async (_, frame) => {
    const phase = Math.sin((2 * Math.PI * frame) / FRAMES);
    const input = await sharp(await lowerNose(photo, Math.round(nod * phase)))
      .resize(width, width)
      .toBuffer();
    const scene = sharp({ create: { width: SIDE, height: SIDE, channels: 3, background: 'grey' } }).composite(
      Array.from({ length: people }, (_, at) => ({ input, left: at * width, top: (SIDE - width) / 2 })),
    );
    const top = Math.round(80 + (move / 2) * phase);
    return sharp(await scene.png().toBuffer())
      .extract({ left: 0, top, width: SIDE, height: 480 })
      .jpeg()
      .toBuffer();
  });
  const film = join(tmpdir(), `quon-${name}-${process.pid}.mjpeg`);
  writeFileSync(film, Buffer.concat(await Promise.all(frames)));
  return film;
}

/** Eyes and chin stay where they are; what lies between is stretched on one side of the nose and pressed on the other. */
async function lowerNose(photo: Buffer, by: number): Promise<Buffer> {
  const part = (top: number, bottom: number, height: number) =>
    sharp(photo)
      .extract({ left: 0, top, width: SIDE, height: bottom - top })
      .resize(SIDE, height, { fit: 'fill' })
      .toBuffer();
  return sharp(photo)
    .composite([
      { input: await part(EYES, NOSE, NOSE - EYES + by), left: 0, top: EYES },
      { input: await part(NOSE, CHIN, CHIN - NOSE - by), left: 0, top: NOSE + by },
    ])
    .png()
    .toBuffer();
}
