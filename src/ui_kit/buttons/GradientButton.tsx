/*
 * Renders a `Pressable` in a fixed size and passes the click straight through. The caller must
 * give all sizes, in units of 1/375 of the screen width, and there is no busy state.
 */
import { r, w } from '../layout/units';
import styles from './GradientButton.module.css';
import { Pressable } from './Pressable';

interface GradientButtonProps {
  children: string;
  width: number;
  height: number;
  labelSize: number;
  radius: number;
  onClick?: () => void;
}

/** A blue and violet button for paid features. */
export function GradientButton({ children, width, height, labelSize, radius, onClick }: GradientButtonProps) {
  const style = { width: w(width), height: w(height), fontSize: w(labelSize), borderRadius: r(radius) };
  return (
    <Pressable className={styles.violet} style={style} onClick={onClick}>
      {children}
    </Pressable>
  );
}
