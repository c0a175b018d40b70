import { handleTasks } from '../workers';
import { type Bounds, compressToSize } from './compressToSize';

// Decodes, scales and encodes pictures in a worker, because this work would freeze the app.

/** The shorter side of a thumbnail, in pixels. */
const THUMBNAIL_SIDE = 320;
/**
 * The maximum number of pixels in a preview, which fills the screen. Larger pictures make animations stutter.
 * There is no limit for a single side, so that long screenshots stay readable.
 */
const PREVIEW_PIXELS = 2048 * 1536;

/** A rectangle within a picture, in the picture's own pixels. */
export interface Area extends Bounds {
  x: number;
  y: number;
}

export const tasks = {
  /** Compresses a picture to a JPEG of less than `target` bytes. */
  async compress({ file, target, bounds }: { file: Blob; target: number; bounds?: Bounds }): Promise<Blob> {
    const picture = await decode(file);
    // Most passes change only the quality, so they can reuse the scaled picture.
    let drawn: { factor: number; canvas: OffscreenCanvas } | undefined;
    const encode = async (quality: number, minSize: Bounds) => {
      const factor = Math.min(1, Math.max(...ratios(minSize, picture)));
      if (drawn?.factor !== factor) drawn = { factor, canvas: draw(await scale(picture, factor)) };
      return encodeJpeg(drawn.canvas, quality);
    };
    return compressToSize(file.size, target, encode, bounds);
  },

  /** Cuts out an area, and scales it down if it is larger than `maxSize`. */
  async crop(input: { file: Blob; area: Area; maxSize: Bounds }): Promise<Bounds & { file: Blob }> {
    const { file, area, maxSize } = input;
    // Don't pass the area to `createImageBitmap`: Chromium crops rotated photos in the wrong place.
    const part = openCanvas(area);
    part.drawImage(await decode(file), -area.x, -area.y);
    const cropped = await closeAfterTask(part.canvas.transferToImageBitmap());
    const picture = await scale(cropped, Math.min(...ratios(maxSize, area)));
    const { width, height } = picture;
    return { file: await encodeJpeg(draw(picture), 90), width, height };
  },

  /**
   * Returns a picture's size and thumbnail. Large pictures also get a smaller preview. Pictures that may be
   * transparent get a JPEG preview, because they will be sent as JPEGs.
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

  /**
   * Scales down a picture. `share` is the fraction of its pixels that remains. Transparent pixels stay
   * transparent.
   */
  async shrink({ file, share }: { file: Blob; share: number }): Promise<Blob> {
    const picture = await scale(await decode(file), Math.sqrt(share));
    const context = openCanvas(picture);
    context.drawImage(picture, 0, 0);
    return context.canvas.convertToBlob({ type: 'image/webp', quality: 0.9 });
  },

  /** Adds a watermark in the lower right corner, at the given distances from the edges. Returns a PNG. */
  async watermark(input: { file: Blob; mark: ImageBitmap; right: number; bottom: number }): Promise<Blob> {
    const { file, mark, right, bottom } = input;
    const picture = await decode(file);
    const { width, height } = picture;
    const context = openCanvas(picture);
    context.drawImage(picture, 0, 0);
    context.drawImage(mark, width - right - mark.width, height - bottom - mark.height);
    return context.canvas.convertToBlob({ type: 'image/png' });
  },
};

/**
 * The bitmaps of the current task. A worker runs only one task at a time. The bitmaps are closed after the
 * task, because garbage collection would free their memory much later.
 */
const bitmaps: ImageBitmap[] = [];

// `input` has the type `never`, because each task has another input. `runTask` checks that they match.
handleTasks(async ({ task, input }: { task: keyof typeof tasks; input: never }): Promise<unknown> => {
  try {
    return await tasks[task](input);
  } finally {
    for (const bitmap of bitmaps.splice(0)) bitmap.close();
  }
});

/** Decodes a picture. The browser rotates it by its EXIF orientation. */
const decode = (file: Blob) => closeAfterTask(createImageBitmap(file));

async function closeAfterTask(creation: ImageBitmap | Promise<ImageBitmap>): Promise<ImageBitmap> {
  const bitmap = await creation;
  bitmaps.push(bitmap);
  return bitmap;
}

/** The scale factors from the picture to the bounds, horizontally and vertically. */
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
 * Creates a canvas in main memory. The browser may discard a canvas on the GPU while the app is in the
 * background, and the photo would turn black.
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

/** `quality` is between 0 and 100. */
const encodeJpeg = (canvas: OffscreenCanvas, quality: number) =>
  canvas.convertToBlob({ type: 'image/jpeg', quality: quality / 100 });
