/*
 * Fills a grid with a given number of identical placeholder cells.
 */
import { w } from '../layout/units';
import styles from './GridSkeleton.module.css';
import { SkeletonBox } from './SkeletonBox';

interface GridSkeletonProps {
  count: number;
  /** The corner radius of the cells. */
  radius: number;
  /**
   * Both gaps are numbers in layout units, which `w` turns into CSS lengths. The defaults replace
   * only a missing value, so a gap of 0 stays 0.
   */
  rowGap?: number;
  columnGap?: number;
  className?: string;
}

export function GridSkeleton({
  count,
  radius,
  rowGap = 6,
  columnGap = 5,
  className = '',
}: GridSkeletonProps) {
  return (
    <div
      className={`${styles.grid} ${className}`}
      style={{ rowGap: w(rowGap), columnGap: w(columnGap) }}
      aria-busy
    >
      {Array.from({ length: count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the cells are all alike
        <SkeletonBox key={index} className={styles.cell} radius={radius} />
      ))}
    </div>
  );
}
