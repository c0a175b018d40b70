import { r, w } from '../layout/units';
import styles from './SkeletonBox.module.css';

interface SkeletonBoxProps {
  /** In units of 1/375 of the screen width. By default, the size comes from the layout. */
  width?: number;
  height?: number;
  radius?: number;
  className?: string;
}

/** A gray box with a shimmer effect, shown in place of content that is loading. */
export function SkeletonBox({ width, height, radius, className = '' }: SkeletonBoxProps) {
  return (
    <span
      aria-hidden
      className={`${styles.box} ${className}`}
      style={{ width: width && w(width), height: height && w(height), borderRadius: radius && r(radius) }}
    />
  );
}
