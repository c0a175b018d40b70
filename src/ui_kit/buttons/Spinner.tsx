import styles from './Spinner.module.css';

/** A small spinner in the middle of its parent. */
export function Spinner() {
  return <span className={styles.ring} aria-hidden />;
}
