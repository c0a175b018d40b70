const weekInMs = 7 * 24 * 60 * 60 * 1000;

/**
 * Writes a local time by a pattern such as "yyyy-MM-dd HH:mm". A doubled token is padded to two digits, a single
 * one is plain. No time gives an empty text.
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

/** A day or time as the back end writes it: "2026-05-14", "2026-05-14 20:26". A day alone would be read as Greenwich's. */
export const parseDate = (text: string): Date => new Date(text.length > 10 ? text : `${text} 00:00`);

/** Whether a weekday's name still tells which day is meant: at most 7 days apart and within one week. */
export function isWithinPastWeek(epochMs: number, now = Date.now()): boolean {
  if (epochMs <= 0) return false;
  const earlier = new Date(Math.min(epochMs, now));
  const later = new Date(Math.max(epochMs, now));
  return weekday(later) >= weekday(earlier) && later.getTime() - earlier.getTime() <= weekInMs;
}

/** Monday 1 to Sunday 7. */
const weekday = (date: Date) => date.getDay() || 7;
