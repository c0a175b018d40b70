export interface Drag {
  /** The distance from the start of the drag, in pixels. */
  x: number;
  y: number;
  /** The current speed, in pixels per second. */
  speedX: number;
  speedY: number;
}

export interface DragHandlers {
  /**
   * Called once the drag has a direction. Returns whether to handle the drag. If not, the page scrolls, or an element
   * around this one can handle the drag.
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

interface TimedPosition {
  time: number;
  x: number;
  y: number;
}

/** Recognizes a drag in the movements of a finger or the mouse, and measures its distance and speed. */
export class DragRecognizer {
  private state: 'idle' | 'pressed' | 'dragging' = 'idle';
  private start = { x: 0, y: 0 };
  private drag: Drag = { x: 0, y: 0, speedX: 0, speedY: 0 };
  private recentPositions: TimedPosition[] = [];

  constructor(private readonly handlers: DragHandlers) {}

  get isDragging(): boolean {
    return this.state === 'dragging';
  }

  press(clientX: number, clientY: number): void {
    this.state = 'pressed';
    this.start = { x: clientX, y: clientY };
    this.recentPositions = [];
  }

  move(event: Event, clientX: number, clientY: number): void {
    if (this.state === 'idle') return;
    const [x, y] = [clientX - this.start.x, clientY - this.start.y];
    if (this.state === 'pressed') {
      // An element inside this one is handling the drag.
      if (event.defaultPrevented) {
        this.state = 'idle';
        return;
      }
      if (Math.hypot(x, y) < TOUCH_SLOP) return;
    }
    this.measure(x, y);
    if (this.state === 'pressed') {
      const isMouse = event.type === 'pointermove';
      const isAccepted = this.handlers.onStart(this.drag, event.target as Element, isMouse);
      this.state = isAccepted ? 'dragging' : 'idle';
      if (!isAccepted) return;
    }
    if (event.cancelable) event.preventDefault();
    this.handlers.onMove(this.drag);
  }

  /** Returns whether this has ended a drag. `isLifted` is false if the drag was interrupted. */
  release(isLifted: boolean): boolean {
    const { isDragging } = this;
    this.state = 'idle';
    if (!isDragging) return false;
    const lastMove = this.recentPositions.at(-1)!;
    const isStillMoving = performance.now() - lastMove.time <= SPEED_WINDOW_MS;
    this.handlers.onEnd(isLifted && isStillMoving ? this.drag : { ...this.drag, speedX: 0, speedY: 0 });
    return true;
  }

  private measure(x: number, y: number): void {
    const time = performance.now();
    const recent = this.recentPositions.filter((position) => time - position.time < SPEED_WINDOW_MS);
    this.recentPositions = [...recent, { time, x, y }];
    const first = this.recentPositions[0]!;
    const seconds = Math.max(time - first.time, 1) / 1000;
    this.drag = { x, y, speedX: (x - first.x) / seconds, speedY: (y - first.y) / seconds };
  }
}
