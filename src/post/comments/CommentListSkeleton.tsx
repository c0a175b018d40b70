import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import styles from './CommentListSkeleton.module.css';

/** The widths of the gray placeholder boxes, in units of 1/375 of the screen width. */
const TEXT_WIDTHS = [220, 168, 250, 196];

export function CommentListSkeleton() {
  return (
    <div aria-busy>
      {TEXT_WIDTHS.map((width) => (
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
