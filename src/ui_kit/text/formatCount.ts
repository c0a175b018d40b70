/** A count on a card: whole below ten thousand, then in ten thousands with one decimal. */
export function formatCount(count: number): string {
  return count < 10_000 ? String(count) : `${(count / 10_000).toFixed(1)}w`;
}
