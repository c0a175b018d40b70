/**
 * Sorts a copy, so the caller's array keeps its order, and takes the upper middle value: [4, 1, 3,
 * 2] gives 3. An empty array gives NaN.
 */
export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[sorted.length >> 1] ?? Number.NaN;
}
