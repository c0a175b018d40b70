import { handleTasks } from '../workers';
import { type Bounds, compressToSize } from './compressToSize';

// Decodes, scales and encodes pictures in a worker, because this work would freeze the app.

/** The shorter side of a thumbnail, in pixels. Albums show four thumbnails in a row. */
const THUMBNAIL_SIDE = 320;
/**
 * The number of pixels in a preview, which fills the screen. Larger pictures make animations stutter. The sides aren't
 * limited, so that long screenshots stay readable.
 */
const PREVIEW_PIXELS = 2048 * 1536;

export const tasks = {
  /** Compresses a picture to a JPEG of less than `target` bytes. */
  async compress({ file, target, bounds }: { file: Blob; target: number; bounds?: Bounds }): Promise<Blob> {
    const picture = await decode(file);
    // Most passes differ only in quality. They reuse the scaled picture.
    let drawn: { factor: number; canvas: OffscreenCanvas } | undefined;
    const encode = async (quality: number, least: Bounds) => {
      const factor = Math.min(1, Math.max(...ratios(least, picture)));
      if (drawn?.factor !== factor) drawn = { factor, canvas: draw(await scale(picture, factor)) };
      return encodeJpeg(drawn.canvas, quality);
    };
    return compressToSize(file.size, target, encode, bounds);
  },

  /** Cuts out an area, given in the picture's own pixels, and scales it down if it is larger than `most`. */
  async crop(order: { file: Blob; area: Area; most: Bounds }): Promise<Bounds & { file: Blob }> {
    const { file, area, most } = order;
    // Don't pass the area to `createImageBitmap`: for a rotated photo, Chromium would return another area.
    const part = openCanvas(area);
    part.drawImage(await decode(file), -area.x, -area.y);
    const picture = await scale(
      await closeAfterTask(Promise.resolve(part.canvas.transferToImageBitmap())),
      Math.min(...ratios(most, area)),
    );
    const { width, height } = picture;
    return { file: await encodeJpeg(draw(picture), 90), width, height };
  },

  /**
   * Returns a picture's size and thumbnail. Large pictures also get a smaller preview. So do pictures that may be
   * transparent: the preview shows them as the JPEG that will be sent.
   */
  async inspect(file: Blob): Promise<Bounds & { thumbnail: Blob; preview?: Blob }> {
    const picture = await decode(file);
    const { width, height } = picture;
    const factor = Math.sqrt(PREVIEW_PIXELS / (width * height));
    const large = await scale(picture, factor);
    const small = await scale(large, THUMBNAIL_SIDE / Math.min(large.width, large.height));
    return {
      width,
      height,
      preview: factor < 1 || file.type !== 'image/jpeg' ? await encodeJpeg(draw(large), 85) : undefined,
      thumbnail: await encodeJpeg(draw(small), 80),
    };
  },

  /** Scales a picture down to this share of its pixels. Transparent pixels stay transparent. */
  async lighten({ file, share }: { file: Blob; share: number }): Promise<Blob> {
    const picture = await scale(await decode(file), Math.sqrt(share));
    const context = openCanvas(picture);
    context.drawImage(picture, 0, 0);
    return context.canvas.convertToBlob({ type: 'image/webp', quality: 0.9 });
  },

  /** Returns a PNG with a mark in its lower right corner, at the given distances from the edges. */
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

/** The bitmaps of the current task. They are closed after it, because the browser would free their memory much later. */
const bitmaps: ImageBitmap[] = [];

handleTasks(async ({ task, order }: { task: keyof typeof tasks; order: never }): Promise<unknown> => {
  try {
    return await tasks[task](order);
  } finally {
    for (const picture of bitmaps.splice(0)) picture.close();
  }
});

/** Also applies the rotation that is stored in the file. */
const decode = (file: Blob) => closeAfterTask(createImageBitmap(file));

async function closeAfterTask(picture: Promise<ImageBitmap>): Promise<ImageBitmap> {
  bitmaps.push(await picture);
  return picture;
}

const ratios = (bounds: Bounds, picture: Bounds) => [
  bounds.width / picture.width,
  bounds.height / picture.height,
];

function scale(picture: ImageBitmap, factor: number): ImageBitmap | Promise<ImageBitmap> {
  if (factor >= 1) return picture;
  return closeAfterTask(
    createImageBitmap(picture, {
      resizeWidth: Math.max(1, Math.round(picture.width * factor)),
      resizeHeight: Math.max(1, Math.round(picture.height * factor)),
      resizeQuality: 'high',
    }),
  );
}

/**
 * Creates a canvas in main memory. On the graphics card, its pixels can get lost while the app is in the background,
 * and the photo would be sent black.
 */
const openCanvas = ({ width, height }: Bounds) =>
  new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;

function draw(picture: ImageBitmap): OffscreenCanvas {
  const context = openCanvas(picture);
  // JPEG has no transparency. Without a background, transparent pixels would turn black.
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, picture.width, picture.height);
  context.drawImage(picture, 0, 0);
  return context.canvas;
}

const encodeJpeg = (canvas: OffscreenCanvas, quality: number) =>
  canvas.convertToBlob({ type: 'image/jpeg', quality: quality / 100 });
