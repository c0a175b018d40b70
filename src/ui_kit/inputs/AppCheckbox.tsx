import { type ReactNode, useId } from 'react';
import { Pressable } from '../buttons/Pressable';
import { w } from '../layout/units';
import styles from './AppCheckbox.module.css';
import { TickMark } from './TickMark';

interface AppCheckboxProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  children?: ReactNode;
  /** The name for screen readers when there is no label to see. */
  label?: string;
  /** The picture of the empty box. */
  unchecked?: string;
  size?: number;
  gap?: number;
  /** Moves the box down beside the first line of a long label. */
  top?: number;
}

/** A tap on its label ticks it as well; links in there lead on. */
export function AppCheckbox(props: AppCheckboxProps) {
  const { checked, onChange, children, label, unchecked, size = 11, gap = 5, top } = props;
  const id = useId();
  return (
    <label
      htmlFor={id}
      className={styles.row}
      style={{ gap: w(gap), alignItems: top === undefined ? 'center' : 'flex-start' }}
    >
      <Pressable
        id={id}
        className={styles.box}
        isSmall
        role="checkbox"
        aria-checked={checked}
        label={label}
        onClick={() => onChange(!checked)}
        style={{ top: top && w(top) }}
      >
        <TickMark isOn={checked} empty={unchecked} width={size} />
      </Pressable>
      {children}
    </label>
  );
}
