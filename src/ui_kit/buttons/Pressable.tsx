import type { ButtonHTMLAttributes } from 'react';
import styles from './Pressable.module.css';

/** Set `isSmall` on buttons that are smaller than this. In units of 1/375 of the screen width. */
export const MIN_TOUCH_SIZE = 24;
/**
 * The width of a small button's transparent border, in units of 1/375 of the screen width. Must match
 * `--touch-margin`.
 */
export const TOUCH_MARGIN = 5;

export interface PressableProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  /** Whether a pressed button shrinks a little, changes its background like a list row, or does neither. */
  press?: 'shrink' | 'row' | 'none';
  /** The accessible name, for content without text. */
  label?: string;
  /** Enlarges the touch target without changing the layout, for buttons smaller than `MIN_TOUCH_SIZE`. */
  isSmall?: boolean;
  /** Doesn't take the focus when tapped, so that the phone's keyboard stays open. */
  keepsFocus?: boolean;
}

/** The base of all buttons and tappable rows. With `press="shrink"`, its touch target is at least 44 x 44. */
export function Pressable(props: PressableProps) {
  const { press = 'shrink', label, isSmall = false, keepsFocus = false, className = '', ...rest } = props;
  return (
    <button
      type="button"
      aria-label={label}
      className={`${styles.pressable} ${styles[press] ?? ''} ${isSmall ? styles.small : ''} ${className}`}
      onMouseDown={keepsFocus ? (event) => event.preventDefault() : undefined}
      {...rest}
    />
  );
}
