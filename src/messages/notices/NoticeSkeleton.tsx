import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import styles from './NoticeRow.module.css';

/** Where the first notices are on their way. */
export const NoticeSkeleton = () => (
  <div aria-busy>
    {Array.from({ length: 8 }, (_, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike
      <div key={index} className={styles.row}>
        <SkeletonBox width={35} height={35} radius={100} />
        <div className={styles.words}>
          <SkeletonBox width={96} height={16} radius={4} />
          <SkeletonBox className={styles.time} width={58} height={12} radius={4} />
          <SkeletonBox className={styles.about} width={180} height={14} radius={4} />
        </div>
        <SkeletonBox width={54} height={54} radius={5} />
      </div>
    ))}
  </div>
);
