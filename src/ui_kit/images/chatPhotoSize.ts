import { clamp } from '../gestures/clamp';

/** In units of 1/375 of the screen width. */
const WIDTH = 145;
/** The minimum height of a chat bubble, so that very wide photos can still be seen and tapped. */
const MIN_HEIGHT = 36;
const MAX_HEIGHT = 193;

/**
 * Returns the size at which a chat shows a photo. The space is reserved while the photo loads, so that the
 * messages don't move.
 */
export function chatPhotoSize({ width, height }: { width: number; height: number }) {
  const isSizeKnown = width > 0 && height > 0;
  const scaledHeight = isSizeKnown ? (height * WIDTH) / width : WIDTH;
  return { width: WIDTH, height: clamp(scaledHeight, MIN_HEIGHT, MAX_HEIGHT) };
}
