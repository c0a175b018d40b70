import { makeAutoObservable } from 'mobx';

// In units of 1/375 of the screen width.
export const DRAWER_WIDTH = 299;
/** The main content moves less than the drawer, so that it is visible behind the drawer's round corners. */
export const CONTENT_SHIFT = DRAWER_WIDTH - 20;

/** The state of the drawer beside the main content. */
export class SlidingPanelState {
  isOpen = false;
  private measurePosition?: () => number = undefined;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  showPanel() {
    this.isOpen = true;
  }

  hidePanel() {
    this.isOpen = false;
  }

  /**
   * Lets `toggle` reverse a running animation. `measurePosition` returns the drawer's current position, from
   * 0 (open) to 1 (closed). Returns a disposer.
   */
  connect(measurePosition: () => number): () => void {
    this.measurePosition = measurePosition;
    return () => {
      this.measurePosition = undefined;
    };
  }

  toggle() {
    const position = this.measurePosition?.() ?? (this.isOpen ? 0 : 1);
    this.isOpen = position >= 0.5;
  }

  /** Opens or closes the drawer after a drag. `speed` has the unit of `DRAWER_WIDTH`, per second. */
  endDrag(position: number, speed: number) {
    const wasMoved = position !== 0;
    if (!wasMoved) return;
    const isFast = Math.abs(speed) >= DRAWER_WIDTH;
    this.isOpen = isFast ? speed > 0 : position < 0.5;
  }
}
