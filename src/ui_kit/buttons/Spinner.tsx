/*
 * Draws a ring that is hidden from screen readers.
 */
import styles from './Spinner.module.css';

export function Spinner() {
  return <span className={styles.ring} aria-hidden />;
}
