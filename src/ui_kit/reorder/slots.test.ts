/*
 * Checks the slot arithmetic behind dragging with plain numbers, without a DOM.
 */
import { describe, expect, it } from 'vitest';
import { slotAfterMove, slotAt } from './slots';

describe('slotAfterMove', () => {
  const cells = [0, 1, 2, 3, 4, 5, 6];

  // Position is the cell, value its slot. From 2 to 5, cells 3 to 5 move to slots 2 to 4. The
  // dragged cell keeps its number, because `CellDrag` places it itself.
  it.each([
    ['moves the cells in between forwards', 2, 5, [0, 1, 2, 2, 3, 4, 6]],
    ['moves the cells in between backwards', 5, 2, [0, 1, 3, 4, 5, 5, 6]],
    ['moves no other cell', 3, 3, [0, 1, 2, 3, 4, 5, 6]],
  ])('%s when the user drags a cell from slot %i to slot %i', (_, from, to, slots) => {
    expect(cells.map((cell) => slotAfterMove(cell, from, to))).toEqual(slots);
  });
});

describe('slotAt', () => {
  const slots = [
    { left: 0, top: 0, width: 100, height: 100 },
    { left: 110, top: 0, width: 100, height: 100 },
  ];

  // The second slot ends at 110 + 100 = 210, which is excluded.
  it.each([
    [0, 'in the first slot', 50],
    [undefined, 'in the gap between two slots', 105],
    [1, 'in the second slot', 150],
    [undefined, 'on the edge of the grid', 210],
  ])('returns %s for a point %s', (slot, _, x) => {
    expect(slotAt(slots, x, 50)).toBe(slot);
  });
});
