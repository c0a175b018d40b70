interface Size {
  width: number;
  height: number;
}

/**
 * All sizes are in design units. The shorter side is 150, unless the photo would become too high or too wide.
 */
export function singlePhotoSize({ width, height }: Size, maxWidth: number): Size {
  const ratio = width / height;
  if (ratio < 1) return { width: 150, height: Math.min(150 / ratio, 200) };
  if (ratio > 1) return { width: Math.min(150 * ratio, maxWidth), height: 150 };
  return { width: 150, height: 150 };
}

/** The side of each square if two, three or four of them fill a row of 310 design units, with gaps of 1. */
const [two, three, four] = [154.5, 102.67, 76.75];

const sidesByCount: Record<number, number[]> = {
  2: [two, two],
  3: [three, three, three],
  4: [three, three, three, three],
  5: [two, two, three, three, three],
  6: Array(6).fill(three),
  7: [three, three, three, four, four, four, four],
  8: Array(8).fill(four),
  9: Array(9).fill(three),
};

/** The side of each photo's square, for two to nine photos. */
export const squareSides = (count: number): readonly number[] => sidesByCount[count] ?? [];

/** Four photos form two rows of two. The extra 0.1 keeps rounding errors from wrapping a row. */
export const gridWidth = (count: number) => (count === 4 ? 2 * three + 1.1 : 310.1);
