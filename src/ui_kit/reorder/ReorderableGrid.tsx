import { Children, isValidElement, type ReactNode, useEffect, useRef } from 'react';
import { w } from '../layout/units';
import { dragToReorder } from './dragToReorder';
import styles from './ReorderableGrid.module.css';

interface ReorderableGridProps {
  /** The cells. Each needs a `key`. */
  children: ReactNode;
  columns?: number;
  gap?: number;
  /** The width of a cell divided by its height. */
  aspectRatio?: number;
  /** Called when a cell is dropped. Must reorder the data. `from` equals `to` if the cell hasn't moved. */
  onReorder: (from: number, to: number) => void;
}

/** A grid whose cells can be reordered: after a long press, the cell follows the finger. */
export function ReorderableGrid(props: ReorderableGridProps) {
  const { children, columns = 3, gap = 5, aspectRatio = 1 } = props;
  const grid = useRef<HTMLDivElement>(null);
  const onReorder = useRef(props.onReorder);
  onReorder.current = props.onReorder;
  useEffect(() => dragToReorder(grid.current!, (from, to) => onReorder.current(from, to)), []);
  return (
    <div
      ref={grid}
      className={styles.grid}
      style={{ gridTemplateColumns: `repeat(${columns}, 1fr)`, gap: w(gap) }}
    >
      {Children.toArray(children).map((child) => (
        <div
          key={isValidElement(child) ? child.key : undefined}
          className={styles.cell}
          style={{ aspectRatio }}
        >
          <div className={styles.content}>{child}</div>
        </div>
      ))}
    </div>
  );
}
