import { doWork } from '../workers';
import { type Bounds, compressToSize } from './compressToSize';

/* Decodes, scales and encodes pictures beside the app, which would stand still meanwhile. */

/** The shorter side of a picture in an album; phones show four in a row. */
const THUMBNAIL = 320;
/**
 * The pixels of a picture that fills a phone's screen. More would hold up what moves on it. A long screenshot has as
 * many, and can be read.
 */
const SCREEN = 2048 * 1536;

export const tasks = {
  /** A JPEG below a size in bytes. */
  async compress({ file, target, bounds }: { file: Blob; target: number; bounds?: Bounds }): Promise<Blob> {
    const picture = await decode(file);
    // Only another size is drawn anew: most passes differ in their quality alone.
    let drawn: { factor: number; canvas: OffscreenCanvas } | undefined;
    const encode = async (quality: number, least: Bounds) => {
      const factor = Math.min(1, Math.max(...ratios(least, picture)));
      if (drawn?.factor !== factor) drawn = { factor, canvas: draw(await scale(picture, factor)) };
      return encodeJpeg(drawn.canvas, quality);
    };
    return compressToSize(file.size, target, encode, bounds);
  },

  /** A part of the picture in its own pixels, made smaller to fit into `most`, but never larger. */
  async crop(order: { file: Blob; area: Area; most: Bounds }): Promise<Bounds & { file: Blob }> {
    const { file, area, most } = order;
    // Asked for a part of a photograph that was taken sideways, Chromium gives another one. Drawing is right.
    const part = openCanvas(area);
    part.drawImage(await decode(file), -area.x, -area.y);
    const picture = await scale(
      await hold(Promise.resolve(part.canvas.transferToImageBitmap())),
      Math.min(...ratios(most, area)),
    );
    const { width, height } = picture;
    return { file: await encodeJpeg(draw(picture), 90), width, height };
  },

  /** A picture's size, and others to show in its place where it is large or may be clear: it is sent as a JPEG, too. */
  async inspect(file: Blob): Promise<Bounds & { thumbnail: Blob; preview?: Blob }> {
    const picture = await decode(file);
    const { width, height } = picture;
    const factor = Math.sqrt(SCREEN / (width * height));
    const large = await scale(picture, factor);
    const small = await scale(large, THUMBNAIL / Math.min(large.width, large.height));
    return {
      width,
      height,
      preview: factor < 1 || file.type !== 'image/jpeg' ? await encodeJpeg(draw(large), 85) : undefined,
      thumbnail: await encodeJpeg(draw(small), 80),
    };
  },

  /** Keeps this share of the pixels, and what is clear. */
  async lighten({ file, share }: { file: Blob; share: number }): Promise<Blob> {
    const picture = await scale(await decode(file), Math.sqrt(share));
    const context = openCanvas(picture);
    context.drawImage(picture, 0, 0);
    return context.canvas.convertToBlob({ type: 'image/webp', quality: 0.9 });
  },

  /** A PNG with a mark near its lower right corner, as far from both edges as given. */
  async stamp(order: { file: Blob; mark: ImageBitmap; right: number; bottom: number }): Promise<Blob> {
    const { file, mark, right, bottom } = order;
    const picture = await decode(file);
    const { width, height } = picture;
    const context = openCanvas(picture);
    context.drawImage(picture, 0, 0);
    context.drawImage(mark, width - right - mark.width, height - bottom - mark.height);
    return context.canvas.convertToBlob({ type: 'image/png' });
  },
};

export interface Area extends Bounds {
  x: number;
  y: number;
}

/** What the work at hand holds. Left to the browser, it would fill the memory long after. */
const held: ImageBitmap[] = [];

doWork(async ({ task, order }: { task: keyof typeof tasks; order: never }): Promise<unknown> => {
  try {
    return await tasks[task](order);
  } finally {
    for (const picture of held.splice(0)) picture.close();
  }
});

/** Upright, as the camera noted it. */
const decode = (file: Blob) => hold(createImageBitmap(file));

async function hold(picture: Promise<ImageBitmap>): Promise<ImageBitmap> {
  held.push(await picture);
  return picture;
}

const ratios = (bounds: Bounds, picture: Bounds) => [
  bounds.width / picture.width,
  bounds.height / picture.height,
];

function scale(picture: ImageBitmap, factor: number): ImageBitmap | Promise<ImageBitmap> {
  if (factor >= 1) return picture;
  return hold(
    createImageBitmap(picture, {
      resizeWidth: Math.max(1, Math.round(picture.width * factor)),
      resizeHeight: Math.max(1, Math.round(picture.height * factor)),
      resizeQuality: 'high',
    }),
  );
}

/**
 * Its pixels lie in the memory. The graphics card may lose them while the app is in the background, and photos were sent
 * black.
 */
const openCanvas = ({ width, height }: Bounds) =>
  new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;

function draw(picture: ImageBitmap): OffscreenCanvas {
  const context = openCanvas(picture);
  // What is clear would turn black.
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, picture.width, picture.height);
  context.drawImage(picture, 0, 0);
  return context.canvas;
}

const encodeJpeg = (canvas: OffscreenCanvas, quality: number) =>
  canvas.convertToBlob({ type: 'image/jpeg', quality: quality / 100 });
