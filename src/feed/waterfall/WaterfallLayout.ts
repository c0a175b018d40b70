export interface Tile {
  readonly id: number;
  readonly column: number;
  /** From the top of the waterfall, in design units. */
  readonly top: number;
  readonly height: number;
}

const COLUMNS = 2;
/** In design units. */
const GAP = 5;

/**
 * The positions of all tiles in a waterfall. A new tile is added to the shorter column and stays in that
 * column, so that tiles never jump sideways when others are added or removed.
 */
export class WaterfallLayout {
  readonly height: number;
  private readonly columns: readonly Tile[][];

  constructor(
    ids: readonly number[],
    /** Tiles with the height 0 are left out. */
    heightOf: (id: number) => number,
    /** The column of each tile by id. Successive layouts share this map and add new tiles to it. */
    private readonly columnOf: Map<number, number>,
  ) {
    const ends: number[] = Array(COLUMNS).fill(0);
    const columns: Tile[][] = ends.map(() => []);
    for (const id of ids) {
      const height = heightOf(id);
      if (height === 0) continue;
      const column = columnOf.get(id) ?? ends.indexOf(Math.min(...ends));
      columnOf.set(id, column);
      columns[column]!.push({ id, column, top: ends[column]!, height });
      ends[column]! += height + GAP;
    }
    this.columns = columns;
    this.height = Math.max(...ends);
  }

  /**
   * Returns the tiles that are at least partly between two heights. They are sorted from top to bottom,
   * because the keyboard focus and screen readers follow the order of the elements.
   */
  between(top: number, bottom: number): Tile[] {
    const tiles = this.columns.flatMap((column) => {
      const first = firstIndexWhere(column, (tile) => tile.top + tile.height > top);
      const end = firstIndexWhere(column, (tile) => tile.top >= bottom);
      return column.slice(first, end);
    });
    return tiles.sort((one, other) => one.top - other.top || one.column - other.column);
  }

  tile(id: number): Tile | undefined {
    return this.columns[this.columnOf.get(id) ?? 0]?.find((tile) => tile.id === id);
  }
}

/** Binary search. `isTrue` must be false for all tiles before the result and true for all from there on. */
function firstIndexWhere(column: readonly Tile[], isTrue: (tile: Tile) => boolean): number {
  let [low, high] = [0, column.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (isTrue(column[middle]!)) high = middle;
    else low = middle + 1;
  }
  return low;
}
