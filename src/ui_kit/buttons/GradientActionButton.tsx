import { r, w } from '../layout/units';
import styles from './GradientButton.module.css';
import { LoadingButton } from './LoadingButton';

interface GradientActionButtonProps {
  children: string;
  width?: number;
  height?: number;
  labelSize?: number;
  radius?: number;
  /** If false, the button is pale but still clickable, so that a click can show which input is missing. */
  enabled?: boolean;
  busy?: boolean;
  onClick?: () => void;
}

/** The button that submits a form. */
export function GradientActionButton(props: GradientActionButtonProps) {
  const { children, width = 305, height = 42, labelSize = 14, radius = 21 } = props;
  const { enabled = true, busy, onClick } = props;
  return (
    <LoadingButton
      className={styles.action}
      style={{ width: w(width), height: w(height), fontSize: w(labelSize), borderRadius: r(radius) }}
      data-enabled={enabled}
      busy={busy}
      // The keyboard stays open, because the user may have to correct the input.
      keepsFocus
      onClick={onClick}
    >
      {children}
    </LoadingButton>
  );
}
