/*
 * Draws grey shapes for a page with a cover, a round picture and two lines beside it, until its
 * content is there.
 */
import { RoundBackButton } from '../buttons/RoundBackButton';
import { TopBar } from '../layout/TopBar';
import styles from './PageSkeletons.module.css';
import { SkeletonBox } from './SkeletonBox';

export function CoverPageSkeleton() {
  // The back button is a real one, so that the user can leave while the page is loading.
  return (
    <div className={styles.cover} aria-busy>
      <TopBar isTransparent start={<RoundBackButton />} />
      <div className={styles.who}>
        <SkeletonBox width={74} height={74} radius={100} />
        <div className={styles.figure}>
          <SkeletonBox width={72} height={25} radius={4} />
          <SkeletonBox width={120} height={16} radius={4} />
        </div>
      </div>
      <div className={styles.strip} />
    </div>
  );
}
