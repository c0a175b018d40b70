import type { ReactElement } from 'react';

export interface RowList<Row> {
  rows: readonly Row[];
  /** Renders a row. The element needs a unique key. */
  children: (row: Row, index: number) => ReactElement;
}

export interface RowPosition {
  index: number;
  /** How far the row's top is above the top of the viewport, in pixels. Negative if it is below. */
  above: number;
}

export interface MovedRow extends RowPosition {
  /** Whether all added rows are above this row. */
  isPushedDown: boolean;
}

/**
 * Finds the topmost visible row that still exists after an update, so that the list can keep the row in
 * place. Returns undefined if the row at the top of the viewport hasn't changed.
 */
export function findMovedRow<Row>(
  previous: RowList<Row>,
  current: RowList<Row>,
  visibleRows: readonly RowPosition[],
): MovedRow | undefined {
  const topIndex = visibleRows[0]!.index;
  if (previous.rows === current.rows || keyAt(previous, topIndex) === keyAt(current, topIndex))
    return undefined;
  const indexByKey = new Map(current.rows.map((_, index) => [keyAt(current, index), index]));
  const addedCount = current.rows.length - previous.rows.length;
  for (const { index: previousIndex, above } of visibleRows) {
    const index = indexByKey.get(keyAt(previous, previousIndex));
    if (index === undefined) continue;
    return { index, above, isPushedDown: addedCount > 0 && index === previousIndex + addedCount };
  }
  return undefined;
}

const keyAt = <Row>({ rows, children }: RowList<Row>, index: number) =>
  index < rows.length ? children(rows[index]!, index).key : undefined;
