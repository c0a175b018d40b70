/*
 * Repeats one row layout, chosen by `kind`, as often as `count` says. The row components take no
 * props and hold no state; the one setting that can reach them is a CSS variable on the
 * surrounding element. Their box sizes are fixed numbers that imitate the loaded rows.
 */
import type { CSSProperties } from 'react';
import { Icon } from '../images/Icon';
import { w } from '../layout/units';
import styles from './ListSkeleton.module.css';
import { SkeletonBox } from './SkeletonBox';

interface ListSkeletonProps {
  /**
   * Each value must also be a key of `rows`, where the component for it is looked up.
   */
  kind: 'post' | 'ownPost' | 'user' | 'place' | 'comment';
  count: number;
  /** The horizontal padding of user rows. */
  edge?: number;
  className?: string;
}

/** The placeholder for a list whose first page is loading. */
export function ListSkeleton(props: ListSkeletonProps) {
  const { kind, count, edge = 10, className = '' } = props;
  // The variable starts with a capital letter because JSX would treat `<row>` as an HTML element.
  const Row = rows[kind];
  // The rows inherit `--edge` from this element, so they need no prop for the padding. The cast is
  // needed because `CSSProperties` doesn't know custom properties.
  return (
    <div className={className} style={{ '--edge': w(edge) } as CSSProperties} aria-busy>
      {Array.from({ length: count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike
        <Row key={index} />
      ))}
    </div>
  );
}

/**
 * This constant may stand below `ListSkeleton`, which reads it only when it renders. The row
 * functions further down are hoisted, so they already exist here.
 */
const rows = { post: PostRow, ownPost: OwnPostRow, user: UserRow, place: PlaceRow, comment: CommentRow };

function PostRow() {
  // The fragment keeps the rule next to the post instead of inside it. Each row brings its own
  // rule, including the last one. The action names are both React keys and parts of the icon
  // paths: `share` gives `icon_share_18.svg`.
  return (
    <>
      <div className={styles.post}>
        <SkeletonBox width={35} height={35} radius={100} />
        <div>
          <SkeletonBox width={228} height={18} radius={4} />
          <SkeletonBox className={styles.second} width={96} height={14} radius={4} />
          <SkeletonBox width={310} height={48} radius={4} />
          <div className={styles.actions}>
            {['share', 'comment', 'unlike'].map((action) => (
              <span key={action} className={styles.action}>
                <Icon name={`assets/images/icon_${action}_18.svg`} width={18} />
                <SkeletonBox width={27} height={16} radius={4} />
              </span>
            ))}
            <Icon className={styles.more} name="assets/images/icon_more_18.svg" width={18} />
          </div>
        </div>
      </div>
      <hr className={styles.rule} />
    </>
  );
}

/** A post in the user's own list, which shows the date instead of the author's avatar. */
function OwnPostRow() {
  // The two boxes on the left stand for the date. Unlike in `PostRow`, the actions are grey boxes
  // too, and not real icons.
  return (
    <div className={styles.own}>
      <div>
        <SkeletonBox width={30} height={21} radius={4} />
        <SkeletonBox width={27} height={14} radius={4} />
      </div>
      <div>
        <SkeletonBox width={120} height={13} radius={4} />
        <SkeletonBox width={43} height={13} radius={4} />
        <SkeletonBox width={180} height={13} radius={4} />
        <div className={styles.counts}>
          {['share', 'comment', 'unlike'].map((action) => (
            <span key={action} className={styles.action}>
              <SkeletonBox width={18} height={18} radius={4} />
              <SkeletonBox width={27} height={16} radius={4} />
            </span>
          ))}
        </div>
      </div>
    </div>
  );
}

function UserRow() {
  // The 52-unit circle and the name's width of 170 match the avatar size and `maxWidth` that
  // `PersonRow` uses, so little moves when the people appear.
  return (
    <div className={styles.user}>
      <SkeletonBox width={52} height={52} radius={100} />
      <div>
        <div className={styles.ends}>
          <SkeletonBox width={170} height={18} radius={4} />
          <SkeletonBox width={73} height={14} radius={4} />
        </div>
        <SkeletonBox width={103} height={15} radius={4} />
        <SkeletonBox width={185} height={16} radius={4} />
      </div>
    </div>
  );
}

function PlaceRow() {
  // A radius of 20 is less than half of 48, so the picture is a rounded square and not a circle as
  // in the user rows.
  return (
    <div className={styles.place}>
      <SkeletonBox width={48} height={48} radius={20} />
      <div>
        <SkeletonBox width={126} height={20} radius={4} />
        <SkeletonBox width={226} height={16} radius={4} />
      </div>
      <SkeletonBox width={51} height={16} radius={4} />
    </div>
  );
}

function CommentRow() {
  // Three columns: the comment icon with its count, the text above its author, and a picture. The
  // icon is the real one, because it doesn't depend on loaded data.
  return (
    <div className={styles.comment}>
      <div className={styles.count}>
        <Icon name="assets/images/list_comment.svg" width={14} height={12} />
        <SkeletonBox width={22} height={13} radius={4} />
      </div>
      <div>
        <SkeletonBox width={231} height={18} radius={4} />
        <div className={styles.author}>
          <SkeletonBox width={17} height={17} radius={100} />
          <SkeletonBox width={43} height={13} radius={4} />
          <SkeletonBox width={34} height={13} radius={4} />
        </div>
      </div>
      <SkeletonBox width={70} height={46} radius={5} />
    </div>
  );
}
