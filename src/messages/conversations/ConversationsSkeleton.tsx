/*
 * Draws a fixed column of grey rows, each with a round picture and two text lines, and marks
 * itself as busy for assistive technology.
 */
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import styles from './ConversationsSkeleton.module.css';

/**
 * Widths of the second text line, one per row. They also serve as React keys, so they must differ.
 */
const LINES = [212, 148, 236, 120, 190, 160, 224, 132];

/** A placeholder while the conversations load for the first time on this phone. */
export function ConversationsSkeleton() {
  return (
    <div className={styles.rows} aria-busy data-testid="conversations_skeleton">
      {LINES.map((width) => (
        <div key={width} className={styles.row}>
          <SkeletonBox width={48} height={48} radius={100} />
          <div className={styles.lines}>
            <SkeletonBox width={56} height={19} radius={4} />
            <SkeletonBox width={width} height={16} radius={4} />
          </div>
        </div>
      ))}
    </div>
  );
}
