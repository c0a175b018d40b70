import { r, w } from '../layout/units';
import styles from './SkeletonBox.module.css';

interface SkeletonBoxProps {
  /** In design units; without them the box takes its size from its place. */
  width?: number;
  height?: number;
  radius?: number;
  className?: string;
}

/** The grey shape, with a shine passing over it, that stands where content is on its way. */
export function SkeletonBox({ width, height, radius, className = '' }: SkeletonBoxProps) {
  return (
    <span
      aria-hidden
      className={`${styles.box} ${className}`}
      style={{ width: width && w(width), height: height && w(height), borderRadius: radius && r(radius) }}
    />
  );
}
