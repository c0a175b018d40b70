import type { ReactNode } from 'react';
import { Pressable } from '../buttons/Pressable';
import { AppImage } from '../images/AppImage';
import { w } from '../layout/units';
import styles from './AppCheckbox.module.css';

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

export function AppCheckbox(props: AppCheckboxProps) {
  const { checked, onChange, children, label, size = 11, gap = 5, top } = props;
  const empty = props.unchecked ?? 'assets/images/checkbox_false.svg';
  return (
    <Pressable
      className={styles.row}
      role="checkbox"
      aria-checked={checked}
      label={label}
      onClick={() => onChange(!checked)}
      style={{ gap: w(gap), alignItems: top === undefined ? 'center' : 'flex-start' }}
    >
      <span className={styles.box} style={{ marginTop: top && w(top) }}>
        <AppImage
          source="asset"
          path={checked ? 'assets/images/checkbox_true.svg' : empty}
          width={size}
          height={size}
        />
      </span>
      {children}
    </Pressable>
  );
}
