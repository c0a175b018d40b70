import { expect, it } from 'vitest';
import { WaterfallLayout } from './WaterfallLayout';

const heights: Record<number, number> = { 1: 100, 2: 200, 3: 100, 4: 150, 5: 50, 6: 0, 7: 300, 8: 80 };
const columnOf = new Map<number, number>();
const arrange = (...ids: number[]) => new WaterfallLayout(ids, (id) => heights[id]!, columnOf);
const positionsIn = (layout: WaterfallLayout) =>
  layout.between(0, layout.height).map(({ id, column, top }) => [id, column, top]);

it('new tiles join the shorter column, and tiles keep their column when others are added or removed', () => {
  const first = arrange(1, 2, 3, 4, 6);
  expect(positionsIn(first)).toEqual([
    [1, 0, 0],
    [2, 1, 0],
    [3, 0, 105],
    [4, 1, 205],
  ]);
  expect(first.between(110, 190).map(({ id }) => id)).toEqual([2, 3]);
  expect(positionsIn(arrange(7, 8, 2, 3, 4, 5))).toEqual([
    [7, 0, 0],
    [8, 1, 0],
    [2, 1, 85],
    [4, 1, 290],
    [3, 0, 305],
    [5, 0, 410],
  ]);
});
