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
  /** Makes the wheels shorter, and leaves it to the parent to mark the selected row. */
  isCompact?: boolean;
}

/** A date picker with a scrolling column for the year, the month and the day. */
export const DateWheels = observer(function DateWheels(props: DateWheelsProps) {
  const { value, range, onChange, isCompact = false } = props;
  const { years, months, days } = choicesFor(value, range);
  const shown = { year: value.getFullYear(), month: value.getMonth() + 1, day: value.getDate() };
  // Remember the picked day even if the month is too short for it. If the user goes from 31 January to
  // February and on to March, the picker shows 28 February and then 31 March.
  const picked = useRef(shown);
  const pick = (part: Partial<typeof shown>) => {
    picked.current = { ...picked.current, ...part };
    onChange(dateWithin(range, picked.current.year, picked.current.month, picked.current.day));
  };
  const wheels = [
    ['year', years],
    ['month', months],
    ['day', days],
  ] as const;
  return (
    <div className={styles.wheels} data-compact={isCompact}>
      {wheels.map(([part, values]) => (
        <Wheel
          key={part}
          values={values}
          value={shown[part]}
          onChange={(number) => pick({ [part]: number })}
          unit={t(part)}
          isCompact={isCompact}
        />
      ))}
    </div>
  );
});
