import { type DateRange, yearsBefore } from '@/ui_kit/inputs/dateParts';

/** The birthdays of people between 18 and 80. */
export const birthdayRange = (today: Date): DateRange => ({
  first: yearsBefore(today, 80),
  last: yearsBefore(today, 18),
});
