import { r, w } from '../layout/units';
import { BusyRing } from './BusyRing';
import styles from './GradientButton.module.css';
import { Pressable } from './Pressable';

interface GradientActionButtonProps {
  children: string;
  width?: number;
  height?: number;
  labelSize?: number;
  radius?: number;
  /** Pale until the form is complete. Taps still arrive, so that the page can say what is missing. */
  enabled?: boolean;
  /** Shows a ring in place of the label and takes no taps; its size stays. */
  busy?: boolean;
  onClick?: () => void;
}

/** The one main action of a form. */
export function GradientActionButton(props: GradientActionButtonProps) {
  const { children, width = 305, height = 42, labelSize = 14, radius = 21 } = props;
  const { enabled = true, busy = false } = props;
  return (
    <Pressable
      className={styles.action}
      style={{ width: w(width), height: w(height), fontSize: w(labelSize), borderRadius: r(radius) }}
      data-enabled={enabled}
      aria-busy={busy}
      // What the server refuses is typed anew: the keyboard stays.
      keepsFocus
      onClick={busy ? undefined : props.onClick}
    >
      {children}
      {busy && <BusyRing />}
    </Pressable>
  );
}
