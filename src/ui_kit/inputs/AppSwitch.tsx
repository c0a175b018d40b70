import { Pressable } from '../buttons/Pressable';
import styles from './AppSwitch.module.css';

interface AppSwitchProps {
  /** Undefined while the value is unknown. In that case, the switch is disabled. */
  value: boolean | undefined;
  onChange: (value: boolean) => void;
  /** The accessible name. */
  label: string;
  disabled?: boolean;
  /** Lets a `label` element refer to the switch, so that a tap on the label toggles it. */
  id?: string;
}

/** A controlled switch: it moves only when the parent passes the new value. */
export function AppSwitch({ value, onChange, label, disabled, id }: AppSwitchProps) {
  return (
    <Pressable
      id={id}
      className={styles.track}
      press="none"
      role="switch"
      aria-checked={value ?? false}
      label={label}
      disabled={disabled || value === undefined}
      data-unknown={value === undefined}
      onClick={() => onChange(!value)}
    >
      <span className={styles.knob} />
    </Pressable>
  );
}
