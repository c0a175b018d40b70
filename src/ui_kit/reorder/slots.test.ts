import { expect, it } from 'vitest';
import { slotAt, slotOf } from './slots';

const CELLS = [0, 1, 2, 3, 4, 5, 6];

it.each([
  [2, 5, [0, 1, 2, 2, 3, 4, 6]],
  [5, 2, [0, 1, 3, 4, 5, 5, 6]],
  [3, 3, [0, 1, 2, 3, 4, 5, 6]],
])('makes room for a cell carried from %d to %d', (from, to, places) =>
  expect(CELLS.map((cell) => slotOf(cell, from, to))).toEqual(places),
);

it('finds no slot in the gaps', () => {
  const slots = [0, 110].map((left) => ({ left, top: 0, width: 100, height: 100 }));
  expect([50, 105, 150, 210].map((x) => slotAt(slots, x, 50))).toEqual([0, undefined, 1, undefined]);
});
