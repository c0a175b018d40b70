import { makeAutoObservable } from 'mobx';

/** Less than this is a bar of suggestions above real keys. */
const MIN_HEIGHT = 150;

interface WindowState {
  width: number;
  height: number;
  /** A field has the focus. */
  typing: boolean;
  /** It is on a touch screen. */
  touch: boolean;
}

/**
 * The phone's own keyboard. Nobody tells a page how high it is: it is what the window lacks while somebody types.
 * All in pixels.
 */
export class PhoneKeyboard {
  /** Whether there is one at all: on a touch screen, a tap into a field calls it. */
  exists = false;
  /** What it takes of the window now. */
  covered = 0;
  /** What it took when it was last up. */
  height?: number = undefined;
  /** The window while it has itself to itself. */
  private free = { width: 0, height: 0 };

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  onWindow({ width, height, typing, touch }: WindowState): void {
    this.exists = touch;
    const missing = this.free.height - height;
    const isKeyboard = typing || this.covered > 0;
    if (touch && isKeyboard && missing > 0 && width === this.free.width) {
      this.covered = missing;
      if (typing && missing >= MIN_HEIGHT) this.height = missing;
    } else {
      this.covered = 0;
      this.free = { width, height };
    }
  }
}

export const phoneKeyboard = new PhoneKeyboard();
