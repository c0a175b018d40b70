export interface DateRange {
  first: Date;
  last: Date;
}

/** Returns the nearest valid date in the range. For example, 31 February becomes the last day of February. */
export function dateWithin({ first, last }: DateRange, year: number, month: number, day: number): Date {
  const date = new Date(year, month - 1, Math.min(day, daysIn(year, month)));
  if (date < first) return first;
  if (date > last) return last;
  return date;
}

/** Returns the years, months and days that a date picker offers while it shows `date`. */
export function choicesFor(date: Date, { first, last }: DateRange) {
  const year = date.getFullYear();
  const month = monthOf(date);
  const isSameYear = (other: Date) => other.getFullYear() === year;
  const isSameMonth = (other: Date) => isSameYear(other) && monthOf(other) === month;
  const firstMonth = isSameYear(first) ? monthOf(first) : 1;
  const lastMonth = isSameYear(last) ? monthOf(last) : 12;
  const firstDay = isSameMonth(first) ? first.getDate() : 1;
  const lastDay = isSameMonth(last) ? last.getDate() : daysIn(year, month);
  return {
    years: numbersBetween(first.getFullYear(), last.getFullYear()),
    months: numbersBetween(firstMonth, lastMonth),
    days: numbersBetween(firstDay, lastDay),
  };
}

/**
 * Returns the same day in an earlier year. For 29 February, returns 28 February if the earlier year is not a
 * leap year.
 */
export function yearsBefore(today: Date, years: number): Date {
  const year = today.getFullYear() - years;
  const day = Math.min(today.getDate(), daysIn(year, monthOf(today)));
  return new Date(year, today.getMonth(), day);
}

/** From 1 to 12. */
const monthOf = (date: Date) => date.getMonth() + 1;

const daysIn = (year: number, month: number) => new Date(year, month, 0).getDate();

const numbersBetween = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index);
