import { describe, expect, it } from 'vitest';
import { slotAfterMove, slotAt } from './slots';

describe('slotAfterMove', () => {
  const cells = [0, 1, 2, 3, 4, 5, 6];

  it.each([
    { rule: 'moves the cells in between forwards', from: 2, to: 5, slots: [0, 1, 2, 2, 3, 4, 6] },
    { rule: 'moves the cells in between backwards', from: 5, to: 2, slots: [0, 1, 3, 4, 5, 5, 6] },
    { rule: 'moves no cell if the slot is the same', from: 3, to: 3, slots: [0, 1, 2, 3, 4, 5, 6] },
  ])('$rule when a cell moves from slot $from to $to', ({ from, to, slots }) => {
    expect(cells.map((cell) => slotAfterMove(cell, from, to))).toEqual(slots);
  });
});

describe('slotAt', () => {
  const slots = [
    { left: 0, top: 0, width: 100, height: 100 },
    { left: 110, top: 0, width: 100, height: 100 },
  ];

  it.each([
    { place: 'in the first slot', x: 50, slot: 0 },
    { place: 'in the gap', x: 105, slot: undefined },
    { place: 'in the second slot', x: 150, slot: 1 },
    { place: 'on the edge of the grid', x: 210, slot: undefined },
  ])('returns $slot for a point $place', ({ x, slot }) => {
    expect(slotAt(slots, x, 50)).toBe(slot);
  });
});
