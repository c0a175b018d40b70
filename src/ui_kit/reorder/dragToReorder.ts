/*
 * Connects touch gestures to a `CellDrag`. A long press creates the drag, pointer moves feed it,
 * and the end of the gesture finishes it and reports the new position. `drag` is set only in
 * between.
 */
import { addLongPressListener } from '../gestures/addLongPressListener';
import { CellDrag } from './CellDrag';

/** Lets the user drag the grid's cells after a long press. Returns a disposer. */
export function dragToReorder(grid: HTMLElement, onReorder: (from: number, to: number) => void): () => void {
  let drag: CellDrag | undefined;

  const removeLongPressListener = addLongPressListener(grid, {
    onLongPress: ({ target, x, y, pointerId }) => {
      const index = [...grid.children].findIndex((cell) => cell.contains(target as Node));
      // A press in the gap between cells hits the grid itself, so no cell contains the target.
      if (index < 0) return false;
      grid.setPointerCapture(pointerId);
      drag = new CellDrag(grid, index, x, y);
      return true;
    },
    onEnd: (isLifted) => {
      if (!drag) return;
      const { from } = drag;
      // `end` also runs if the gesture ends without lifting, because it removes the transforms.
      // Only a lift reorders the data.
      const to = drag.end();
      drag = undefined;
      if (isLifted) onReorder(from, to);
    },
  });
  const onPointerMove = ({ isPrimary, clientX, clientY }: PointerEvent) => {
    if (isPrimary) drag?.moveTo(clientX, clientY);
  };
  grid.addEventListener('pointermove', onPointerMove);
  return () => {
    removeLongPressListener();
    grid.removeEventListener('pointermove', onPointerMove);
  };
}
