export interface Tile {
  readonly id: number;
  readonly column: number;
  /** The distance from the top of the waterfall, in units of 1/375 of the screen width. */
  readonly top: number;
  readonly height: number;
}

const COLUMNS = 2;
/** In units of 1/375 of the screen width. */
const GAP = 5;

/**
 * The positions of all tiles in a waterfall, which has two columns. A new tile is added to the shorter column
 * and stays in that column, so that tiles never jump sideways when others are added or removed.
 */
export class WaterfallLayout {
  readonly height: number;
  /** The tiles of each column, from top to bottom. */
  private readonly columns: readonly Tile[][];

  constructor(
    ids: readonly number[],
    /** Tiles with a height of 0 are left out. */
    heightOf: (id: number) => number,
    /**
     * Maps each tile's id to its column. All layouts of a list share this map, so that tiles stay in their
     * column.
     */
    columnOf: Map<number, number>,
  ) {
    const columns: Tile[][] = Array.from({ length: COLUMNS }, () => []);
    const columnHeights: number[] = Array(COLUMNS).fill(0);
    for (const id of ids) {
      const height = heightOf(id);
      if (height === 0) continue;
      const shorterColumn = columnHeights.indexOf(Math.min(...columnHeights));
      const column = columnOf.get(id) ?? shorterColumn;
      columnOf.set(id, column);
      columns[column]!.push({ id, column, top: columnHeights[column]!, height });
      columnHeights[column]! += height + GAP;
    }
    this.columns = columns;
    this.height = Math.max(...columnHeights);
  }

  /**
   * Returns the tiles that overlap the range between `top` and `bottom`. They are sorted from top to bottom,
   * because the keyboard focus and screen readers follow the order of the elements.
   */
  tilesBetween(top: number, bottom: number): Tile[] {
    const tiles = this.columns.flatMap((column) => {
      const first = findFirstIndex(column, (tile) => tile.top + tile.height > top);
      const end = findFirstIndex(column, (tile) => tile.top >= bottom);
      return column.slice(first, end);
    });
    return tiles.sort((one, other) => one.top - other.top || one.column - other.column);
  }

  tile(id: number): Tile | undefined {
    return this.columns.flat().find((tile) => tile.id === id);
  }
}

/**
 * Finds the first matching tile by binary search, and returns its index, or the length
 * of the column if no tile matches. All tiles after the first match must match as well.
 */
function findFirstIndex(column: readonly Tile[], matches: (tile: Tile) => boolean): number {
  let start = 0;
  let end = column.length;
  while (start < end) {
    const middle = Math.floor((start + end) / 2);
    if (matches(column[middle]!)) end = middle;
    else start = middle + 1;
  }
  return start;
}
