import { Icon } from '../images/Icon';
import styles from './SheetHandle.module.css';

/** The arrow at the top of a tall sheet, which hints that it can be pulled down. */
export const SheetHandle = () => (
  <div className={styles.handle}>
    <Icon name="assets/images/amap_arrow_down.svg" width={39} height={11} />
  </div>
);
