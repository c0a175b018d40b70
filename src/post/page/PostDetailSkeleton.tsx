/*
 * Fills the page while a post loads, with boxes for the avatar, name, time, two lines of text and
 * a picture, followed by the skeleton of the comments. The avatar box is 35 wide, like the avatar
 * in `PostDetailBody`.
 */
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import { CommentListSkeleton } from '../comments/CommentListSkeleton';
import styles from './PostDetailSkeleton.module.css';

export function PostDetailSkeleton() {
  return (
    <>
      <div className={styles.post} aria-busy>
        <div className={styles.author}>
          <SkeletonBox width={35} height={35} radius={100} />
          <div className={styles.nameAndTime}>
            <SkeletonBox width={84} height={13} radius={4} />
            <SkeletonBox width={56} height={10} radius={4} />
          </div>
        </div>
        <SkeletonBox width={310} height={14} radius={4} />
        <SkeletonBox width={224} height={14} radius={4} />
        <SkeletonBox width={310} height={154} radius={10} />
      </div>
      <CommentListSkeleton />
    </>
  );
}
