import { Children, isValidElement, type ReactNode, useEffect, useRef } from 'react';
import { w } from '../layout/units';
import { dragToReorder } from './dragToReorder';
import styles from './ReorderableGrid.module.css';

interface ReorderableGridProps {
  /** The cells, each with the key of what it shows. */
  children: ReactNode;
  columns?: number;
  gap?: number;
  /** Of a cell, its width by its height. */
  aspectRatio?: number;
  /** The owner moves its entry and draws the grid anew; also when a cell came down where it was. */
  onReorder: (from: number, to: number) => void;
}

/** Cells that change places: held for a moment, one follows the finger while the others make room. */
export function ReorderableGrid(props: ReorderableGridProps) {
  const { children, columns = 3, gap = 5, aspectRatio = 1 } = props;
  const grid = useRef<HTMLDivElement>(null);
  const reorder = useRef(props.onReorder);
  reorder.current = props.onReorder;
  useEffect(() => dragToReorder(grid.current!, (from, to) => reorder.current(from, to)), []);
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
