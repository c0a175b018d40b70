import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import styles from './CommentListSkeleton.module.css';

/** The widths of the comments' lines. */
const LINES = [220, 168, 250, 196];

/** Where the first comments will stand. */
export function CommentListSkeleton() {
  return (
    <div aria-busy>
      {LINES.map((width) => (
        <div key={width} className={styles.row}>
          <SkeletonBox width={32} height={32} radius={100} />
          <div className={styles.column}>
            <SkeletonBox width={72} height={12} radius={4} />
            <SkeletonBox width={width} height={12} radius={4} />
            <SkeletonBox width={96} height={12} radius={4} />
          </div>
        </div>
      ))}
    </div>
  );
}
