import { createAtom } from 'mobx';
import { clockListeners, serverNow } from '@/device/serverClock';
import { formatDate, isWithinPastWeek } from './dates';
import { t, texts } from './texts/texts';

/** Nobody wrote before the service opened: an earlier time stands for a missing one. */
const FIRST_MESSAGE = 1_775_692_798_993;

/** When a conversation's last message came, in a word. Takes seconds since 1970. */
export function conversationTimeLabel(seconds: number): string {
  const time = seconds * 1000;
  return time < FIRST_MESSAGE ? '' : dayLabel(time) || clockTime(time);
}

/** The same with the time of day, for notices and between the messages of a chat. Takes milliseconds. */
export function formatChatTime(time: number): string {
  return `${dayLabel(time)} ${clockTime(time)}`.trim();
}

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** In milliseconds, or the date as the server writes it. */
export type TimeOrLabel = number | string;

/** How long ago something was, or its date after a week. */
export function relativeTimeText(time: TimeOrLabel): string {
  if (typeof time === 'string') return time;
  midnight.reportObserved();
  const age = Math.max(serverNow() - time, 0);
  if (age < MINUTE) return t('justNow');
  if (age < HOUR) return t('minutesAgo', { x: Math.floor(age / MINUTE) });
  if (age < DAY) return t('hoursAgo', { x: Math.floor(age / HOUR) });
  if (age < 2 * DAY) return t('oneDayAgo');
  if (age < 7 * DAY) return t('daysAgo', { x: Math.floor(age / DAY) });
  const date = new Date(time);
  const isThisYear = date.getFullYear() === new Date().getFullYear();
  if (texts.language !== 'zh') return calendarDay(date, !isThisYear);
  return formatDate(date, isThisYear ? 'MM-dd' : 'yyyy-MM-dd HH:mm:ss');
}

const units = { 分钟: MINUTE, min: MINUTE, 小时: HOUR, h: HOUR, 天: DAY, d: DAY };

/** In ms: how long ago was "3分钟前" or "3 hr ago", in which the server tells its times? Nothing for a date. */
export function parseAgeMs(label: string): number | undefined {
  const [, count, unit] = label.match(/^(\d+) ?(分钟|小时|天|min|h|d)/) ?? [];
  if (unit) return Number(count) * units[unit as keyof typeof units];
  // Without a figure it has just happened.
  return /\d/.test(label) ? undefined : 0;
}

/**
 * What the server means by "3 min ago", which would read the same tomorrow. A date stays as it is, and so does the moment
 * that was known until now, as long as it reads like that.
 */
export function parseTimeLabel(label: string, known: TimeOrLabel = ''): TimeOrLabel {
  const age = label ? parseAgeMs(label) : undefined;
  if (age === undefined) return label;
  return known !== '' && parseAgeMs(relativeTimeText(known)) === age ? known : serverNow() - age;
}

/** Whether the server can mean a moment since then. */
export const canBeAfter = (label: string, time: number): boolean =>
  (parseAgeMs(label) ?? Number.POSITIVE_INFINITY) <= Date.now() - time;

const clockTime = (time: number) => formatDate(new Date(time), 'HH:mm');

/** Empty for today. */
function dayLabel(time: number): string {
  midnight.reportObserved();
  const isIn = (day: number) => time >= startOfDay(day) && time < startOfDay(day + 1);
  if (isIn(0)) return '';
  if (isIn(-1)) return t('yesterday');
  const date = new Date(time);
  if (isWithinPastWeek(time, serverNow()))
    return date.toLocaleDateString(texts.language, { weekday: 'long' });
  return calendarDay(date, date.getFullYear() !== new Date().getFullYear());
}

/** A day as readers of the app's language write it: 05月20日, or 20 May. */
export function calendarDay(date: Date, hasYear = true): string {
  if (texts.language === 'zh') return formatDate(date, hasYear ? 'yyyy年MM月dd日' : 'MM月dd日');
  const year = hasYear ? 'numeric' : undefined;
  return date.toLocaleDateString('en-GB', { day: 'numeric', month: 'short', year });
}

/** Counted from today. */
function startOfDay(day: number): number {
  const now = new Date(serverNow());
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + day).getTime();
}

/** Whatever shows a label is drawn again when today has become yesterday. */
const midnight = createAtom('midnight', awaitMidnight, () => {
  clearTimeout(timer);
  timer = undefined;
});
/** Runs while labels show. */
let timer: ReturnType<typeof setTimeout> | undefined;

function awaitMidnight(): void {
  clearTimeout(timer);
  timer = setTimeout(refreshTimeLabels, startOfDay(1) - serverNow());
}

/** Timers rest while the phone sleeps: whoever comes back to the app may do so on another day. */
export function refreshTimeLabels(): void {
  if (timer === undefined) return;
  awaitMidnight();
  midnight.reportChanged();
}

clockListeners.add(refreshTimeLabels);
