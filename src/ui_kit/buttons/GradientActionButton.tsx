import { r, w } from '../layout/units';
import styles from './GradientButton.module.css';
import { LoadingButton } from './LoadingButton';

interface GradientActionButtonProps {
  children: string;
  width?: number;
  height?: number;
  labelSize?: number;
  radius?: number;
  /** Pale until the form is complete. Taps still arrive, so that the page can say what is missing. */
  enabled?: boolean;
  busy?: boolean;
  onClick?: () => void;
}

/** The one main action of a form. */
export function GradientActionButton(props: GradientActionButtonProps) {
  const { children, width = 305, height = 42, labelSize = 14, radius = 21 } = props;
  const { enabled = true, busy, onClick } = props;
  return (
    <LoadingButton
      className={styles.action}
      style={{ width: w(width), height: w(height), fontSize: w(labelSize), borderRadius: r(radius) }}
      data-enabled={enabled}
      busy={busy}
      // What the server refuses is typed anew: the keyboard stays.
      keepsFocus
      onClick={onClick}
    >
      {children}
    </LoadingButton>
  );
}
