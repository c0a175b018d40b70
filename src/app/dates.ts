export const MINUTE_MS = 60 * 1000;
export const HOUR_MS = 60 * MINUTE_MS;
export const DAY_MS = 24 * HOUR_MS;
const WEEK_MS = 7 * DAY_MS;

/**
 * Formats a local time with a pattern such as "yyyy-MM-dd HH:mm". "MM" is padded to two digits, "M" isn't.
 * Returns an empty string if there is no date.
 */
export function formatDate(date: Date | undefined, pattern: string): string {
  if (!date) return '';
  const values: Record<string, number> = {
    y: date.getFullYear(),
    M: date.getMonth() + 1,
    d: date.getDate(),
    H: date.getHours(),
    m: date.getMinutes(),
    s: date.getSeconds(),
    S: date.getMilliseconds(),
  };
  return pattern.replace(/([yMdHmsS])\1*/g, (token, letter: string) => {
    const value = String(values[letter]);
    if (token === 'yy') return value.slice(-2);
    return token.length > 1 ? value.padStart(2, '0') : value;
  });
}

/**
 * Parses the server's dates, such as "2026-05-14" or "2026-05-14 20:26", as local times. `new Date` alone
 * would read a date without a time as UTC.
 */
export const parseDate = (text: string): Date => new Date(text.length > 10 ? text : `${text} 00:00`);

/**
 * Whether the date can be shown as a weekday, such as "Monday". Returns true for the current week, which
 * starts on Monday, and for the same weekday last week if less than seven days have passed.
 */
export function isWithinPastWeek(epochMs: number, now = Date.now()): boolean {
  if (epochMs <= 0) return false;
  const earlier = new Date(Math.min(epochMs, now));
  const later = new Date(Math.max(epochMs, now));
  return weekday(later) >= weekday(earlier) && later.getTime() - earlier.getTime() <= WEEK_MS;
}

/** Monday is 1, Sunday is 7. */
const weekday = (date: Date) => date.getDay() || 7;
