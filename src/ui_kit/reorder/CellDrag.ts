import { clamp } from '../gestures/clamp';
import { type Box, slotAfterMove, slotAt } from './slots';

/** In pixels per second. */
const MAX_SCROLL_SPEED = 300;

/**
 * Moves a grid's cells while the user drags one of them. The other cells make room for it. The elements keep
 * their order until the drag ends, and are moved only by transforms.
 */
export class CellDrag {
  private readonly cells: HTMLElement[];
  /** Where each cell was when the drag began, relative to the grid. */
  private readonly slots: Box[];
  private readonly scroller: Element | null;
  /** The finger's position within the dragged cell. */
  private readonly grip: { x: number; y: number };
  /** The slot into which the cell would be dropped. */
  private to: number;
  private frame: number;
  private lastFrameAt = performance.now();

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

  /**
   * Call this when the finger has moved to `x` and `y`, in pixels from the upper left corner of the window.
   */
  moveTo(x: number, y: number): void {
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

  private makeRoom(to: number): void {
    this.to = to;
    this.cells.forEach((cell, index) => {
      const nextIndex = index === this.from ? to : slotAfterMove(index, this.from, to);
      const current = this.slots[index]!;
      const next = this.slots[nextIndex]!;
      cell.style.transform = translate(next.left - current.left, next.top - current.top);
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
    }
    // Reading the layout makes the browser apply these styles.
    // Otherwise, the cells would still move back with an animation.
    this.grid.getBoundingClientRect();
    for (const cell of this.cells) cell.style.transition = '';
    return this.to;
  }

  /** Scrolls the page while the dragged cell reaches beyond the visible area. */
  private readonly scrollAtEdges = (now: number) => {
    this.frame = requestAnimationFrame(this.scrollAtEdges);
    const seconds = Math.max(now - this.lastFrameAt, 0) / 1000;
    this.lastFrameAt = now;
    if (!this.scroller) return;
    const view = this.scroller.getBoundingClientRect();
    const cellTop = this.y - this.grip.y;
    const cellBottom = cellTop + this.slots[this.from]!.height;
    const distanceAbove = Math.max(view.top - cellTop, 0);
    const distanceBelow = Math.max(cellBottom - view.bottom, 0);
    if (distanceAbove === 0 && distanceBelow === 0) return;
    const maxStep = MAX_SCROLL_SPEED * seconds;
    this.scroller.scrollBy(0, clamp(distanceBelow || -distanceAbove, -maxStep, maxStep));
    // The grid has moved below the finger.
    this.moveTo(this.x, this.y);
  };
}

const translate = (x: number, y: number) => (x || y ? `translate(${x}px, ${y}px)` : '');
