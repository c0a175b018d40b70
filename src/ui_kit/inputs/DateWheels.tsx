import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { t } from '@/app/texts/texts';
import styles from './DateWheels.module.css';
import { choicesFor, type DateRange, dateWithin } from './dateParts';
import { Wheel } from './Wheel';

interface DateWheelsProps {
  value: Date;
  range: DateRange;
  onChange: (date: Date) => void;
}

/** A date picker with a scrolling column for the year, the month and the day. */
export const DateWheels = observer(function DateWheels({ value, range, onChange }: DateWheelsProps) {
  const { years, months, days } = choicesFor(value, range);
  const year = value.getFullYear();
  const month = value.getMonth() + 1;
  const day = value.getDate();
  // Remember the picked day even if the month is too short for it. If the user goes from 31 January to
  // February and on to March, the picker shows 28 February and then 31 March.
  const picked = useRef({ year, month, day });
  const pick = (part: Partial<typeof picked.current>) => {
    picked.current = { ...picked.current, ...part };
    onChange(dateWithin(range, picked.current.year, picked.current.month, picked.current.day));
  };
  return (
    <div className={styles.wheels}>
      <Wheel values={years} value={year} onChange={(to) => pick({ year: to })} unit={t('year')} />
      <Wheel values={months} value={month} onChange={(to) => pick({ month: to })} unit={t('month')} />
      <Wheel values={days} value={day} onChange={(to) => pick({ day: to })} unit={t('day')} />
    </div>
  );
});
