import { makeAutoObservable, reaction } from 'mobx';
import type { RichInputState } from '@/ui_kit/richtext/RichInputState';

export type InputPanel = 'emoji' | 'functions';

/** Keyboard, emoji and functions take turns below the text field: one of them is open, or none. */
export class InputPanels {
  panel?: InputPanel = undefined;

  constructor(private readonly draft: RichInputState) {
    makeAutoObservable<this, 'draft'>(this, { draft: false });
    // Whoever calls the keyboard, by a tap into the text or otherwise, closes the panel.
    reaction(
      () => draft.focused,
      (focused) => focused && this.hidePanel(),
    );
  }

  get open(): InputPanel | 'keyboard' | undefined {
    return this.draft.focused ? 'keyboard' : this.panel;
  }

  /** A second tap on a panel's button brings the keyboard back. */
  toggle(panel: InputPanel): void {
    if (this.panel === panel) {
      this.draft.focus();
      return;
    }
    this.draft.blur();
    this.panel = panel;
  }

  close(): void {
    this.draft.blur();
    this.hidePanel();
  }

  private hidePanel(): void {
    this.panel = undefined;
  }
}
