import { SpeedMeter } from './SpeedMeter';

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
   * Called as soon as the drag has a direction. Returns whether to handle the drag. If not, the page scrolls,
   * or a surrounding element can handle the drag.
   */
  onStart(drag: Drag, target: Element, isMouse: boolean): boolean;
  onMove(drag: Drag): void;
  /**
   * Also called if the system interrupts the drag, for example because of a phone call. In that case, the
   * speed is 0.
   */
  onEnd(drag: Drag): void;
}

/** A smaller movement still counts as a tap or a click. */
const TOUCH_SLOP_PX = 6;

/** Recognizes a drag in the movements of a finger or the mouse. */
export class DragRecognizer {
  private state: 'idle' | 'pressed' | 'dragging' = 'idle';
  private start = { x: 0, y: 0 };
  private distance = { x: 0, y: 0 };
  private readonly speedMeter = new SpeedMeter();

  constructor(private readonly handlers: DragHandlers) {}

  get isDragging(): boolean {
    return this.state === 'dragging';
  }

  press(clientX: number, clientY: number): void {
    this.state = 'pressed';
    this.start = { x: clientX, y: clientY };
    this.speedMeter.reset();
  }

  move(event: Event, clientX: number, clientY: number): void {
    if (this.state === 'idle') return;
    this.distance = { x: clientX - this.start.x, y: clientY - this.start.y };
    if (this.state === 'pressed') this.startDrag(event);
    else this.speedMeter.record(this.distance.x, this.distance.y);
    if (!this.isDragging) return;
    if (event.cancelable) event.preventDefault();
    this.handlers.onMove(this.measure());
  }

  /** Starts a drag if the finger has moved far enough and no inner element handles the drag. */
  private startDrag(event: Event): void {
    const isHandledInside = event.defaultPrevented;
    if (isHandledInside) {
      this.state = 'idle';
      return;
    }
    const { x, y } = this.distance;
    if (Math.hypot(x, y) < TOUCH_SLOP_PX) return;
    this.speedMeter.record(x, y);
    const isMouse = event.type === 'pointermove';
    const isAccepted = this.handlers.onStart(this.measure(), event.target as Element, isMouse);
    this.state = isAccepted ? 'dragging' : 'idle';
  }

  /** Ends the press when the finger is lifted. Returns whether the press was a drag. */
  release(): boolean {
    const { isDragging } = this;
    this.state = 'idle';
    if (isDragging) this.handlers.onEnd(this.measure());
    return isDragging;
  }

  /** Ends an interrupted press. If the press was a drag, `onEnd` receives a speed of 0. */
  cancel(): boolean {
    this.speedMeter.reset();
    return this.release();
  }

  private measure(): Drag {
    const { speed } = this.speedMeter;
    return { ...this.distance, speedX: speed.x, speedY: speed.y };
  }
}
