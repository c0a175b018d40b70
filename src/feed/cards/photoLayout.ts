interface Size {
  width: number;
  height: number;
}

/** A picture alone: 150 on its shorter side, no higher than 200, no wider than given. */
export function singleSize({ width, height }: Size, widest: number): Size {
  const ratio = width / height;
  if (ratio < 1) return { width: 150, height: Math.min(150 / ratio, 200) };
  if (ratio > 1) return { width: Math.min(150 * ratio, widest), height: 150 };
  return { width: 150, height: 150 };
}

/** The sides of the squares for two, three and four photos in a row of 310 with gaps of 1. */
const [two, three, four] = [154.5, 102.67, 76.75];

const rows: Record<number, number[]> = {
  2: [two, two],
  3: [three, three, three],
  4: [three, three, three, three],
  5: [two, two, three, three, three],
  6: Array(6).fill(three),
  7: [three, three, three, four, four, four, four],
  8: Array(8).fill(four),
  9: Array(9).fill(three),
};

/** The side of each photo's square, in order; nothing for more than nine. */
export const squareSides = (count: number): readonly number[] => rows[count] ?? [];

/** Four photos stand two by two. */
export const blockWidth = (count: number) => (count === 4 ? 2 * three + 1.1 : 310.1);
