/*
 * Turns a picture order into a JPEG blob. The file is decoded once, then the order's shape selects
 * compression toward a byte target or cropping. Both ways end alike: the bitmap is scaled, then
 * drawn on a white canvas and encoded.
 */
import { doWork } from '@/device/workers';
import { type Bounds, compressToSize } from './compressToSize';
import type { CompressOrder, CropOrder, PictureOrder } from './pictures';

/* Decodes, scales and encodes pictures beside the app, which would stand still meanwhile. */

doWork(async (order: PictureOrder) => {
  // Turned upright as the camera noted it.
  const picture = await createImageBitmap(order.file);
  return 'target' in order ? compress(picture, order) : crop(picture, order);
});

function compress(picture: ImageBitmap, { file, target, bounds }: CompressOrder): Promise<Blob> {
  const encode = async (quality: number, { width, height }: Bounds) => {
    // The larger ratio wins, so the result covers the bounds instead of fitting inside them: 4000
    // × 3000 with bounds of 1000 × 1000 gives 1/3, thus 1333 × 1000. The cap of 1 prevents
    // enlarging.
    const scale = Math.min(1, Math.max(width / picture.width, height / picture.height));
    return encodeJpeg(await scaled(picture, scale), quality);
  };
  return compressToSize(file.size, target, encode, bounds);
}

async function crop(picture: ImageBitmap, { area, most }: CropOrder): Promise<Blob> {
  const { x, y, width, height } = area;
  const part = await createImageBitmap(picture, x, y, width, height);
  // Here the smaller ratio wins, so the result fits inside `most`: an area of 2000 × 1000 with
  // 1000 × 1000 becomes 1000 × 500.
  return encodeJpeg(await scaled(part, Math.min(1, most.width / width, most.height / height)), 90);
}

function scaled(picture: ImageBitmap, scale: number): Promise<ImageBitmap> | ImageBitmap {
  if (scale === 1) return picture;
  return createImageBitmap(picture, {
    resizeWidth: Math.round(picture.width * scale),
    resizeHeight: Math.round(picture.height * scale),
    resizeQuality: 'high',
  });
}

function encodeJpeg(picture: ImageBitmap, quality: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  const context = canvas.getContext('2d')!;
  // What is clear would turn black.
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, picture.width, picture.height);
  context.drawImage(picture, 0, 0);
  // Quality is passed around in percent, but the canvas expects 0 to 1.
  return canvas.convertToBlob({ type: 'image/jpeg', quality: quality / 100 });
}
