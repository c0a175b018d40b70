/** The position of a single finger, or the midpoint between two fingers. */
export interface FingerPosition {
  /** In pixels from the element's upper left corner. */
  x: number;
  y: number;
  /** The distance between two fingers. At least 1, so that distances can be divided by each other. */
  distance: number;
}

interface FingerHandlers {
  /** Called for each finger that touches the element. */
  onDown(): void;
  onMove(event: PointerEvent): void;
  /** Called for each finger that leaves the screen. `isLifted` is false if the system interrupted the touch. */
  onUp(isLifted: boolean): void;
}

/** The fingers on an element. A mouse counts as a finger while its button is pressed. */
export class Fingers {
  /** The latest event of each finger, by pointer id. */
  private readonly events = new Map<number, PointerEvent>();
  /** Measured only when a finger touches the element, because measuring can cause a reflow. */
  private corner = { left: 0, top: 0 };

  constructor(
    private readonly element: HTMLElement,
    private readonly handlers: FingerHandlers,
    signal: AbortSignal,
  ) {
    element.addEventListener('pointerdown', this.onPointerDown, { signal });
    element.addEventListener('pointermove', this.onPointerMove, { signal });
    // Listen on `window`, because a mouse can leave the element before the pointer is captured.
    window.addEventListener('pointerup', this.onPointerUp, { signal });
    window.addEventListener('pointercancel', this.onPointerUp, { signal });
  }

  get count(): number {
    return this.events.size;
  }

  /** Call this only while at least one finger is on the element. */
  locate(): FingerPosition {
    const [first, second = first] = [...this.events.values()];
    const [a, b] = [first!, second!];
    return {
      x: (a.clientX + b.clientX) / 2 - this.corner.left,
      y: (a.clientY + b.clientY) / 2 - this.corner.top,
      distance: Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY) || 1,
    };
  }

  private readonly onPointerDown = (event: PointerEvent) => {
    if (event.button !== 0) return;
    // The primary pointer is the first finger on the screen. All other stored fingers are outdated: the
    // browser never reported that they were lifted.
    if (event.isPrimary) this.events.clear();
    this.events.set(event.pointerId, event);
    this.corner = this.element.getBoundingClientRect();
    this.handlers.onDown();
  };

  private readonly onPointerMove = (event: PointerEvent) => {
    if (!this.events.has(event.pointerId)) return;
    // Browsers send no `pointerup` if the button is released over a menu or another window.
    if (event.buttons === 0) return this.onPointerUp(event);
    this.events.set(event.pointerId, event);
    this.handlers.onMove(event);
  };

  private readonly onPointerUp = ({ pointerId, type }: PointerEvent) => {
    if (this.events.delete(pointerId)) this.handlers.onUp(type === 'pointerup');
  };
}
