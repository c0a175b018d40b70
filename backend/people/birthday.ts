/**
 * Whether the text is a date in the form "2000-12-31" that exists. `Date` accepts February 30th, but turns it
 * into March 1st.
 */
export const isDate = (text: string): boolean => new Date(text).toJSON()?.slice(0, 10) === text;

/** Returns the age in years, or 0 if the birthday is missing. */
export function ageOn(birthday: string, at: number): number {
  const [year, month, day] = birthday.split('-').map(Number);
  if (!year || !month || !day) return 0;
  const today = new Date(at);
  const birthdayThisYear = new Date(today.getFullYear(), month - 1, day);
  const years = today.getFullYear() - year;
  return today < birthdayThisYear ? years - 1 : years;
}

/** The zodiac sign with which each month begins, and the last day of that sign. */
const signs: { lastDay: number; name: string; key: string }[] = [
  { lastDay: 19, name: '摩羯座', key: 'capricorn' },
  { lastDay: 18, name: '水瓶座', key: 'aquarius' },
  { lastDay: 20, name: '双鱼座', key: 'pisces' },
  { lastDay: 19, name: '白羊座', key: 'aries' },
  { lastDay: 20, name: '金牛座', key: 'taurus' },
  { lastDay: 21, name: '双子座', key: 'gemini' },
  { lastDay: 22, name: '巨蟹座', key: 'cancer' },
  { lastDay: 22, name: '狮子座', key: 'leo' },
  { lastDay: 22, name: '处女座', key: 'virgo' },
  { lastDay: 23, name: '天秤座', key: 'libra' },
  { lastDay: 22, name: '天蝎座', key: 'scorpio' },
  { lastDay: 21, name: '射手座', key: 'sagittarius' },
];

/** The Chinese name of the zodiac sign, for profiles, and the key that search filters use. */
export function zodiacOf(birthday: string): { name: string; key: string } {
  const [, month, day] = birthday.split('-').map(Number);
  const firstSign = month ? signs[month - 1] : undefined;
  if (!firstSign || !month || !day) return { name: '', key: '' };
  const { name, key } = day <= firstSign.lastDay ? firstSign : signs[month % 12]!;
  return { name, key };
}
