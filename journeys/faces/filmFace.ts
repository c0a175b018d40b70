import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';

const PHOTO = 'node_modules/@vladmandic/face-api/demo/sample3.jpg';
const FRAMES = 30;
const SIDE = 640;

/** The vertical positions of the facial features, in pixels. */
const EYES = 304;
const NOSE = 368;
const CHIN = 478;

interface Scene {
  /** The number of people in the picture, side by side. */
  people?: number;
  /**
   * The whole picture moves up and down by this many pixels, like a photo that is held in front of the
   * camera.
   */
  move?: number;
  /**
   * The nose moves up and down by this many pixels while the eyes and the chin stay in place, as when
   * nodding.
   */
  nod?: number;
}

/** Creates a video of one second for the fake camera, and returns its path. */
export async function filmFace(name: string, { people = 1, move = 0, nod = 0 }: Scene): Promise<string> {
  const width = SIDE / people;
  const photo = await sharp(PHOTO)
    .extract({ left: 902, top: 27, width: 634, height: 634 })
    .resize(SIDE, SIDE)
    .toBuffer();
  const frames = Array.from({ length: FRAMES }, async (_, frame) => {
    const phase = Math.sin((2 * Math.PI * frame) / FRAMES);
    const person = await sharp(await lowerNose(photo, Math.round(nod * phase)))
      .resize(width, width)
      .toBuffer();
    const background = sharp({ create: { width: SIDE, height: SIDE, channels: 3, background: 'grey' } });
    const scene = background.composite(
      Array.from({ length: people }, (_, index) => ({
        input: person,
        left: index * width,
        top: (SIDE - width) / 2,
      })),
    );
    const top = Math.round(80 + (move / 2) * phase);
    return sharp(await scene.png().toBuffer())
      .extract({ left: 0, top, width: SIDE, height: 480 })
      .jpeg()
      .toBuffer();
  });
  const path = join(tmpdir(), `quon-${name}-${process.pid}.mjpeg`);
  writeFileSync(path, Buffer.concat(await Promise.all(frames)));
  return path;
}

/** Moves the nose down by stretching the part above it and compressing the part below it. */
async function lowerNose(photo: Buffer, pixels: number): Promise<Buffer> {
  const resizedPart = (top: number, bottom: number, height: number) =>
    sharp(photo)
      .extract({ left: 0, top, width: SIDE, height: bottom - top })
      .resize(SIDE, height, { fit: 'fill' })
      .toBuffer();
  return sharp(photo)
    .composite([
      { input: await resizedPart(EYES, NOSE, NOSE - EYES + pixels), left: 0, top: EYES },
      { input: await resizedPart(NOSE, CHIN, CHIN - NOSE - pixels), left: 0, top: NOSE + pixels },
    ])
    .png()
    .toBuffer();
}
