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
  private isKeyboardOpening = false;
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

  /**
   * Whether the input bar keeps space for a panel. When the keyboard replaces a panel, the space stays until
   * the keyboard is open, so that the input bar doesn't move.
   */
  get reservesSpace(): boolean {
    return this.panel !== undefined || this.isKeyboardOpening;
  }

  /** Opens a panel, or returns to the keyboard if that panel is open already. */
  toggle(panel: InputPanel): void {
    this.isVoiceMode = false;
    if (this.panel === panel) {
      this.replaceWithKeyboard();
      this.input.focus();
      return;
    }
    this.panel = panel;
    // Without an on-screen keyboard, the user can type while the panel is open.
    if (this.keyboard.exists) this.input.blur();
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
    this.isKeyboardOpening = false;
  }

  private onFocus(): void {
    this.isVoiceMode = false;
    if (this.keyboard.exists) this.replaceWithKeyboard();
  }

  private replaceWithKeyboard(): void {
    if (!this.panel) return;
    this.panel = undefined;
    this.isKeyboardOpening = this.keyboard.exists;
    clearTimeout(this.keyboardTimer);
    this.keyboardTimer = setTimeout(this.stopWaitingForKeyboard, KEYBOARD_TIMEOUT_MS);
  }

  private stopWaitingForKeyboard(): void {
    this.isKeyboardOpening = false;
  }
}
