import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';

const PHOTO = 'node_modules/@vladmandic/face-api/demo/sample3.jpg';
/** The part of the photo that shows a single face, in pixels. */
const FACE = { left: 902, top: 27, width: 634, height: 634 };

/** The frames are cut out of the middle of a square picture, so that the picture can move up and down. */
const SIDE = 640;
const FRAME_HEIGHT = 480;
const FRAMES = 30;

/** The vertical positions of the facial features in the square picture, in pixels. */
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
  const face = await sharp(PHOTO).extract(FACE).resize(SIDE, SIDE).toBuffer();
  const frames = Array.from({ length: FRAMES }, async (_, index) => {
    const phase = Math.sin((2 * Math.PI * index) / FRAMES);
    const person = await lowerNose(face, Math.round(nod * phase));
    const top = (SIDE - FRAME_HEIGHT) / 2 + Math.round((move / 2) * phase);
    return sharp(await placeSideBySide(person, people))
      .extract({ left: 0, top, width: SIDE, height: FRAME_HEIGHT })
      .jpeg()
      .toBuffer();
  });
  const path = join(tmpdir(), `quon-${name}-${process.pid}.mjpeg`);
  writeFileSync(path, Buffer.concat(await Promise.all(frames)));
  return path;
}

/** Returns a square picture that shows the same person several times. */
async function placeSideBySide(person: Buffer, count: number): Promise<Buffer> {
  const width = SIDE / count;
  const input = await sharp(person).resize(width, width).toBuffer();
  const top = (SIDE - width) / 2;
  const copies = Array.from({ length: count }, (_, index) => ({ input, left: index * width, top }));
  const background = sharp({ create: { width: SIDE, height: SIDE, channels: 3, background: 'grey' } });
  return background.composite(copies).png().toBuffer();
}

/** Moves the nose down by stretching the part above it and compressing the part below it. */
async function lowerNose(face: Buffer, pixels: number): Promise<Buffer> {
  const resizedPart = (top: number, bottom: number, height: number) =>
    sharp(face)
      .extract({ left: 0, top, width: SIDE, height: bottom - top })
      .resize(SIDE, height, { fit: 'fill' })
      .toBuffer();
  return sharp(face)
    .composite([
      { input: await resizedPart(EYES, NOSE, NOSE - EYES + pixels), left: 0, top: EYES },
      { input: await resizedPart(NOSE, CHIN, CHIN - NOSE - pixels), left: 0, top: NOSE + pixels },
    ])
    .png()
    .toBuffer();
}
