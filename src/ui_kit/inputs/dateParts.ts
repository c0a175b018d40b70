export interface DateRange {
  first: Date;
  last: Date;
}

/** A date in the range whose parts are as close as they can be: 31 February becomes the month's last day. */
export function dateWithin({ first, last }: DateRange, year: number, month: number, day: number): Date {
  const date = new Date(year, month - 1, Math.min(day, daysIn(year, month)));
  return date < first ? first : date > last ? last : date;
}

/** The years, the months of the date's year and the days of its month that lie in the range. */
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

/** Today's day so many years ago. Whoever was born on 29 February has the birthday a day earlier in other years. */
export function yearsBefore(today: Date, years: number): Date {
  const [year, month] = [today.getFullYear() - years, today.getMonth() + 1];
  return new Date(year, month - 1, Math.min(today.getDate(), daysIn(year, month)));
}

const daysIn = (year: number, month: number) => new Date(year, month, 0).getDate();

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);
