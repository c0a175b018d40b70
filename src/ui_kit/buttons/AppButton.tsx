import type { ReactNode } from 'react';
import { r, w } from '../layout/units';
import styles from './AppButton.module.css';
import { LoadingButton } from './LoadingButton';

interface AppButtonProps {
  /** Filled, outlined, or without a background. */
  kind?: 'primary' | 'secondary' | 'text' | 'icon';
  onClick?: () => void;
  children: ReactNode;
  /** The accessible name, for content without text. */
  label?: string;
  width?: number;
  height?: number;
  radius?: number;
  /** By default it depends on the height. */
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
  const { kind = 'primary', onClick, children, label, width, height, busy, disabled = false } = props;
  const labelled = kind === 'primary' || kind === 'secondary';
  const isSmall = height !== undefined && height < 24;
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
        // Small buttons have a transparent border of 5, which the radius includes.
        borderRadius:
          kind === 'text' || props.radius === undefined ? undefined : r(props.radius + (isSmall ? 5 : 0)),
        fontSize: labelled
          ? w(props.labelSize ?? labelSizeOf(height))
          : props.labelSize && w(props.labelSize),
        color: props.labelColor,
        backgroundColor: props.background,
        boxShadow: props.borderColor && `inset 0 0 0 1px ${props.borderColor}`,
      }}
    >
      <span className={styles.content}>{children}</span>
    </LoadingButton>
  );
}

function labelSizeOf(height = 0): number {
  const minReadableSize = 10;
  return Math.max(Math.ceil(height / 3) + 2, minReadableSize);
}
