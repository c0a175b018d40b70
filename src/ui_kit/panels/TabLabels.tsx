import { Pressable } from '../buttons/Pressable';
import styles from './TabLabels.module.css';

interface TabLabelsProps {
  labels: readonly string[];
  selected: number;
  onSelect: (tab: number) => void;
  /** Fills a whole row. By default, the labels fit into a page's title bar. */
  wide?: boolean;
}

/** The tab bar for `SwipeTabs`. A single label looks like a normal title. */
export const TabLabels = ({ labels, selected, onSelect, wide = false }: TabLabelsProps) => (
  <div className={styles.tabs} role="tablist" data-wide={wide}>
    {labels.map((label, tab) => (
      <Pressable
        key={label}
        className={styles.tab}
        press="none"
        role="tab"
        aria-selected={tab === selected}
        data-label={label}
        onClick={() => onSelect(tab)}
      >
        {label}
      </Pressable>
    ))}
  </div>
);
