export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Returns the index of the slot at a position, or undefined in a gap. */
export function slotAt(slots: readonly Box[], x: number, y: number): number | undefined {
  const found = slots.findIndex(
    ({ left, top, width, height }) => x > left && x < left + width && y > top && y < top + height,
  );
  return found < 0 ? undefined : found;
}

/** Returns the slot of a cell after another cell was moved from one slot to another. */
export function slotAfterMove(cell: number, from: number, to: number): number {
  if (cell === from || cell < Math.min(from, to) || cell > Math.max(from, to)) return cell;
  return from < to ? cell - 1 : cell + 1;
}
