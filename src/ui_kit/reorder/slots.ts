export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** The slot that a point lies in; none between slots. */
export function slotAt(slots: readonly Box[], x: number, y: number): number | undefined {
  const found = slots.findIndex(
    ({ left, top, width, height }) => x > left && x < left + width && y > top && y < top + height,
  );
  return found < 0 ? undefined : found;
}

/** Where a cell stands while another one is carried from one slot to another: those between make room. */
export function slotOf(cell: number, from: number, to: number): number {
  if (cell === from || cell < Math.min(from, to) || cell > Math.max(from, to)) return cell;
  return from < to ? cell - 1 : cell + 1;
}
