/*
 * Draws eight gray rows that borrow the style modules of the real rows, so the layout stays put
 * when the notices arrive. A fan row has its buttons at the end and no text line, while the other
 * kinds end with a 54 px square, as wide as a post preview.
 */
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import fans from './NewFansPage.module.css';
import styles from './NoticeRow.module.css';
import replies from './RepliesPage.module.css';

export type NoticeKind = 'like' | 'reply' | 'fan';

/** A placeholder while the first notices load. */
export const NoticeSkeleton = ({ kind }: { kind: NoticeKind }) => (
  <div aria-busy>
    {Array.from({ length: 8 }, (_, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike
      <div key={index} className={styles.row}>
        <SkeletonBox width={35} height={35} radius={100} />
        <div className={styles.words}>
          <SkeletonBox width={96} height={16} radius={4} />
          <SkeletonBox className={styles.time} width={58} height={12} radius={4} />
          {kind !== 'fan' && <SkeletonBox className={styles.about} width={180} height={17} radius={4} />}
          {kind === 'reply' && <Buttons className={replies.buttons} />}
        </div>
        {kind === 'fan' ? (
          <Buttons className={fans.buttons} isWide />
        ) : (
          <SkeletonBox width={54} height={54} radius={5} />
        )}
      </div>
    ))}
  </div>
);

/**
 * Defined below its use, which works because it is read during rendering, after the module has
 * run. `isWide` widens just the second box, from 50 to 62.
 */
const Buttons = ({ className, isWide = false }: { className?: string; isWide?: boolean }) => (
  <div className={className}>
    <SkeletonBox width={50} height={19} radius={10} />
    <SkeletonBox width={isWide ? 62 : 50} height={19} radius={10} />
  </div>
);
