import { makeAutoObservable, reaction } from 'mobx';
import type { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { phoneKeyboard } from './PhoneKeyboard';

type InputPanel = 'emoji' | 'functions';

/** How long, in ms, a keyboard may take until it is up. One that isn't there then won't come: the phone has keys. */
const KEYBOARD_TIMEOUT = 600;

/** Keyboard, emoji and functions take turns below the text field: one of them is open, or none. */
export class InputPanels {
  panel?: InputPanel = undefined;
  /** The button to talk stands in place of the text field. */
  isTalking = false;
  private isKeyboardComing = false;
  private keyboardTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly draft: RichInputState,
    readonly keyboard = phoneKeyboard,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    reaction(
      () => draft.focused,
      (focused) => focused && this.onTyping(),
    );
  }

  /** A panel leaves its room to the keyboard that takes its place, so that nothing above them moves. */
  get hasRoom(): boolean {
    return this.panel !== undefined || this.isKeyboardComing;
  }

  /** A second tap on a panel's button brings the keyboard back. */
  toggle(panel: InputPanel): void {
    const opens = this.panel !== panel;
    this.isTalking = false;
    if (opens) this.panel = panel;
    else this.makeWay();
    if (opens && this.keyboard.exists) this.draft.blur();
    else this.draft.focus();
  }

  toggleTalking(): void {
    if (this.isTalking) {
      this.isTalking = false;
      this.draft.focus();
    } else {
      this.close();
      this.isTalking = true;
    }
  }

  close(): void {
    this.draft.blur();
    this.isTalking = false;
    this.panel = undefined;
    this.isKeyboardComing = false;
  }

  /** Whoever calls the keyboard, by a tap into the text or otherwise, closes the panel. Real keys need no room. */
  private onTyping(): void {
    this.isTalking = false;
    if (this.keyboard.exists) this.makeWay();
  }

  private makeWay(): void {
    if (!this.panel) return;
    this.panel = undefined;
    this.isKeyboardComing = this.keyboard.exists;
    clearTimeout(this.keyboardTimer);
    this.keyboardTimer = setTimeout(() => this.stopWaiting(), KEYBOARD_TIMEOUT);
  }

  private stopWaiting(): void {
    this.isKeyboardComing = false;
  }
}
