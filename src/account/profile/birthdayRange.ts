/*
 * Computes the birthdays of people from 18 to 80 years old.
 */
import { type DateRange, yearsBefore } from '@/ui_kit/inputs/dateParts';

export const birthdayRange = (today: Date): DateRange => ({
  first: yearsBefore(today, 80),
  last: yearsBefore(today, 18),
});
