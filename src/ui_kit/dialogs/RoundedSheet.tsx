/*
 * Wraps a sheet's content and rounds its top corners only, as the bottom ones get a radius of 0.
 */
import type { ReactNode } from 'react';
import { r } from '../layout/units';
import styles from './RoundedSheet.module.css';

export function RoundedSheet({ children, radius }: { children: ReactNode; radius: number }) {
  return (
    <section className={styles.sheet} style={{ borderRadius: `${r(radius)} ${r(radius)} 0 0` }}>
      {children}
    </section>
  );
}
