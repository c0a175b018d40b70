/** Formats counts from 10,000 in units of ten thousand, as is usual in China: 12,345 becomes "1.2w". */
export function formatCount(count: number): string {
  return count < 10_000 ? String(count) : `${(count / 10_000).toFixed(1)}w`;
}
