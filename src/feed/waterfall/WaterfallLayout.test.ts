/*
 * Checks the placing of tiles in two columns and the search for tiles in a range, using fixed
 * heights by id.
 */
import { describe, expect, it } from 'vitest';
import { WaterfallLayout } from './WaterfallLayout';

/** Tile 6 is hidden. */
const heights: Record<number, number> = { 1: 100, 2: 200, 3: 100, 4: 150, 5: 50, 6: 0, 7: 300, 8: 80 };

/** Returns a function that lays out tiles by id. It remembers the column of each tile, as a feed does. */
function createWaterfall() {
  // The map outlives each layout, so a later call finds the columns chosen by an earlier one.
  const columnOf = new Map<number, number>();
  return (...ids: number[]) => new WaterfallLayout(ids, (id) => heights[id]!, columnOf);
}

const allTiles = (layout: WaterfallLayout) => layout.tilesBetween(0, layout.height);

describe('a layout of tiles in two columns', () => {
  it('adds each tile to the shorter column, and leaves out hidden tiles', () => {
    const arrange = createWaterfall();
    // Tiles are 5 apart. Tile 3 goes below tile 1 at 100 + 5. Column 0 then ends at 205 and column
    // 1 at 200, so tile 4 goes to column 1.
    expect(allTiles(arrange(1, 2, 3, 4, 6))).toEqual([
      { id: 1, column: 0, top: 0, height: 100 },
      { id: 2, column: 1, top: 0, height: 200 },
      { id: 3, column: 0, top: 105, height: 100 },
      { id: 4, column: 1, top: 205, height: 150 },
    ]);
  });

  it('keeps each tile in its column when other tiles are added or removed', () => {
    const arrange = createWaterfall();
    arrange(1, 2, 3, 4);
    // Tiles 2, 3 and 4 keep their columns, while 7, 8 and 5 are new. Tiles come sorted by `top`,
    // so 4 at 290 precedes 3 at 305.
    expect(allTiles(arrange(7, 8, 2, 3, 4, 5))).toMatchObject([
      { id: 7, column: 0, top: 0 },
      { id: 8, column: 1, top: 0 },
      { id: 2, column: 1, top: 85 },
      { id: 4, column: 1, top: 290 },
      { id: 3, column: 0, top: 305 },
      { id: 5, column: 0, top: 410 },
    ]);
  });

  it('finds the tiles that are at least partly in the visible area', () => {
    const arrange = createWaterfall();
    // Tile 1 ends at 100 and tile 4 starts at 205, both outside the range.
    expect(arrange(1, 2, 3, 4).tilesBetween(110, 190)).toMatchObject([{ id: 2 }, { id: 3 }]);
  });
});
