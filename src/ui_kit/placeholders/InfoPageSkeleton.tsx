import { TopBar } from '../layout/TopBar';
import styles from './PageSkeletons.module.css';
import { PostListSkeleton } from './PostListSkeleton';
import { SkeletonBox } from './SkeletonBox';

/** A page of someone's name, figures and list, while it loads. */
export function InfoPageSkeleton() {
  return (
    <div className={styles.info} aria-busy>
      <TopBar />
      <div className={styles.head}>
        <SkeletonBox width={260} height={25} radius={4} />
        <SkeletonBox width={70} height={70} radius={29.5} />
      </div>
      <div className={styles.figures}>
        <Figure widths={[270, 51]} heights={[17, 16]} />
        <Figure widths={[16, 18]} heights={[16, 13]} />
        <Figure widths={[16, 18]} heights={[16, 13]} />
      </div>
      <SkeletonBox className={styles.action} width={315} height={36} radius={21} />
      <PostListSkeleton className={styles.list} kind="comment" count={4} />
    </div>
  );
}

type Pair = [number, number];

function Figure({ widths, heights }: { widths: Pair; heights: Pair }) {
  return (
    <div className={styles.figure}>
      <SkeletonBox width={widths[0]} height={heights[0]} radius={4} />
      <SkeletonBox width={widths[1]} height={heights[1]} radius={4} />
    </div>
  );
}
