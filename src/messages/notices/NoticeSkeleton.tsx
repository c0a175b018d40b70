import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import fans from './NewFansPage.module.css';
import styles from './NoticeRow.module.css';

/** Where the first notices are on their way: what others did to a post, or who follows. */
export const NoticeSkeleton = ({ kind }: { kind: 'post' | 'fan' }) => (
  <div aria-busy>
    {Array.from({ length: 8 }, (_, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike
      <div key={index} className={styles.row}>
        <SkeletonBox width={35} height={35} radius={100} />
        <div className={styles.words}>
          <SkeletonBox width={96} height={16} radius={4} />
          <SkeletonBox className={styles.time} width={58} height={12} radius={4} />
          {kind === 'post' && <SkeletonBox className={styles.about} width={180} height={14} radius={4} />}
        </div>
        {kind === 'post' ? <SkeletonBox width={54} height={54} radius={5} /> : <FanButtons />}
      </div>
    ))}
  </div>
);

const FanButtons = () => (
  <div className={fans.buttons}>
    <SkeletonBox width={50} height={19} radius={10} />
    <SkeletonBox width={62} height={19} radius={10} />
  </div>
);
