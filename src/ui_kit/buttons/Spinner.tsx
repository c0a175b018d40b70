import styles from './Spinner.module.css';

/** Turns in the middle of a button whose work is under way. */
export function Spinner() {
  return <span className={styles.ring} aria-hidden />;
}
