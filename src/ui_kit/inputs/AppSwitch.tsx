import { Pressable } from '../buttons/Pressable';
import styles from './AppSwitch.module.css';

interface AppSwitchProps {
  /** Undefined while nobody knows: then there is nothing to turn. */
  value: boolean | undefined;
  onChange: (value: boolean) => void;
  /** The name for screen readers. */
  label: string;
  disabled?: boolean;
  /** For a `label` beside it, which turns it, too. */
  id?: string;
}

/** Shows the value it is given: it moves when the page has taken the new one. */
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
