import { type ReactNode, useId } from 'react';
import { Pressable } from '../buttons/Pressable';
import { w } from '../layout/units';
import styles from './AppCheckbox.module.css';
import { TickMark } from './TickMark';

interface AppCheckboxProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  children?: ReactNode;
  /** The accessible name, if there is no visible label. */
  label?: string;
  /** The image to show while the checkbox isn't checked. */
  unchecked?: string;
  size?: number;
  gap?: number;
  /**
   * The distance from the top of the label to the box, for labels with several lines. By default, the box is
   * vertically centered.
   */
  top?: number;
}

/** A checkbox with a label, which can contain links. */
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
