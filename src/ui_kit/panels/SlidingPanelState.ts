import { makeAutoObservable } from 'mobx';

/** Whether the drawer beside the main content is out. The menu buttons of the pages toggle it. */
export class SlidingPanelState {
  shown = false;

  constructor() {
    makeAutoObservable(this);
  }

  showPanel() {
    this.shown = true;
  }

  hidePanel() {
    this.shown = false;
  }

  toggle() {
    this.shown = !this.shown;
  }
}
