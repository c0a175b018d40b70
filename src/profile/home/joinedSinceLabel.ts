import { parseDate } from '@/app/dates';
import { t, tCount } from '@/app/texts/texts';

const DAY_MS = 24 * 60 * 60 * 1000;

/**
 * Returns a rough label for the time since the registration, or an empty string for missing or future dates.
 */
export function joinedSinceLabel(registerDate: string): string {
  const days = Math.trunc((Date.now() - parseDate(registerDate).getTime()) / DAY_MS);
  if (!(days >= 0)) return '';
  const months = days / 30;
  const maxMonths = [1, 3, 6].find((max) => months < max);
  if (maxMonths) return t('joinedWithinMonths', { x: maxMonths });
  if (months < 24) return tCount(months < 12 ? 1 : 2, 'joinedWithinOneYear', 'joinedWithinYears');
  return t('joinedOverYearsAgo', { x: 2 });
}
