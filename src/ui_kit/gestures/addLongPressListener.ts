const LONG_PRESS_MS = 500;
/** A finger that moves further than this is dragging or scrolling. */
const TOUCH_SLOP_PX = 8;

interface LongPressHandlers {
  /** The handler can return false to ignore the press. */
  onLongPress(down: PointerEvent): unknown;
  /** `isLifted` is false if the press was interrupted. */
  onEnd?(isLifted: boolean): void;
}

/** Reports long presses on an element. Returns a disposer. */
export function addLongPressListener(element: HTMLElement, handlers: LongPressHandlers): () => void {
  const listeners = new AbortController();
  const press = new Press(handlers);
  listenToPointers(element, press, listeners.signal);
  suppressSideEffects(element, press, listeners.signal);
  return () => {
    press.cancel();
    listeners.abort();
  };
}

/** The latest press on an element, which may become a long press. */
class Press {
  /**
   * The state is "reporting" while `onLongPress` runs, and "released" from the end of a long press until the
   * next press.
   */
  private state: 'idle' | 'pressed' | 'reporting' | 'held' | 'released' = 'idle';
  private down?: PointerEvent;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly handlers: LongPressHandlers) {}

  get isHeld(): boolean {
    return this.state === 'held';
  }

  /** Stays true after the finger was lifted, until the next press begins. */
  get isLong(): boolean {
    return this.state === 'held' || this.state === 'released';
  }

  begin(event: PointerEvent): void {
    // A second touch, for example by the palm of the hand, doesn't end the long press.
    if (this.isHeld && !event.isPrimary) return;
    this.cancel();
    this.state = 'idle';
    if (event.button !== 0 || !event.isPrimary) return;
    this.state = 'pressed';
    this.down = event;
    this.timer = setTimeout(() => this.report(), LONG_PRESS_MS);
  }

  move({ pointerId, x, y }: PointerEvent): void {
    const { state, down } = this;
    if (state !== 'pressed' || pointerId !== down?.pointerId) return;
    if (Math.hypot(x - down.x, y - down.y) > TOUCH_SLOP_PX) this.cancel();
  }

  release({ pointerId, type }: PointerEvent): void {
    if (pointerId === this.down?.pointerId) this.end(type === 'pointerup');
  }

  /** Reports the current press as a long press, unless that has already happened. */
  report(): void {
    if (this.state !== 'pressed' || !this.down) return;
    clearTimeout(this.timer);
    this.state = 'reporting';
    const isAccepted = this.handlers.onLongPress(this.down) !== false;
    this.state = isAccepted ? 'held' : 'pressed';
  }

  cancel(): void {
    this.end(false);
  }

  private end(isLifted: boolean): void {
    clearTimeout(this.timer);
    this.down = undefined;
    if (this.state === 'pressed') this.state = 'idle';
    if (!this.isHeld) return;
    this.state = 'released';
    this.handlers.onEnd?.(isLifted);
  }
}

function listenToPointers(element: HTMLElement, press: Press, signal: AbortSignal): void {
  const options = { signal, passive: true };
  const onRelease = (event: PointerEvent) => press.release(event);
  element.addEventListener('pointerdown', (event) => press.begin(event), options);
  // Listen on `window`, because the mouse button may be released outside the element.
  window.addEventListener('pointermove', (event) => press.move(event), options);
  window.addEventListener('pointerup', onRelease, options);
  window.addEventListener('pointercancel', onRelease, options);
}

/** Prevents the browser's default behavior during and after a long press. */
function suppressSideEffects(element: HTMLElement, press: Press, signal: AbortSignal): void {
  // During a long press, moving the finger must neither scroll the page nor start a drag.
  const onTouchMove = (event: TouchEvent) => {
    if (press.isHeld) event.preventDefault();
  };
  // Many phones also send `contextmenu` for a long press, some only at its end. Report the press only once,
  // and don't open the browser's menu.
  const onContextMenu = (event: PointerEvent) => {
    if (event.pointerType === 'mouse') return;
    press.report();
    // Let the event through if `openMenuOnLongPress` has dispatched it. In that case, `report` is still
    // running.
    if (!press.isLong) return;
    swallow(event);
    // Undo the browser's selection of the word under the finger.
    getSelection()?.empty();
  };
  // After a long press, lifting the finger must not move the focus, because that would close the keyboard.
  const onMouseDown = (event: MouseEvent) => {
    if (press.isLong) event.preventDefault();
  };
  const onClick = (event: MouseEvent) => {
    const isKeyboardClick = event.detail === 0;
    if (press.isLong && !isKeyboardClick) swallow(event);
  };
  element.addEventListener('touchmove', onTouchMove, { signal, capture: true, passive: false });
  element.addEventListener('contextmenu', onContextMenu, { signal, capture: true });
  element.addEventListener('mousedown', onMouseDown, { signal });
  element.addEventListener('click', onClick, { signal, capture: true });
}

function swallow(event: Event): void {
  event.stopPropagation();
  event.preventDefault();
}

/** Dispatches a `contextmenu` event on a long press, as browsers do for a right click. Returns a disposer. */
export const openMenuOnLongPress = (element: HTMLElement): (() => void) =>
  addLongPressListener(element, {
    onLongPress: ({ pointerType, clientX, clientY, target }) => {
      if (pointerType === 'mouse') return false;
      const options = { pointerType, clientX, clientY, bubbles: true, cancelable: true };
      const wasHandled = !target!.dispatchEvent(new PointerEvent('contextmenu', options));
      return wasHandled;
    },
  });
