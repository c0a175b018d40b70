import { expect, it } from 'vitest';
import { slotAfterMove, slotAt } from './slots';

const CELLS = [0, 1, 2, 3, 4, 5, 6];

it.each([
  [2, 5, [0, 1, 2, 2, 3, 4, 6]],
  [5, 2, [0, 1, 3, 4, 5, 5, 6]],
  [3, 3, [0, 1, 2, 3, 4, 5, 6]],
])('slotAfterMove moves the cells between %d and %d by one slot', (from, to, places) =>
  expect(CELLS.map((cell) => slotAfterMove(cell, from, to))).toEqual(places),
);

it('slotAt returns the slot at a position, and undefined in a gap', () => {
  const slots = [0, 110].map((left) => ({ left, top: 0, width: 100, height: 100 }));
  expect([50, 105, 150, 210].map((x) => slotAt(slots, x, 50))).toEqual([0, undefined, 1, undefined]);
});
