import { type Box, slotAt, slotOf } from './slots';

/** So far the content may scroll at a time while a cell is held beyond its edge. */
const SCROLL_STEP = 5;

/** One cell in the air: it follows the finger, the others make room for it. */
export class CellDrag {
  private readonly cells: HTMLElement[];
  private readonly slots: Box[];
  private readonly scroller: Element | null;
  /** Where in the cell the finger holds it. */
  private readonly grip: { x: number; y: number };
  private to: number;
  private frame = 0;

  constructor(
    private readonly grid: HTMLElement,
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
    this.cells[from]!.dataset.lifted = 'true';
    this.frame = requestAnimationFrame(this.scroll);
  }

  moveTo(x: number, y: number) {
    [this.x, this.y] = [x, y];
    const { left, top } = this.grid.getBoundingClientRect();
    const [cellX, cellY] = [x - this.grip.x - left, y - this.grip.y - top];
    const { width, height } = this.slots[this.from]!;
    const over = slotAt(this.slots, cellX + width / 2, cellY + height / 2);
    if (over !== undefined && over !== this.to) this.makeRoom(over);

    const slot = this.slots[this.to]!;
    const content = this.cells[this.from]!.firstElementChild as HTMLElement;
    content.style.transform = shift(cellX - slot.left, cellY - slot.top);
  }

  private makeRoom(to: number) {
    this.to = to;
    this.cells.forEach((cell, index) => {
      const own = this.slots[index]!;
      const next = this.slots[index === this.from ? to : slotOf(index, this.from, to)]!;
      cell.style.transform = shift(next.left - own.left, next.top - own.top);
    });
  }

  /** Puts everything back at once and answers with the slot that the cell was over. */
  end(): number {
    cancelAnimationFrame(this.frame);
    const lifted = this.cells[this.from]!;
    delete lifted.dataset.lifted;
    (lifted.firstElementChild as HTMLElement).style.transform = '';
    for (const cell of this.cells) {
      cell.style.transition = 'none';
      cell.style.transform = '';
      requestAnimationFrame(() => {
        cell.style.transition = '';
      });
    }
    return this.to;
  }

  private readonly scroll = () => {
    this.frame = requestAnimationFrame(this.scroll);
    if (!this.scroller) return;
    const view = this.scroller.getBoundingClientRect();
    const top = this.y - this.grip.y;
    const below = top + this.slots[this.from]!.height - view.bottom;
    const above = view.top - top;
    const step = below > 0 ? Math.min(below, SCROLL_STEP) : above > 0 ? -Math.min(above, SCROLL_STEP) : 0;
    if (step === 0) return;
    this.scroller.scrollBy(0, step);
    this.moveTo(this.x, this.y);
  };
}

const shift = (x: number, y: number) => (x || y ? `translate(${x}px, ${y}px)` : '');
