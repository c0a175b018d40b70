import { day, hour, minute } from './clock';

/** The languages of the texts that the server sends. */
export type Language = 'zh' | 'en';

export const languageOf = (name: string | null): Language => (name === 'en' ? 'en' : 'zh');

/** How long ago something happened. After a week, the date. */
export function timeLabel(at: number, now: number, language: Language): string {
  const age = Math.max(0, now - at);
  const zh = language === 'zh';
  if (age < minute) return zh ? '刚刚' : 'Just Now';
  if (age < hour) return count(age / minute, zh ? '分钟前' : ' min ago');
  if (age < day) return count(age / hour, zh ? '小时前' : ' hr ago');
  if (age < 7 * day) return count(age / day, zh ? '天前' : age < 2 * day ? ' day ago' : ' days ago');
  const isThisYear = new Date(at).getFullYear() === new Date(now).getFullYear();
  if (zh) return isThisYear ? dateText(at).slice(5) : dateText(at);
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
export const onlinePeriod = 10 * minute;

export function onlineLabel(at: number, now: number, language: Language): string {
  if (now - at < onlinePeriod) return language === 'zh' ? '在线' : 'Online';
  return timeLabel(at, now, language);
}

/** Removes control characters and direction marks, which would garble the text around the name. */
export const cleanName = (text: string) => text.replace(/[\p{Cc}\p{Bidi_Control}]/gu, '').trim();

const count = (number: number, unit: string) => `${Math.floor(number)}${unit}`;
const twoDigits = (number: number) => String(number).padStart(2, '0');
