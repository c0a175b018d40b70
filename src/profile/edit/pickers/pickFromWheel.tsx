import { useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { Wheel } from '@/ui_kit/inputs/Wheel';
import { PickerSheet } from './PickerSheet';
import styles from './PickerSheet.module.css';

interface WheelOptions<Value extends number> {
  title: string;
  values: readonly Value[];
  /**
   * The value that is selected when the picker opens. If `values` doesn't contain it, the first value is
   * selected.
   */
  value: Value;
  labelOf: (value: Value) => string;
}

/** Opens a picker. Resolves to the selected value, or to undefined if the user cancels. */
export const pickFromWheel = <Value extends number>(
  options: WheelOptions<Value>,
): Promise<Value | undefined> => showRoundedBottomSheet<Value>(<WheelSheet {...options} />, { radius: 15 });

function WheelSheet<Value extends number>({ title, values, value, labelOf }: WheelOptions<Value>) {
  const close = useClose<Value>();
  const [picked, setPicked] = useState<Value>();
  const start = values.includes(value) ? value : values[0]!;
  return (
    <PickerSheet title={title} onDone={picked === undefined ? undefined : () => close(picked)}>
      <div className={styles.wheels}>
        <Wheel
          values={values}
          value={picked ?? start}
          onChange={setPicked}
          unit={title}
          labelOf={labelOf}
          isCompact
        />
      </div>
    </PickerSheet>
  );
}
