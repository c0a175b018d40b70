import { DAY, HOUR, MINUTE } from './clock';

/** The languages in which the server sends messages and errors. */
export type Language = 'zh' | 'en';

export const languageOf = (name: string | null): Language => (name === 'en' ? 'en' : 'zh');

/** Returns how long ago something happened, or the date if that was more than a week ago. */
export function timeLabel(at: number, now: number, language: Language): string {
  const age = Math.max(0, now - at);
  const isThisYear = new Date(at).getFullYear() === new Date(now).getFullYear();
  return language === 'zh' ? chineseTimeLabel(at, age, isThisYear) : englishTimeLabel(at, age, isThisYear);
}

function chineseTimeLabel(at: number, age: number, isThisYear: boolean): string {
  if (age < MINUTE) return '刚刚';
  if (age < HOUR) return `${Math.floor(age / MINUTE)}分钟前`;
  if (age < DAY) return `${Math.floor(age / HOUR)}小时前`;
  if (age < 7 * DAY) return `${Math.floor(age / DAY)}天前`;
  return isThisYear ? dateText(at).slice('2026-'.length) : dateText(at);
}

function englishTimeLabel(at: number, age: number, isThisYear: boolean): string {
  if (age < MINUTE) return 'Just Now';
  if (age < HOUR) return `${Math.floor(age / MINUTE)} min ago`;
  if (age < DAY) return `${Math.floor(age / HOUR)} hr ago`;
  if (age < 2 * DAY) return '1 day ago';
  if (age < 7 * DAY) return `${Math.floor(age / DAY)} days ago`;
  const year = isThisYear ? undefined : 'numeric';
  return new Date(at).toLocaleDateString('en-GB', { day: 'numeric', month: 'short', year });
}

/** "2026-05-14", in the server's time zone. */
export function dateText(at: number): string {
  const date = new Date(at);
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

/** "2026-05-14 20:26" */
export function dateTimeText(at: number): string {
  const date = new Date(at);
  return `${dateText(at)} ${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

export function distanceLabel(km: number): string {
  if (km < 0.1) return '0.1km';
  return km < 10 ? `${km.toFixed(1)}km` : `${Math.round(km)}km`;
}

/** A user counts as online for this long after their last request. */
export const ONLINE_PERIOD_MS = 10 * MINUTE;

export function onlineLabel(at: number, now: number, language: Language): string {
  if (now - at < ONLINE_PERIOD_MS) return language === 'zh' ? '在线' : 'Online';
  return timeLabel(at, now, language);
}

/** Removes control characters and direction marks, which would garble the text around the name. */
export const cleanName = (text: string) => text.replace(/[\p{Cc}\p{Bidi_Control}]/gu, '').trim();

const twoDigits = (number: number) => String(number).padStart(2, '0');
