import { createAtom } from 'mobx';
import { clockListeners, serverNow } from '@/device/serverClock';
import { DAY_MS, formatDate, HOUR_MS, isWithinPastWeek, MINUTE_MS } from './dates';
import { t, texts } from './texts/texts';

/** When the service went live. An earlier time means that the conversation has no messages. */
const SERVICE_OPENED_AT = 1_775_692_798_993;

/** Formats the time of a conversation's last message for the conversation list. */
export function conversationTimeLabel(epochSeconds: number): string {
  const time = epochSeconds * 1000;
  return time < SERVICE_OPENED_AT ? '' : dayLabel(time) || clockTime(time);
}

/** Formats a date and time, as shown in notices and between the messages of a chat. */
export function formatChatTime(epochMs: number): string {
  return `${dayLabel(epochMs)} ${clockTime(epochMs)}`.trim();
}

/** A Unix time in milliseconds, or a date that the server has formatted. */
export type TimeOrLabel = number | string;

/** Returns how long ago something happened, such as "3 min ago". After a week, returns the date. */
export function relativeTimeText(time: TimeOrLabel): string {
  if (typeof time === 'string') return time;
  const age = Math.max(observableNow() - time, 0);
  if (age < MINUTE_MS) return t('justNow');
  if (age < HOUR_MS) return t('minutesAgo', { x: Math.floor(age / MINUTE_MS) });
  if (age < DAY_MS) return t('hoursAgo', { x: Math.floor(age / HOUR_MS) });
  if (age < 2 * DAY_MS) return t('oneDayAgo');
  if (age < 7 * DAY_MS) return t('daysAgo', { x: Math.floor(age / DAY_MS) });
  const date = new Date(time);
  if (texts.language !== 'zh') return calendarDay(date, { hasYear: !isThisYear(date) });
  return formatDate(date, isThisYear(date) ? 'MM-dd' : 'yyyy-MM-dd HH:mm:ss');
}

const isThisYear = (date: Date) => date.getFullYear() === new Date(serverNow()).getFullYear();

const clockTime = (time: number) => formatDate(new Date(time), 'HH:mm');

/** Returns the day of a time, such as "Yesterday" or "Monday", or an empty string for today. */
function dayLabel(time: number): string {
  const now = observableNow();
  const isOnDay = (daysFromToday: number) =>
    time >= startOfDay(daysFromToday) && time < startOfDay(daysFromToday + 1);
  if (isOnDay(0)) return '';
  if (isOnDay(-1)) return t('yesterday');
  const date = new Date(time);
  if (isWithinPastWeek(time, now)) return date.toLocaleDateString(texts.language, { weekday: 'long' });
  return calendarDay(date, { hasYear: !isThisYear(date) });
}

/** Returns a date in the app's language, such as 05月20日 or 20 May. */
export function calendarDay(date: Date, { hasYear = true } = {}): string {
  if (texts.language === 'zh') return formatDate(date, hasYear ? 'yyyy年MM月dd日' : 'MM月dd日');
  const year = hasYear ? 'numeric' : undefined;
  return date.toLocaleDateString('en-GB', { day: 'numeric', month: 'short', year });
}

function startOfDay(daysFromToday: number): number {
  const now = new Date(serverNow());
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + daysFromToday).getTime();
}

/**
 * Like `serverNow`, but observable: components that call this function re-render every minute, and when the
 * user returns to the app.
 */
export function observableNow(): number {
  minute.reportObserved();
  return serverNow();
}

const minute = createAtom('minute', startMinuteTimer, () => {
  clearTimeout(minuteTimer);
  minuteTimer = undefined;
});
/** The timer runs only while a time label is visible. */
let minuteTimer: ReturnType<typeof setTimeout> | undefined;

/** Waits until the next full minute, so that "today" becomes "yesterday" exactly at midnight. */
function startMinuteTimer(): void {
  clearTimeout(minuteTimer);
  minuteTimer = setTimeout(refreshTimeLabels, MINUTE_MS - (serverNow() % MINUTE_MS));
}

/** Call this when the user returns to the app, because timers pause while the phone sleeps. */
export function refreshTimeLabels(): void {
  if (minuteTimer === undefined) return;
  startMinuteTimer();
  minute.reportChanged();
}

clockListeners.add(refreshTimeLabels);
