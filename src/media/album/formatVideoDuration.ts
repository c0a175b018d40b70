/** Returns minutes and seconds, such as "00:07". */
export function formatVideoDuration(seconds: number): string {
  return [seconds / 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':');
}
