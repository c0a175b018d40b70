import { CellDrag } from './CellDrag';

const LONG_PRESS = 500;
/** Moved further than this (in pixels) before the hold is over, a finger scrolls. */
const TOUCH_SLOP = 8;

/** Lifts the cell that a finger holds, and reports where it was put down. Returns the way to stop. */
export function dragToReorder(grid: HTMLElement, onReorder: (from: number, to: number) => void): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let holding: ReturnType<typeof setTimeout> | undefined;
  let drag: CellDrag | undefined;
  let start = { x: 0, y: 0 };

  const stopHolding = () => clearTimeout(holding);
  const down = ({ target, clientX: x, clientY: y, pointerId, button }: PointerEvent) => {
    stopHolding();
    const index = [...grid.children].findIndex((cell) => cell.contains(target as Node));
    if (index < 0 || button !== 0 || drag) return;
    start = { x, y };
    holding = setTimeout(() => {
      grid.setPointerCapture(pointerId);
      drag = new CellDrag(grid, index, x, y);
    }, LONG_PRESS);
  };
  const move = ({ clientX: x, clientY: y }: PointerEvent) => {
    if (drag) drag.moveTo(x, y);
    else if (Math.hypot(x - start.x, y - start.y) > TOUCH_SLOP) stopHolding();
  };
  const end = (dropped: boolean) => {
    stopHolding();
    if (!drag) return;
    const { from } = drag;
    const to = drag.end();
    drag = undefined;
    if (dropped) onReorder(from, to);
  };

  grid.addEventListener('pointerdown', down, { signal });
  grid.addEventListener('pointermove', move, { signal });
  grid.addEventListener('pointerup', () => end(true), { signal });
  grid.addEventListener('pointercancel', () => end(false), { signal });
  // Once a cell is in the air the page must not scroll under the finger, nor its menu open.
  grid.addEventListener('touchmove', (event) => drag && event.preventDefault(), { signal, passive: false });
  grid.addEventListener('contextmenu', (event) => event.preventDefault(), { signal });
  return () => {
    end(false);
    listening.abort();
  };
}
