import { SkeletonBox } from './SkeletonBox';
import styles from './WaterfallSkeleton.module.css';

/** By column, from the top: uneven like the covers that will take their place. */
const COLUMNS = [
  [180, 200, 200, 180, 200, 240],
  [240, 240, 240, 240, 240, 240],
];

/** Two columns of uneven tiles. */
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
