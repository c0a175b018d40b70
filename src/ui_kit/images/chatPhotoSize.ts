const WIDTH = 145;
/** As any bubble has: a single line, cut out of a screenshot, can still be seen and touched. */
const MIN_HEIGHT = 36;
const MAX_HEIGHT = 193;

/** A photo among messages takes its room before it is there, so that nothing moves when it comes. */
export function chatPhotoSize({ width, height }: { width: number; height: number }) {
  const shown = width > 0 && height > 0 ? (height * WIDTH) / width : WIDTH;
  return { width: WIDTH, height: Math.min(Math.max(shown, MIN_HEIGHT), MAX_HEIGHT) };
}
