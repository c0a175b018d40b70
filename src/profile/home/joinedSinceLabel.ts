import { parseDate } from '@/app/dates';
import { t } from '@/app/texts/texts';

const DAY = 24 * 60 * 60 * 1000;

/** How long somebody has been here, in round figures. Empty when nobody can tell. */
export function joinedSinceLabel(registerDate: string): string {
  const days = Math.trunc((Date.now() - parseDate(registerDate).getTime()) / DAY);
  if (!(days >= 0)) return '';
  const months = days / 30;
  const within = [1, 3, 6].find((most) => months < most);
  if (within) return t('joinedWithinMonths', { x: within });
  if (months < 24) return t('joinedWithinYears', { x: months < 12 ? 1 : 2 });
  return t('joinedOverYearsAgo', { x: 2 });
}
