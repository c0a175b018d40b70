import { Pressable } from '../buttons/Pressable';
import styles from './TabLabels.module.css';

interface TabLabelsProps {
  labels: readonly string[];
  selected: number;
  onSelect: (tab: number) => void;
  /** A row of its own, which they share evenly; otherwise they are a page's title. */
  wide?: boolean;
}

/** The names of the pages in `SwipeTabs`. One alone is a plain title. */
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
