const WEEK_MS = 7 * 24 * 60 * 60 * 1000;

/**
 * Formats a local time with a pattern such as "yyyy-MM-dd HH:mm". Doubled tokens are padded to two digits, single
 * ones aren't. Returns an empty text without a date.
 */
export function formatDate(date: Date | undefined, pattern: string): string {
  if (!date) return '';
  const year = String(date.getFullYear());
  const values: [token: string, padded: string, value: number][] = [
    ['M', 'MM', date.getMonth() + 1],
    ['d', 'dd', date.getDate()],
    ['H', 'HH', date.getHours()],
    ['m', 'mm', date.getMinutes()],
    ['s', 'ss', date.getSeconds()],
    ['S', 'SSS', date.getMilliseconds()],
  ];
  const withYear = pattern.replaceAll('yyyy', year).replaceAll('yy', year.slice(-2));
  return values.reduce(
    (text, [token, padded, value]) =>
      text.includes(padded)
        ? text.replaceAll(padded, String(value).padStart(2, '0'))
        : text.replaceAll(token, String(value)),
    withYear,
  );
}

/**
 * Parses the server's dates, such as "2026-05-14" or "2026-05-14 20:26", as local times. `new Date` would read a date
 * without a time as UTC.
 */
export const parseDate = (text: string): Date => new Date(text.length > 10 ? text : `${text} 00:00`);

/**
 * Whether a weekday's name is enough to identify the date: it is at most 7 days ago, and its weekday isn't later than
 * today's.
 */
export function isWithinPastWeek(epochMs: number, now = Date.now()): boolean {
  if (epochMs <= 0) return false;
  const earlier = new Date(Math.min(epochMs, now));
  const later = new Date(Math.max(epochMs, now));
  return weekday(later) >= weekday(earlier) && later.getTime() - earlier.getTime() <= WEEK_MS;
}

/** Monday 1 to Sunday 7. */
const weekday = (date: Date) => date.getDay() || 7;
