import { clamp } from '../gestures/clamp';
import { type Box, slotAfterMove, slotAt } from './slots';

/** In pixels per frame. */
const MAX_SCROLL_SPEED = 5;

/** Moves a grid's cells while the user drags one of them. The other cells make room for it. */
export class CellDrag {
  private readonly cells: HTMLElement[];
  /** Where each cell was when the drag began. */
  private readonly slots: Box[];
  private readonly scroller: Element | null;
  /** The finger's position within the dragged cell. */
  private readonly grip: { x: number; y: number };
  /** The slot into which the cell would be dropped. */
  private to: number;
  private frame = 0;

  constructor(
    private readonly grid: HTMLElement,
    /** The index of the dragged cell, which is also the index of its slot. */
    readonly from: number,
    private x: number,
    private y: number,
  ) {
    this.cells = [...grid.children] as HTMLElement[];
    this.slots = this.cells.map((cell) => ({
      left: cell.offsetLeft,
      top: cell.offsetTop,
      width: cell.offsetWidth,
      height: cell.offsetHeight,
    }));
    this.to = from;
    this.scroller = grid.closest('[data-scroller]');
    const { left, top } = this.cells[from]!.getBoundingClientRect();
    this.grip = { x: x - left, y: y - top };
    this.cells[from]!.dataset.dragged = 'true';
    this.frame = requestAnimationFrame(this.scrollAtEdges);
  }

  moveTo(x: number, y: number) {
    this.x = x;
    this.y = y;
    const { left, top } = this.grid.getBoundingClientRect();
    const cellX = x - this.grip.x - left;
    const cellY = y - this.grip.y - top;
    const { width, height } = this.slots[this.from]!;
    const slotBelowCell = slotAt(this.slots, cellX + width / 2, cellY + height / 2);
    if (slotBelowCell !== undefined && slotBelowCell !== this.to) this.makeRoom(slotBelowCell);

    // The cell itself marks the target slot. Only its content follows the finger.
    const slot = this.slots[this.to]!;
    const content = this.cells[this.from]!.firstElementChild as HTMLElement;
    content.style.transform = translate(cellX - slot.left, cellY - slot.top);
  }

  private makeRoom(to: number) {
    this.to = to;
    this.cells.forEach((cell, index) => {
      const own = this.slots[index]!;
      const next = this.slots[index === this.from ? to : slotAfterMove(index, this.from, to)]!;
      cell.style.transform = translate(next.left - own.left, next.top - own.top);
    });
  }

  /**
   * Ends the drag. Removes all transforms and returns the slot in which the cell was dropped. The caller has
   * to render the new order.
   */
  end(): number {
    cancelAnimationFrame(this.frame);
    const dragged = this.cells[this.from]!;
    delete dragged.dataset.dragged;
    (dragged.firstElementChild as HTMLElement).style.transform = '';
    for (const cell of this.cells) {
      cell.style.transition = 'none';
      cell.style.transform = '';
      requestAnimationFrame(() => {
        cell.style.transition = '';
      });
    }
    return this.to;
  }

  /** Scrolls the page while the dragged cell reaches beyond the visible area. */
  private readonly scrollAtEdges = () => {
    this.frame = requestAnimationFrame(this.scrollAtEdges);
    if (!this.scroller) return;
    const view = this.scroller.getBoundingClientRect();
    const cellTop = this.y - this.grip.y;
    const cellBottom = cellTop + this.slots[this.from]!.height;
    const distanceAbove = Math.max(view.top - cellTop, 0);
    const distanceBelow = Math.max(cellBottom - view.bottom, 0);
    if (distanceAbove === 0 && distanceBelow === 0) return;
    this.scroller.scrollBy(0, clamp(distanceBelow || -distanceAbove, -MAX_SCROLL_SPEED, MAX_SCROLL_SPEED));
    this.moveTo(this.x, this.y);
  };
}

const translate = (x: number, y: number) => (x || y ? `translate(${x}px, ${y}px)` : '');
