export interface DateRange {
  first: Date;
  last: Date;
}

/** Returns the nearest valid date in the range. For example, 31 February becomes the last day of February. */
export function dateWithin({ first, last }: DateRange, year: number, month: number, day: number): Date {
  const date = new Date(year, month - 1, Math.min(day, daysIn(year, month)));
  return date < first ? first : date > last ? last : date;
}

/** Returns the choices of a date picker: the years, the months of the date's year, and the days of its month. */
export function choicesFor(date: Date, { first, last }: DateRange) {
  const [year, month] = [date.getFullYear(), date.getMonth() + 1];
  const sameYear = (end: Date) => end.getFullYear() === year;
  const sameMonth = (end: Date) => sameYear(end) && end.getMonth() + 1 === month;
  return {
    years: range(first.getFullYear(), last.getFullYear()),
    months: range(sameYear(first) ? first.getMonth() + 1 : 1, sameYear(last) ? last.getMonth() + 1 : 12),
    days: range(
      sameMonth(first) ? first.getDate() : 1,
      sameMonth(last) ? last.getDate() : daysIn(year, month),
    ),
  };
}

/** Returns the same day that many years earlier. 29 February becomes 28 February if that year isn't a leap year. */
export function yearsBefore(today: Date, years: number): Date {
  const [year, month] = [today.getFullYear() - years, today.getMonth() + 1];
  return new Date(year, month - 1, Math.min(today.getDate(), daysIn(year, month)));
}

const daysIn = (year: number, month: number) => new Date(year, month, 0).getDate();

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);
