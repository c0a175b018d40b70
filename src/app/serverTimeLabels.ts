/**
 * The server formats the times of posts, comments and visits itself, such as "3 min ago". These functions
 * turn such labels back into times.
 */
import { serverNow } from '@/device/serverClock';
import { DAY_MS, HOUR_MS, MINUTE_MS } from './dates';
import { relativeTimeText, type TimeOrLabel } from './timeLabels';

/** The units of the server's relative times, in Chinese and English. */
const units = { 分钟: MINUTE_MS, min: MINUTE_MS, 小时: HOUR_MS, h: HOUR_MS, 天: DAY_MS, d: DAY_MS };

/** Parses the server's relative times, such as "3分钟前" or "3 hr ago". Returns undefined for a date. */
export function parseAgeMs(label: string): number | undefined {
  const [, count, unit] = label.match(/^(\d+) ?(分钟|小时|天|min|h|d)/) ?? [];
  if (unit) return Number(count) * units[unit as keyof typeof units];
  // Labels without a number mean "just now".
  return /\d/.test(label) ? undefined : 0;
}

/**
 * Converts a relative time from the server, such as "3 min ago", to a timestamp, because the text would soon
 * be outdated. Dates stay strings.
 *
 * `known` is the item's timestamp from an earlier reply. If it still matches the label, it is returned
 * unchanged.
 */
export function parseTimeLabel(label: string, known?: TimeOrLabel): TimeOrLabel {
  const age = label ? parseAgeMs(label) : undefined;
  if (age === undefined) return label;
  const isUnchanged = typeof known === 'number' && parseAgeMs(relativeTimeText(known)) === age;
  return isUnchanged ? known : serverNow() - age;
}

/** Whether an item may be newer than `time`. The server's `label` is the item's age, such as "3 min ago". */
export const canBeAfter = (label: string, time: number): boolean =>
  (parseAgeMs(label) ?? Number.POSITIVE_INFINITY) <= Date.now() - time;
