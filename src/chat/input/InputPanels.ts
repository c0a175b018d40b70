import { makeAutoObservable, reaction } from 'mobx';
import type { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { phoneKeyboard } from './PhoneKeyboard';

type InputPanel = 'emoji' | 'functions';

/** If the on-screen keyboard isn't open by then, the phone has a hardware keyboard. */
const KEYBOARD_TIMEOUT_MS = 600;

/** Shows the keyboard, the emoji panel or the functions panel below the text field, at most one at a time. */
export class InputPanels {
  panel?: InputPanel = undefined;
  /** Whether `HoldToTalk` replaces the text field. */
  isVoiceMode = false;
  private isKeyboardComing = false;
  private keyboardTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly input: RichInputState,
    readonly keyboard = phoneKeyboard,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    reaction(
      () => input.isFocused,
      (focused) => focused && this.onFocus(),
    );
  }

  /** Whether to keep space for a panel: also until the keyboard has replaced it, so that nothing jumps. */
  get reservesSpace(): boolean {
    return this.panel !== undefined || this.isKeyboardComing;
  }

  /** Opens a panel, or returns to the keyboard if that panel is open already. */
  toggle(panel: InputPanel): void {
    const opens = this.panel !== panel;
    this.isVoiceMode = false;
    if (opens) this.panel = panel;
    else this.replaceWithKeyboard();
    if (opens && this.keyboard.exists) this.input.blur();
    else this.input.focus();
  }

  toggleVoiceMode(): void {
    if (this.isVoiceMode) {
      this.isVoiceMode = false;
      this.input.focus();
    } else {
      this.close();
      this.isVoiceMode = true;
    }
  }

  close(): void {
    this.input.blur();
    this.isVoiceMode = false;
    this.panel = undefined;
    this.isKeyboardComing = false;
  }

  /** The on-screen keyboard replaces the panel. Without one, the panel can stay open while the user types. */
  private onFocus(): void {
    this.isVoiceMode = false;
    if (this.keyboard.exists) this.replaceWithKeyboard();
  }

  private replaceWithKeyboard(): void {
    if (!this.panel) return;
    this.panel = undefined;
    this.isKeyboardComing = this.keyboard.exists;
    clearTimeout(this.keyboardTimer);
    this.keyboardTimer = setTimeout(() => this.stopWaiting(), KEYBOARD_TIMEOUT_MS);
  }

  private stopWaiting(): void {
    this.isKeyboardComing = false;
  }
}
