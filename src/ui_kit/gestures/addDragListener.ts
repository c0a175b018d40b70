export interface Drag {
  /** The distance from the start of the drag, in pixels. */
  x: number;
  y: number;
  /** The current speed, in pixels per second. */
  speedX: number;
  speedY: number;
}

interface DragHandlers {
  /**
   * Called once the drag has a direction. Returns whether to handle it. If not, the page scrolls, or an element
   * around this one can handle it.
   */
  onStart(drag: Drag, target: Element, isMouse: boolean): boolean;
  onMove(drag: Drag): void;
  /** Also called when the system interrupts the drag, for example for a phone call. The speed is 0 then. */
  onEnd(drag: Drag): void;
}

/** In pixels. After a smaller movement it is still a tap or a click. */
const TOUCH_SLOP = 6;
/** The speed is measured over the last movements within this time. */
const SPEED_WINDOW_MS = 80;

/** Reports drags on an element, by touch or mouse. Returns a disposer. */
export function addDragListener(element: HTMLElement, handlers: DragHandlers): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;
  let drag: DragTrack | undefined;

  const begin = (x: number, y: number) => {
    drag = new DragTrack(x, y);
  };
  const move = (event: Event, x: number, y: number) => {
    if (!drag) return;
    // An element inside this one is handling the drag.
    if (event.defaultPrevented && !drag.isHandled) drag = undefined;
    else if (!drag.moveTo(x, y)) return;
    else if (
      drag.isHandled ||
      handlers.onStart(drag.current, event.target as Element, event.type === 'pointermove')
    ) {
      drag.isHandled = true;
      if (event.cancelable) event.preventDefault();
      handlers.onMove(drag.current);
    } else drag = undefined;
  };
  const end = (event?: Event) => {
    const ended = drag;
    drag = undefined;
    if (ended?.isHandled)
      handlers.onEnd(ended.end(event?.type === 'touchend' || event?.type === 'pointerup'));
    return ended?.isHandled ?? false;
  };

  const onTouchMove = (event: TouchEvent) =>
    move(event, event.touches[0]!.clientX, event.touches[0]!.clientY);
  // If the touched element is removed from the page during a drag, its touch events no longer bubble up to this one.
  const isRemoved = ({ target }: TouchEvent) => !element.contains(target as Node);
  const moveIfRemoved = (event: TouchEvent) => isRemoved(event) && onTouchMove(event);
  const endIfRemoved = (event: TouchEvent) => isRemoved(event) && end(event);
  element.addEventListener(
    'touchstart',
    ({ touches, target }) => {
      if (touches.length === 1) begin(touches[0]!.clientX, touches[0]!.clientY);
      else end();
      const touched = target as HTMLElement;
      touched.addEventListener('touchmove', moveIfRemoved, { signal, passive: false });
      touched.addEventListener('touchend', endIfRemoved, { signal });
      touched.addEventListener('touchcancel', endIfRemoved, { signal });
    },
    { signal, passive: true },
  );
  element.addEventListener('touchmove', onTouchMove, { signal, passive: false });
  element.addEventListener('touchend', end, { signal });
  element.addEventListener('touchcancel', end, { signal });

  element.addEventListener(
    'pointerdown',
    (event) => {
      if (event.pointerType !== 'touch' && event.button === 0 && !isSelectable(event.target as Element))
        begin(event.clientX, event.clientY);
    },
    { signal },
  );
  element.addEventListener(
    'pointermove',
    (event) => {
      if (event.pointerType === 'touch') return;
      // Browsers don't report that the button was released over a menu or another window.
      if (event.buttons === 0) end(event);
      else move(event, event.clientX, event.clientY);
      if (drag?.isHandled) element.setPointerCapture(event.pointerId);
    },
    { signal },
  );
  const release = (event: PointerEvent) => {
    if (event.pointerType !== 'touch' && end(event)) swallowClick(element);
  };
  // Listen on `window`, because the mouse may be released outside the element before the pointer is captured.
  window.addEventListener('pointerup', release, { signal });
  window.addEventListener('pointercancel', release, { signal });

  return () => {
    end();
    listeners.abort();
  };
}

/** Whether dragging the mouse selects text there. */
const isSelectable = (target: Element) =>
  target.closest('input, textarea, [contenteditable]') !== null ||
  getComputedStyle(target).userSelect === 'text';

/** Suppresses the click event that follows a drag with the mouse. */
function swallowClick(element: HTMLElement) {
  const swallow = (event: MouseEvent) => {
    event.stopPropagation();
    event.preventDefault();
  };
  element.addEventListener('click', swallow, { capture: true, once: true });
  setTimeout(() => element.removeEventListener('click', swallow, { capture: true }));
}

class DragTrack {
  isHandled = false;
  current: Drag = { x: 0, y: 0, speedX: 0, speedY: 0 };
  private recent: { time: number; x: number; y: number }[] = [];

  constructor(
    private readonly startX: number,
    private readonly startY: number,
  ) {}

  /** Records a new position. Returns false until the pointer has moved far enough for a drag. */
  moveTo(clientX: number, clientY: number): boolean {
    const [time, x, y] = [performance.now(), clientX - this.startX, clientY - this.startY];
    if (!this.isHandled && Math.hypot(x, y) < TOUCH_SLOP) return false;
    this.recent = [...this.recent.filter((point) => time - point.time < SPEED_WINDOW_MS), { time, x, y }];
    const from = this.recent[0]!;
    const seconds = Math.max(time - from.time, 1) / 1000;
    this.current = { x, y, speedX: (x - from.x) / seconds, speedY: (y - from.y) / seconds };
    return true;
  }

  /** Returns the final state. The speed is 0 if the pointer had stopped before it was released. */
  end(isLifted: boolean): Drag {
    const hasSpeed = isLifted && performance.now() - (this.recent.at(-1)?.time ?? 0) <= SPEED_WINDOW_MS;
    return hasSpeed ? this.current : { ...this.current, speedX: 0, speedY: 0 };
  }
}
