import { makeAutoObservable } from 'mobx';

/**
 * Phones with a hardware keyboard may show a bar with suggestions instead of an on-screen keyboard. That bar
 * is lower than this.
 */
const MIN_KEYBOARD_HEIGHT = 150;

interface WindowState {
  width: number;
  height: number;
  isInputFocused: boolean;
  isTouch: boolean;
}

/** Determines the height of the on-screen keyboard, in pixels, from how much the window shrinks. */
export class PhoneKeyboard {
  /** Whether the device has an on-screen keyboard. This is assumed for every touch screen. */
  exists = false;
  currentHeight = 0;
  lastHeight?: number = undefined;
  private sizeWithoutKeyboard = { width: 0, height: 0 };

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  onWindow({ width, height, isInputFocused, isTouch }: WindowState): void {
    this.exists = isTouch;
    const missing = this.sizeWithoutKeyboard.height - height;
    const isKeyboard = isInputFocused || this.currentHeight > 0;
    if (isTouch && isKeyboard && missing > 0 && width === this.sizeWithoutKeyboard.width) {
      this.currentHeight = missing;
      if (isInputFocused && missing >= MIN_KEYBOARD_HEIGHT) this.lastHeight = missing;
    } else {
      this.currentHeight = 0;
      this.sizeWithoutKeyboard = { width, height };
    }
  }
}

export const phoneKeyboard = new PhoneKeyboard();
