import type { ReactNode } from 'react';
import { r, w } from '../layout/units';
import styles from './AppButton.module.css';
import { LoadingButton } from './LoadingButton';
import { MIN_TOUCH_SIZE, TOUCH_MARGIN } from './Pressable';

interface AppButtonProps {
  /** A "primary" button is filled, a "secondary" one is outlined, and the others have no background. */
  kind?: 'primary' | 'secondary' | 'text' | 'icon';
  onClick?: () => void;
  children: ReactNode;
  /** The accessible name, for content without text. */
  label?: string;
  width?: number;
  height?: number;
  radius?: number;
  /** By default, the font size depends on the button's height. */
  labelSize?: number;
  labelColor?: string;
  background?: string;
  borderColor?: string;
  busy?: boolean;
  disabled?: boolean;
  className?: string;
  testId?: string;
}

export function AppButton(props: AppButtonProps) {
  const { kind = 'primary', onClick, children, label, width, height, radius, busy, disabled = false } = props;
  const hasBackground = kind === 'primary' || kind === 'secondary';
  const isSmall = height !== undefined && height < MIN_TOUCH_SIZE;
  const labelSize = props.labelSize ?? (hasBackground ? defaultLabelSize(height) : undefined);
  // Small buttons have a transparent border of `TOUCH_MARGIN`, and `border-radius` applies to its outer edge.
  const outerRadius = radius !== undefined && isSmall ? radius + TOUCH_MARGIN : radius;
  return (
    <LoadingButton
      className={`${styles.button} ${styles[kind]} ${props.className ?? ''}`}
      label={label}
      onClick={onClick}
      busy={busy}
      disabled={disabled}
      isSmall={isSmall}
      data-testid={props.testId}
      style={{
        width: width && w(width),
        height: height && w(height),
        borderRadius: outerRadius !== undefined && kind !== 'text' ? r(outerRadius) : undefined,
        fontSize: labelSize && w(labelSize),
        color: props.labelColor,
        backgroundColor: props.background,
        boxShadow: props.borderColor && `inset 0 0 0 1px ${props.borderColor}`,
      }}
    >
      <span className={styles.content}>{children}</span>
    </LoadingButton>
  );
}

function defaultLabelSize(height = 0): number {
  const minReadableSize = 10;
  return Math.max(Math.ceil(height / 3) + 2, minReadableSize);
}
