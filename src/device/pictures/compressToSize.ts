export interface Bounds {
  width: number;
  height: number;
}

/** Draws the picture anew, of a quality from 0 to 100 and no smaller than the bounds. */
type Encode = (quality: number, bounds: Bounds) => Promise<Blob>;

const usualBounds: Bounds = { width: 1920, height: 1080 };
const smallestBounds: Bounds = { width: 800, height: 600 };
const MAX_PASSES = 20;

/**
 * Looks for the best rendition that stays below a number of bytes: first it lowers the quality, then the size.
 * A picture that resists is given as it was at the end.
 */
export async function compressToSize(
  size: number,
  target: number,
  encode: Encode,
  bounds = usualBounds,
): Promise<Blob> {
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
