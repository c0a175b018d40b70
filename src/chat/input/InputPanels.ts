import { makeAutoObservable, reaction } from 'mobx';
import type { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { phoneKeyboard } from './PhoneKeyboard';

type InputPanel = 'emoji' | 'functions';

/**
 * The mode is `text` even while the keyboard is closed. When the keyboard replaces a panel, the mode is first
 * `openingKeyboard`, for `KEYBOARD_TIMEOUT_MS`.
 */
type InputMode = InputPanel | 'text' | 'openingKeyboard' | 'voice';

/**
 * When the user switches from a panel to the keyboard, the input bar stays up for this long. On-screen keyboards
 * open faster. If none opens, because the phone has a hardware keyboard, the bar then moves down.
 */
const KEYBOARD_TIMEOUT_MS = 600;

/**
 * Shows the keyboard, the emoji panel or the functions panel below the text field. Only one of them can be
 * open at a time.
 */
export class InputPanels {
  private mode: InputMode = 'text';
  private keyboardTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly input: RichInputState,
    readonly keyboard = phoneKeyboard,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    // This reaction needs no disposer, because `input` belongs to the same chat and is deleted with it.
    reaction(
      () => input.isFocused,
      (focused) => focused && this.onFocus(),
    );
  }

  get panel(): InputPanel | undefined {
    return this.mode === 'emoji' || this.mode === 'functions' ? this.mode : undefined;
  }

  /** Whether `HoldToTalk` replaces the text field. */
  get isVoiceMode(): boolean {
    return this.mode === 'voice';
  }

  /**
   * Whether the input bar keeps space for a panel. When the keyboard replaces a panel, the space stays for
   * `KEYBOARD_TIMEOUT_MS`, so that the input bar doesn't move while the keyboard opens.
   */
  get reservesSpace(): boolean {
    return this.panel !== undefined || this.mode === 'openingKeyboard';
  }

  /** Opens a panel, or returns to the keyboard if that panel is open already. */
  toggle(panel: InputPanel): void {
    if (this.mode === panel) {
      this.replaceWithKeyboard();
      this.input.focus();
      return;
    }
    this.mode = panel;
    // Without an on-screen keyboard, the user can type while the panel is open.
    if (this.keyboard.exists) this.input.blur();
    else this.input.focus();
  }

  toggleVoiceMode(): void {
    if (this.isVoiceMode) {
      this.mode = 'text';
      this.input.focus();
    } else {
      this.close();
      this.mode = 'voice';
    }
  }

  /** Closes the open panel. On a computer, the user can continue to type. */
  closePanel(): void {
    this.mode = 'text';
    if (!this.keyboard.exists) this.input.focus();
  }

  close(): void {
    this.input.blur();
    this.mode = 'text';
  }

  private onFocus(): void {
    if (this.isVoiceMode) this.mode = 'text';
    if (this.keyboard.exists) this.replaceWithKeyboard();
  }

  private replaceWithKeyboard(): void {
    if (!this.panel) return;
    this.mode = this.keyboard.exists ? 'openingKeyboard' : 'text';
    clearTimeout(this.keyboardTimer);
    this.keyboardTimer = setTimeout(this.stopWaitingForKeyboard, KEYBOARD_TIMEOUT_MS);
  }

  private stopWaitingForKeyboard(): void {
    if (this.mode === 'openingKeyboard') this.mode = 'text';
  }
}
