import type { ButtonHTMLAttributes } from 'react';
import styles from './Pressable.module.css';

export interface PressableProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  /** What a finger sees: buttons and cards shrink a little, rows take the ground's colour. */
  press?: 'shrink' | 'row' | 'none';
  /** The name for screen readers when the content has no text. */
  label?: string;
  /** It looks smaller than 24 x 24: its box is larger all around than what is seen, without taking room. */
  isSmall?: boolean;
  /** Leaves the focus where it is: a tap then doesn't close the keyboard. */
  keepsFocus?: boolean;
}

/** Anything that reacts to a tap. However small it looks, 44 x 44 of it can be touched. */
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
