import { makeAutoObservable } from 'mobx';

/** The drawer's width in design units; what is left of the main content is a strip. */
export const DRAWER_WIDTH = 299;

/** Whether the drawer beside the main content is out. The menu buttons of the pages toggle it. */
export class SlidingPanelState {
  shown = false;
  /** While the drawer moves, its view knows where it is: from 0, all out, to 1, away. */
  measure?: () => number;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  showPanel() {
    this.shown = true;
  }

  hidePanel() {
    this.shown = false;
  }

  toggle() {
    const position = this.measure?.() ?? (this.shown ? 0 : 1);
    this.shown = position >= 0.5;
  }

  /** A finger lets go of the drawer: a quick one has the last word, else the nearer end. In units per second. */
  letGo(position: number, speed: number) {
    if (position === 0) return;
    this.shown = Math.abs(speed) >= DRAWER_WIDTH ? speed > 0 : position < 0.5;
  }
}
