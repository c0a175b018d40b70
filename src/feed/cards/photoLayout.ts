// All sizes are in units of 1/375 of the screen width.

interface Size {
  width: number;
  height: number;
}

const SHORT_SIDE = 150;
const MAX_HEIGHT = 200;

/** Returns the size of a post's only photo. Very tall or very wide photos are cropped. */
export function singlePhotoSize({ width, height }: Size, maxWidth: number): Size {
  // This also covers photos of unknown size, whose width and height are 0.
  if (width === height) return { width: SHORT_SIDE, height: SHORT_SIDE };
  const ratio = width / height;
  if (ratio < 1) return { width: SHORT_SIDE, height: Math.min(SHORT_SIDE / ratio, MAX_HEIGHT) };
  return { width: Math.min(SHORT_SIDE * ratio, maxWidth), height: SHORT_SIDE };
}

const ROW_WIDTH = 310;
const GAP = 1;
/** Keeps rounding errors from moving the last photo of a row to the next row. */
const TOLERANCE = 0.1;

// The side lengths at which two, three or four square photos fill a row.
const HALF = 154.5;
const THIRD = 102.67;
const QUARTER = 76.75;

const sidesByCount: Record<number, number[]> = {
  2: [HALF, HALF],
  3: [THIRD, THIRD, THIRD],
  4: [THIRD, THIRD, THIRD, THIRD],
  5: [HALF, HALF, THIRD, THIRD, THIRD],
  6: Array(6).fill(THIRD),
  7: [THIRD, THIRD, THIRD, QUARTER, QUARTER, QUARTER, QUARTER],
  8: Array(8).fill(QUARTER),
  9: Array(9).fill(THIRD),
};

/** Returns the side length of each photo. Two to nine photos are shown as squares. */
export const squareSides = (count: number): readonly number[] => sidesByCount[count] ?? [];

/** Returns the width of the grid. Four photos get a narrower grid, so that they wrap into two rows of two. */
export const gridWidth = (count: number) => (count === 4 ? 2 * THIRD + GAP : ROW_WIDTH) + TOLERANCE;
