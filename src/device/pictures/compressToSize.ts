export interface Bounds {
  width: number;
  height: number;
}

/** Encodes the picture in the smallest size that covers the bounds, with a quality from 0 to 100. */
type Encode = (quality: number, bounds: Bounds) => Promise<Blob>;

const usualBounds: Bounds = { width: 1920, height: 1080 };
const smallestBounds: Bounds = { width: 800, height: 600 };
const MAX_PASSES = 20;

/**
 * Compresses a picture of `size` bytes to less than `target` bytes. Lowers the quality first, then the
 * dimensions. The result is larger than the target if even the last pass doesn't reach it.
 */
export async function compressToSize(
  size: number,
  target: number,
  encode: Encode,
  bounds = usualBounds,
): Promise<Blob> {
  // If the picture is already small enough, a single pass with a high quality usually suffices.
  if (size < target) {
    const file = await encode(90, usualBounds);
    if (file.size <= target) return file;
  }
  let quality = 90;
  for (let pass = 1; ; pass++) {
    const file = await encode(quality, bounds);
    if (file.size < target || pass === MAX_PASSES) return file;
    if (quality > 0) {
      quality -= 10;
    } else {
      quality = 70;
      bounds = {
        width: Math.max(Math.round(bounds.width * 0.9), smallestBounds.width),
        height: Math.max(Math.round(bounds.height * 0.9), smallestBounds.height),
      };
    }
  }
}
