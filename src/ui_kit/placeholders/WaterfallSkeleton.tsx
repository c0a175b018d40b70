import { SkeletonBox } from './SkeletonBox';
import styles from './WaterfallSkeleton.module.css';

/** The heights of the tiles in each column, in units of 1/375 of the screen width. */
const COLUMNS = [
  [180, 200, 200, 180, 200, 240],
  [240, 240, 240, 240, 240, 240],
];

/** The placeholder for a list of posts in two columns with pictures of different heights. */
export function WaterfallSkeleton() {
  return (
    <div className={styles.waterfall} aria-busy>
      {COLUMNS.map((heights, column) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: columns never move
        <div key={column} className={styles.column}>
          {heights.map((height, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: tiles never move
            <SkeletonBox key={index} width={180} height={height} radius={5} />
          ))}
        </div>
      ))}
    </div>
  );
}
