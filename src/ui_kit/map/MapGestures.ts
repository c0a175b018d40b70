import { SpeedMeter } from '../gestures/SpeedMeter';
import { type FingerPosition, Fingers } from './Fingers';
import { glide, zoomIn } from './gestureAnimations';
import type { MapCamera, View } from './MapCamera';
import type { WorldPoint } from './mercator';

/** A smaller movement still counts as a tap. */
const TOUCH_SLOP_PX = 6;
/** The second tap of a double tap follows within this time and distance. */
const DOUBLE_TAP_MS = 300;
const DOUBLE_TAP_DISTANCE_PX = 40;
/** In pixels. If the user holds the second tap and drags down this far, the map zooms in by one level. */
const TAP_DRAG_PER_ZOOM = 120;
/** The `deltaY` that zooms by one level. A pinch on a trackpad reports smaller values than a mouse wheel. */
const WHEEL_PER_ZOOM = 300;
const TRACKPAD_PER_ZOOM = 100;
/**
 * Browsers don't report the end of a wheel gesture. The gesture counts as ended after this time without an
 * event.
 */
const WHEEL_END_MS = 200;
/**
 * In pixels per second. If the map glides faster than this, a tap only stops it, because the user can't aim
 * at a marker.
 */
const FAST_GLIDE_SPEED = 100;
/** The browser sends a click within this time after the finger is lifted. */
const CLICK_DELAY_MS = 50;

/**
 * The point of the map that the user has touched. The map moves so that this point stays below the fingers.
 */
interface Grip extends FingerPosition {
  point: WorldPoint;
  zoom: number;
}

interface Gesture {
  kind: GestureKind;
  grip: Grip;
}

type GestureKind =
  /** The touch becomes a tap if the user lifts the finger, or a drag if the finger moves. */
  | 'tap'
  /** Like `tap`, but the touch has stopped a map that was gliding fast. It must not also tap a marker. */
  | 'stop'
  /** The second tap of a double tap. The map zooms in if the user lifts the finger. */
  | 'secondTap'
  /** One finger moves the map, or two fingers also zoom it. */
  | 'drag'
  /** The user holds the second tap and drags up or down to zoom. */
  | 'dragToZoom';

export interface GestureEvents {
  /** Called with true when the user starts to drag or zoom the map, and with false when they let go. */
  onGestureChange?(isActive: boolean): void;
  /** Called when the map stops moving after a gesture. */
  onMoveEnd?(): void;
  /** Called for a tap on the map or a marker. */
  onTap?(): void;
}

/** Lets the user move and zoom the map by touch, mouse and wheel. */
export class MapGestures {
  private readonly listeners = new AbortController();
  private readonly fingers: Fingers;
  /** What the fingers on the map are doing. Undefined while no finger touches the map. */
  private gesture?: Gesture;
  /** The map glides on after a quick drag, at this speed in pixels per second. 0 if it doesn't glide. */
  private glideSpeed = 0;
  /** The map has moved since the last `onMoveEnd`. */
  private hasMoved = false;
  /** The latest single tap. Undefined after a double tap or a drag. */
  private firstTap?: { time: number; x: number; y: number };
  private readonly speedMeter = new SpeedMeter();
  /**
   * Clicks before this time are ignored, because they belong to a drag or to a touch that only stops the map.
   */
  private ignoreClicksUntil = 0;
  private wheelTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly element: HTMLElement,
    private readonly camera: MapCamera,
    private readonly events: GestureEvents,
  ) {
    const { signal } = this.listeners;
    const fingerHandlers = {
      onDown: () => this.startGesture(),
      onMove: (event: PointerEvent) => this.moveGesture(event),
      onUp: (isLifted: boolean) => this.releaseFinger(isLifted),
    };
    this.fingers = new Fingers(element, fingerHandlers, signal);
    element.addEventListener('click', this.onClick, { signal, capture: true });
    element.addEventListener('touchmove', this.onTouchMove, { signal, passive: false });
    element.addEventListener('wheel', this.onWheel, { signal, passive: false });
  }

  dispose(): void {
    clearTimeout(this.wheelTimer);
    this.camera.finishAnimation();
    this.listeners.abort();
    this.setGesture(undefined);
    this.endMove();
  }

  private readonly onClick = (event: MouseEvent) => {
    if (performance.now() < this.ignoreClicksUntil) event.stopPropagation();
  };

  private readonly onTouchMove = (event: TouchEvent) => {
    // `preventDefault` tells the drag listeners around the map to ignore this drag.
    if (this.isMovingMap && event.cancelable) event.preventDefault();
  };

  private readonly onWheel = (event: WheelEvent) => {
    event.preventDefault();
    this.stopAnimation();
    const { left, top } = this.element.getBoundingClientRect();
    const x = event.clientX - left;
    const y = event.clientY - top;
    // Browsers report a pinch on a trackpad as a wheel event with `ctrlKey`.
    const deltaPerZoom = event.ctrlKey ? TRACKPAD_PER_ZOOM : WHEEL_PER_ZOOM;
    const zoom = this.camera.zoom - event.deltaY / deltaPerZoom;
    this.setView(this.camera.viewWithPointAt(this.camera.pointAt(x, y), x, y, zoom));
    clearTimeout(this.wheelTimer);
    this.wheelTimer = setTimeout(() => this.endMove(), WHEEL_END_MS);
  };

  private startGesture(): void {
    // The end of this touch also ends a wheel gesture just before it.
    clearTimeout(this.wheelTimer);
    const wasGlidingFast = this.glideSpeed > FAST_GLIDE_SPEED;
    this.stopAnimation();
    const grip = this.takeGrip();
    if (this.fingers.count > 1) this.setGesture({ kind: 'drag', grip });
    else if (wasGlidingFast) this.setGesture({ kind: 'stop', grip });
    else this.setGesture({ kind: this.followsFirstTap(grip) ? 'secondTap' : 'tap', grip });
  }

  private followsFirstTap({ x, y }: Grip): boolean {
    const { firstTap } = this;
    if (!firstTap || performance.now() - firstTap.time > DOUBLE_TAP_MS) return false;
    return Math.hypot(x - firstTap.x, y - firstTap.y) < DOUBLE_TAP_DISTANCE_PX;
  }

  private moveGesture({ pointerId }: PointerEvent): void {
    const { x, y, distance } = this.fingers.locate();
    if (!this.isMovingMap) this.startDragBeyondSlop(x, y);
    if (!this.gesture || !this.isMovingMap) return;
    const { kind, grip } = this.gesture;
    if (kind === 'dragToZoom') {
      const zoom = grip.zoom + (y - grip.y) / TAP_DRAG_PER_ZOOM;
      this.setView(this.camera.viewWithPointAt(grip.point, grip.x, grip.y, zoom));
    } else {
      this.speedMeter.record(x, y);
      const zoom = grip.zoom + Math.log2(distance / grip.distance);
      this.setView(this.camera.viewWithPointAt(grip.point, x, y, zoom));
    }
    // Capture the pointer, so that the map receives further events even if the marker below the finger is
    // removed.
    this.element.setPointerCapture(pointerId);
  }

  /** Turns a touch into a drag if the finger has moved far enough. */
  private startDragBeyondSlop(x: number, y: number): void {
    if (!this.gesture) return;
    const { kind, grip } = this.gesture;
    const distance = Math.hypot(x - grip.x, y - grip.y);
    if (distance < TOUCH_SLOP_PX) return;
    // Start the drag where the finger has left the slop. Otherwise, the map would jump by `TOUCH_SLOP_PX`.
    const share = TOUCH_SLOP_PX / distance;
    const startX = grip.x + (x - grip.x) * share;
    const startY = grip.y + (y - grip.y) * share;
    this.setGesture({
      kind: kind === 'secondTap' ? 'dragToZoom' : 'drag',
      grip: { ...grip, x: startX, y: startY, point: this.camera.pointAt(startX, startY) },
    });
  }

  private releaseFinger(isLifted: boolean): void {
    const { gesture, isMovingMap } = this;
    if (!gesture) return;
    if (this.fingers.count > 0) {
      this.setGesture({ ...gesture, grip: this.takeGrip() });
      return;
    }
    this.setGesture(undefined);
    if (isMovingMap) this.endDrag(gesture);
    else if (isLifted) this.endTap(gesture);
    else this.endMove();
  }

  private endDrag({ kind }: Gesture): void {
    this.firstTap = undefined;
    this.ignoreNextClick();
    if (kind === 'dragToZoom') {
      this.endMove();
      return;
    }
    const onSpeedChange = (speed: number) => {
      this.glideSpeed = speed;
    };
    void glide(this.camera, this.speedMeter, onSpeedChange).then(() => this.endMove());
  }

  private endTap({ kind, grip: { x, y, point } }: Gesture): void {
    const isSecondTap = kind === 'secondTap';
    this.firstTap = isSecondTap ? undefined : { time: performance.now(), x, y };
    if (kind === 'stop') this.ignoreNextClick();
    this.events.onTap?.();
    if (isSecondTap) {
      this.hasMoved = true;
      void zoomIn(this.camera, point, x, y).then(() => this.endMove());
    } else this.endMove();
  }

  private ignoreNextClick(): void {
    this.ignoreClicksUntil = performance.now() + CLICK_DELAY_MS;
  }

  private takeGrip(): Grip {
    const position = this.fingers.locate();
    this.speedMeter.reset();
    return { ...position, point: this.camera.pointAt(position.x, position.y), zoom: this.camera.zoom };
  }

  private get isMovingMap(): boolean {
    return this.gesture?.kind === 'drag' || this.gesture?.kind === 'dragToZoom';
  }

  private setGesture(gesture: Gesture | undefined): void {
    const wasMovingMap = this.isMovingMap;
    this.gesture = gesture;
    if (this.isMovingMap !== wasMovingMap) this.events.onGestureChange?.(this.isMovingMap);
  }

  private setView(view: View): void {
    this.hasMoved = true;
    this.camera.setView(view, 'gesture');
  }

  /** Reports the end of a movement, unless the user has touched the map again. */
  private endMove(): void {
    if (!this.hasMoved || this.gesture) return;
    this.hasMoved = false;
    this.events.onMoveEnd?.();
  }

  /** Stops a gliding map where it is. Any other animation jumps to its end. */
  private stopAnimation(): void {
    if (this.glideSpeed > 0) this.camera.stop();
    else this.camera.finishAnimation();
  }
}
