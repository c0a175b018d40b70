export interface Drag {
  /** How far from where it began, in pixels. */
  x: number;
  y: number;
  /** How fast just now, in pixels per second. */
  speedX: number;
  speedY: number;
}

interface DragHandlers {
  /**
   * Its direction shows: whether this drag, begun on the target, is for us. Otherwise the page scrolls, or a view
   * around us is asked.
   */
  begins(drag: Drag, target: Element, isMouse: boolean): boolean;
  moves(drag: Drag): void;
  /** Also when the phone takes the finger away, for a call or a system gesture: then it throws nothing. */
  ends(drag: Drag): void;
}

/** A hand trembles; a mouse that moved less than this still clicks. */
const TOUCH_SLOP = 6;
/** Speed is judged by what the finger did last. */
const RECENT = 80;

/** Tells of fingers and mice that drag over an element, and returns the way to stop. */
export function followDrags(element: HTMLElement, handlers: DragHandlers): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let drag: DragTrack | undefined;

  const begin = (x: number, y: number) => {
    drag = new DragTrack(x, y);
  };
  const move = (event: Event, x: number, y: number) => {
    if (!drag) return;
    // A view within us has taken it.
    if (event.defaultPrevented && !drag.taken) drag = undefined;
    else if (!drag.follow(x, y)) return;
    else if (drag.taken || handlers.begins(drag.now, event.target as Element, event.type === 'pointermove')) {
      drag.taken = true;
      if (event.cancelable) event.preventDefault();
      handlers.moves(drag.now);
    } else drag = undefined;
  };
  const end = (event?: Event) => {
    const ended = drag;
    drag = undefined;
    if (ended?.taken) handlers.ends(ended.last(event?.type === 'touchend' || event?.type === 'pointerup'));
    return ended?.taken ?? false;
  };

  const onTouchMove = (event: TouchEvent) =>
    move(event, event.touches[0]!.clientX, event.touches[0]!.clientY);
  // A list may replace what lies under the finger: from then on only that hears of the finger, and not we.
  const isGone = ({ target }: TouchEvent) => !element.contains(target as Node);
  const moveGone = (event: TouchEvent) => isGone(event) && onTouchMove(event);
  const endGone = (event: TouchEvent) => isGone(event) && end(event);
  element.addEventListener(
    'touchstart',
    ({ touches, target }) => {
      if (touches.length === 1) begin(touches[0]!.clientX, touches[0]!.clientY);
      else end();
      const touched = target as HTMLElement;
      touched.addEventListener('touchmove', moveGone, { signal, passive: false });
      touched.addEventListener('touchend', endGone, { signal });
      touched.addEventListener('touchcancel', endGone, { signal });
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
      // A menu or another window may have kept to itself that the button was let go.
      if (event.buttons === 0) end(event);
      else move(event, event.clientX, event.clientY);
      if (drag?.taken) element.setPointerCapture(event.pointerId);
    },
    { signal },
  );
  const release = (event: PointerEvent) => {
    if (event.pointerType !== 'touch' && end(event)) swallowClick(element);
  };
  // A mouse may have left the element before it moved there.
  window.addEventListener('pointerup', release, { signal });
  window.addEventListener('pointercancel', release, { signal });

  return () => {
    end();
    listening.abort();
  };
}

/** There a mouse marks words. */
const isSelectable = (target: Element) =>
  target.closest('input, textarea, [contenteditable]') !== null ||
  getComputedStyle(target).userSelect === 'text';

/** Letting go of the mouse after a drag is no click on what lies beneath. */
function swallowClick(element: HTMLElement) {
  const swallow = (event: MouseEvent) => {
    event.stopPropagation();
    event.preventDefault();
  };
  element.addEventListener('click', swallow, { capture: true, once: true });
  setTimeout(() => element.removeEventListener('click', swallow, { capture: true }));
}

class DragTrack {
  taken = false;
  now: Drag = { x: 0, y: 0, speedX: 0, speedY: 0 };
  private recent: { time: number; x: number; y: number }[] = [];

  constructor(
    private readonly startX: number,
    private readonly startY: number,
  ) {}

  /** Answers whether the finger has gone anywhere yet. */
  follow(clientX: number, clientY: number): boolean {
    const [time, x, y] = [performance.now(), clientX - this.startX, clientY - this.startY];
    if (!this.taken && Math.hypot(x, y) < TOUCH_SLOP) return false;
    this.recent = [...this.recent.filter((point) => time - point.time < RECENT), { time, x, y }];
    const from = this.recent[0]!;
    const seconds = Math.max(time - from.time, 1) / 1000;
    this.now = { x, y, speedX: (x - from.x) / seconds, speedY: (y - from.y) / seconds };
    return true;
  }

  /** As the finger left: one that had come to rest throws nothing. */
  last(isLifted: boolean): Drag {
    const throws = isLifted && performance.now() - (this.recent.at(-1)?.time ?? 0) <= RECENT;
    return throws ? this.now : { ...this.now, speedX: 0, speedY: 0 };
  }
}
