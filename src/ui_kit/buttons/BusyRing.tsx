import styles from './BusyRing.module.css';

/** Turns in the middle of a button whose work is under way. */
export function BusyRing() {
  return <span className={styles.ring} aria-hidden />;
}
