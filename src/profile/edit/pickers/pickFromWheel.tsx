import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { Wheel } from '@/ui_kit/inputs/Wheel';
import { PickerSheet } from './PickerSheet';
import styles from './PickerSheet.module.css';

interface WheelQuestion {
  title: string;
  values: readonly number[];
  /** Where the wheel begins; at its first row when there is none of this value. */
  value: number;
  labelOf: (value: number) => string;
}

/** One of several values, on a wheel; nothing when the user leaves it as it was. */
export const pickFromWheel = (question: WheelQuestion): Promise<number | undefined> =>
  showRoundedBottomSheet<number>(<WheelSheet {...question} />, { radius: 15 });

const WheelSheet = observer(function WheelSheet({ title, values, value, labelOf }: WheelQuestion) {
  const close = useClose<number>();
  const [turned, setTurned] = useState<number>();
  const start = values.includes(value) ? value : values[0]!;
  return (
    <PickerSheet title={title} onDone={turned === undefined ? undefined : () => close(turned)}>
      <div className={styles.wheels}>
        <Wheel values={values} value={turned ?? start} onChange={setTurned} unit={title} labelOf={labelOf} />
      </div>
    </PickerSheet>
  );
});
