export interface Tile {
  readonly id: number;
  readonly column: number;
  /** From the top of the waterfall, in design units. */
  readonly top: number;
  readonly height: number;
}

const COLUMNS = 2;
const GAP = 5;

/**
 * Where the tiles of a waterfall stand. A new tile joins the shorter column and keeps to it from then on: what comes
 * or goes above and below moves nobody sideways.
 */
export class WaterfallLayout {
  readonly height: number;
  private readonly columns: readonly Tile[][];

  constructor(
    ids: readonly number[],
    /** 0 for a tile that takes no room. */
    heightOf: (id: number) => number,
    /** Remembers the column of each tile from one layout to the next. */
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

  /** The tiles that reach into a stretch, from the top down: in this order keys and screen readers meet them. */
  between(top: number, bottom: number): Tile[] {
    const tiles = this.columns.flatMap((column) => {
      const first = firstIndex(column, (tile) => tile.top + tile.height > top);
      const end = firstIndex(column, (tile) => tile.top >= bottom);
      return column.slice(first, end);
    });
    return tiles.sort((one, other) => one.top - other.top || one.column - other.column);
  }

  tile(id: number): Tile | undefined {
    return this.columns[this.columnOf.get(id) ?? 0]?.find((tile) => tile.id === id);
  }
}

/** In a column for which something is false at first and true from some tile on. */
function firstIndex(column: readonly Tile[], isTrue: (tile: Tile) => boolean): number {
  let [low, high] = [0, column.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (isTrue(column[middle]!)) high = middle;
    else low = middle + 1;
  }
  return low;
}
