/** Returns minutes and seconds, such as "00:07". */
export function formatVideoDuration(seconds: number): string {
  const format = (part: number) => String(Math.floor(part)).padStart(2, '0');
  return `${format(seconds / 60)}:${format(seconds % 60)}`;
}
