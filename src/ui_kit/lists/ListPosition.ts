import type { RefObject } from 'react';
import type { VirtualizerHandle } from 'virtua';
import { findMovedRow, type MovedRow, type RowList, type RowPosition } from './findMovedRow';

export interface ScrolledList<Row> extends RowList<Row> {
  scroller: RefObject<HTMLElement | null>;
  /** The distance in pixels from the top of the scrolled content to the list. */
  offset?: number;
  /** Keeps the visible rows in place even at the top of the list, where new rows normally push them down. */
  holdsAtTop?: boolean;
}

/**
 * The scroll position of a `VirtualList`, stored as the positions of its visible rows. When something changes
 * above the topmost visible row, this class scrolls back to that row.
 */
export class ListPosition<Row> {
  /** The rows in the viewport, from top to bottom. Never empty. */
  private visibleRows: RowPosition[] = [{ index: 0, above: 0 }];
  /**
   * The row to keep in place until the user scrolls, even if the rows or the content above it change their
   * height. `scrollTop` is the scroll position at which the row is in place.
   */
  private anchor?: RowPosition & { scrollTop: number };

  constructor(
    private readonly virtualizer: RefObject<VirtualizerHandle | null>,
    private list: ScrolledList<Row>,
  ) {}

  /**
   * Call this before an update is rendered. Returns the row to keep in place, or undefined if nothing has to
   * be done.
   */
  findRowToKeep(next: ScrolledList<Row>): MovedRow | undefined {
    const { index, above } = this.visibleRows[0]!;
    const isAtTop = index === 0 && above <= 0;
    if (isAtTop && !next.holdsAtTop) return undefined;
    return findMovedRow(this.list, next, this.visibleRows);
  }

  /** Call this after an update was rendered, with the result of `findRowToKeep`. */
  update(next: ScrolledList<Row>, rowToKeep: MovedRow | undefined): void {
    // React also runs effects when a hidden page is shown again. In that case, nothing has changed.
    if (next === this.list) return;
    if (next.rows !== this.list.rows) this.anchor = undefined;
    this.list = next;
    if (!rowToKeep) return;
    this.visibleRows = [rowToKeep];
    // If the row was only pushed down, the virtualizer has already adjusted the scroll position.
    if (!rowToKeep.isPushedDown) this.anchorRow(rowToKeep);
  }

  /** Call this when the width of the screen, and with it the height of all rows, has changed by a factor. */
  readonly scale = (factor: number) => {
    const { index, above } = this.visibleRows[0]!;
    this.anchorRow({ index, above: above * factor });
  };

  readonly onScroll = (scrollTop: number) => {
    const hasUserScrolled = scrollTop !== this.anchor?.scrollTop;
    if (hasUserScrolled) this.anchor = undefined;
    const { findItemIndex, getItemOffset, viewportSize } = this.virtualizer.current!;
    const lastIndex = findItemIndex(scrollTop + viewportSize);
    this.visibleRows = [];
    for (let index = findItemIndex(scrollTop); index <= lastIndex; index++)
      this.visibleRows.push({ index, above: scrollTop - this.offset - getItemOffset(index) });
  };

  /** Call this when rows, or the content above the list, have changed their height. */
  readonly restore = () => {
    if (this.anchor) this.anchorRow(this.anchor);
  };

  private anchorRow({ index, above }: RowPosition): void {
    const scroller = this.list.scroller.current!;
    scroller.scrollTop = this.offset + this.virtualizer.current!.getItemOffset(index) + above;
    this.anchor = { index, above, scrollTop: scroller.scrollTop };
  }

  private get offset(): number {
    return this.list.offset ?? 0;
  }
}
