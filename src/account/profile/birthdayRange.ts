import { type DateRange, yearsBefore } from '@/ui_kit/inputs/dateParts';

/** Users are adults, and at most eighty. */
export const birthdayRange = (today: Date): DateRange => ({
  first: yearsBefore(today, 80),
  last: yearsBefore(today, 18),
});
