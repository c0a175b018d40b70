import { addLongPressListener } from '../gestures/addLongPressListener';
import { CellDrag } from './CellDrag';

/** Lifts the cell that a finger holds, and reports where it was put down. Returns the way to stop. */
export function dragToReorder(grid: HTMLElement, onReorder: (from: number, to: number) => void): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let drag: CellDrag | undefined;

  const stopHolds = addLongPressListener(
    grid,
    ({ target, x, y, pointerId }) => {
      const index = [...grid.children].findIndex((cell) => cell.contains(target as Node));
      if (index < 0) return false;
      grid.setPointerCapture(pointerId);
      drag = new CellDrag(grid, index, x, y);
    },
    (isLifted) => {
      if (!drag) return;
      const { from } = drag;
      const to = drag.end();
      drag = undefined;
      if (isLifted) onReorder(from, to);
    },
  );
  grid.addEventListener(
    'pointermove',
    ({ isPrimary, clientX: x, clientY: y }) => isPrimary && drag?.moveTo(x, y),
    { signal },
  );
  return () => {
    stopHolds();
    listening.abort();
  };
}
