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

/** Year, month and day as three wheels, which offer nothing outside the range. */
export const DateWheels = observer(function DateWheels({ value, range, onChange }: DateWheelsProps) {
  const [year, month, day] = [value.getFullYear(), value.getMonth() + 1, value.getDate()];
  const { years, months, days } = choicesFor(value, range);
  // The 31st is there again once February has passed by.
  const wanted = useRef({ year, month, day });
  const turn = (to: Partial<typeof wanted.current>) => {
    Object.assign(wanted.current, to);
    onChange(dateWithin(range, wanted.current.year, wanted.current.month, wanted.current.day));
  };
  return (
    <div className={styles.wheels}>
      <Wheel values={years} value={year} onChange={(to) => turn({ year: to })} unit={t('year')} />
      <Wheel values={months} value={month} onChange={(to) => turn({ month: to })} unit={t('month')} />
      <Wheel values={days} value={day} onChange={(to) => turn({ day: to })} unit={t('day')} />
    </div>
  );
});
