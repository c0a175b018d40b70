/*
 * Draws the placeholder of an information page: a logo, a title, a location line, blocks of text,
 * a button and the start of a comment list. It combines single boxes with the shared list
 * skeleton, and takes no props.
 */
import { RoundBackButton } from '../buttons/RoundBackButton';
import { TopBar } from '../layout/TopBar';
import styles from './PageSkeletons.module.css';
import { PostListSkeleton } from './PostListSkeleton';
import { SkeletonBox } from './SkeletonBox';

export function InfoPageSkeleton() {
  // The back button works while the rest is loading. The logo's radius of 100 is more than half of
  // its 67 units, which makes it a circle.
  return (
    <div className={styles.info} aria-busy>
      <TopBar isTransparent start={<RoundBackButton />} />
      <div className={styles.sheet}>
        <span className={styles.logo}>
          <SkeletonBox width={67} height={67} radius={100} />
        </span>
        <SkeletonBox className={styles.line} width={150} height={23} radius={4} />
        <div className={styles.where}>
          <div>
            <SkeletonBox width={190} height={14} radius={4} />
            <SkeletonBox width={66} height={12} radius={4} />
          </div>
          <SkeletonBox width={28} height={34} radius={4} />
          <SkeletonBox width={28} height={34} radius={4} />
        </div>
        <SkeletonBox className={styles.line} width={70} height={18} radius={4} />
        <SkeletonBox className={styles.line} width={315} height={36} radius={4} />
        <SkeletonBox className={styles.action} width={315} height={36} radius={21} />
        <SkeletonBox className={styles.line} width={90} height={18} radius={4} />
        <PostListSkeleton className={styles.list} kind="comment" count={4} />
      </div>
    </div>
  );
}
