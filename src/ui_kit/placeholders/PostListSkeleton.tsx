import type { CSSProperties } from 'react';
import { Icon } from '../images/Icon';
import { w } from '../layout/units';
import styles from './PostListSkeleton.module.css';
import { SkeletonBox } from './SkeletonBox';

interface CommonProps {
  count: number;
  className?: string;
}

/**
 * The union ties `edge` to `kind: 'user'`. With any other kind, `edge?: never` makes passing a
 * number a type error.
 */
type PostListSkeletonProps = CommonProps &
  (
    | { kind: 'post' | 'ownPost' | 'place' | 'comment'; edge?: never }
    /** `edge` must be the same as in the `PersonRow`s that replace the skeleton. */
    | { kind: 'user'; edge?: number }
  );

/**
 * The placeholder for a list of posts, users, places or comments whose first page is loading. Its rows have
 * the same layout as the real ones.
 */
export function PostListSkeleton(props: PostListSkeletonProps) {
  // `edge` falls back to 10 for the other kinds too, so `--edge` is set whatever the kind. A
  // `count` of 0 still renders the container, with no rows in it.
  const { kind, count, edge = 10, className = '' } = props;
  // The capital letter matters: JSX would take a lowercase `row` for an HTML tag.
  const Row = rows[kind];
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
 * A new `kind` needs an entry here, or the lookup in `PostListSkeleton` no longer type-checks. The
 * table may stand below that component because it is read only during rendering, when the module
 * has finished loading.
 */
const rows = { post: PostRow, ownPost: OwnPostRow, user: UserRow, place: PlaceRow, comment: CommentRow };

/**
 * Both sizes are required here, while `SkeletonBox` leaves them optional and then takes its size
 * from the layout.
 */
interface BarProps {
  width: number;
  height: number;
  className?: string;
}

/** A placeholder for text or a small icon. */
const Bar = (props: BarProps) => <SkeletonBox radius={4} {...props} />;

/**
 * A radius of 100 is far more than half of the largest size used here, 52, so the corners meet and
 * the box becomes round.
 */
const Circle = ({ size }: { size: number }) => <SkeletonBox width={size} height={size} radius={100} />;

/**
 * The action icons are real pictures, and only the values beside them are bars. The rule follows
 * each row, including the last one.
 */
function PostRow() {
  return (
    <>
      <div className={styles.post}>
        <Circle size={35} />
        <div>
          <Bar width={228} height={18} />
          <Bar className={styles.second} width={96} height={14} />
          <Bar width={310} height={48} />
          <div className={styles.actions}>
            {['share', 'comment', 'unlike'].map((action) => (
              <span key={action} className={styles.action}>
                <Icon name={`assets/images/icon_${action}_18.svg`} width={18} />
                <Bar width={27} height={16} />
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
  return (
    <div className={styles.own}>
      <div>
        <Bar width={30} height={21} />
        <Bar width={27} height={14} />
      </div>
      <div>
        <Bar width={120} height={13} />
        <Bar width={43} height={13} />
        <Bar width={180} height={13} />
        <div className={styles.counts}>
          {['share', 'comment', 'unlike'].map((action) => (
            <span key={action} className={styles.action}>
              <Bar width={18} height={18} />
              <Bar width={27} height={16} />
            </span>
          ))}
        </div>
      </div>
    </div>
  );
}

function UserRow() {
  return (
    <div className={styles.user}>
      <Circle size={52} />
      <div>
        <div className={styles.ends}>
          <Bar width={170} height={18} />
          <Bar width={73} height={14} />
        </div>
        <Bar width={103} height={15} />
        <Bar width={185} height={16} />
      </div>
    </div>
  );
}

function PlaceRow() {
  return (
    <div className={styles.place}>
      <SkeletonBox width={48} height={48} radius={20} />
      <div>
        <Bar width={126} height={20} />
        <Bar width={226} height={16} />
      </div>
      <Bar width={51} height={16} />
    </div>
  );
}

function CommentRow() {
  return (
    <div className={styles.comment}>
      <div className={styles.count}>
        <Icon name="assets/images/list_comment.svg" width={14} height={12} />
        <Bar width={22} height={13} />
      </div>
      <div>
        <Bar width={231} height={18} />
        <div className={styles.author}>
          <Circle size={17} />
          <Bar width={43} height={13} />
          <Bar width={34} height={13} />
        </div>
      </div>
      <SkeletonBox width={70} height={46} radius={5} />
    </div>
  );
}
