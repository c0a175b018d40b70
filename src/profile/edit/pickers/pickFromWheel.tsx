import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { Wheel } from '@/ui_kit/inputs/Wheel';
import { PickerSheet } from './PickerSheet';
import styles from './PickerSheet.module.css';

interface WheelOptions {
  title: string;
  values: readonly number[];
  /** The wheel starts here, or at its first row if `values` doesn't contain it. */
  value: number;
  labelOf: (value: number) => string;
}

/** Resolves to a value that the user has picked on a wheel, or to undefined if they cancel. */
export const pickFromWheel = (options: WheelOptions): Promise<number | undefined> =>
  showRoundedBottomSheet<number>(<WheelSheet {...options} />, { radius: 15 });

const WheelSheet = observer(function WheelSheet({ title, values, value, labelOf }: WheelOptions) {
  const close = useClose<number>();
  const [picked, setPicked] = useState<number>();
  const start = values.includes(value) ? value : values[0]!;
  return (
    <PickerSheet title={title} onDone={picked === undefined ? undefined : () => close(picked)}>
      <div className={styles.wheels}>
        <Wheel values={values} value={picked ?? start} onChange={setPicked} unit={title} labelOf={labelOf} />
      </div>
    </PickerSheet>
  );
});
