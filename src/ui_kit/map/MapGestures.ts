import { SpeedMeter } from '../gestures/SpeedMeter';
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
interface Grip {
  /**
   * The position of the finger, or the midpoint between two fingers, in pixels from the map's upper left
   * corner.
   */
  x: number;
  y: number;
  /** The distance between two fingers. */
  distance: number;
  point: WorldPoint;
  zoom: number;
}

/** What the fingers on the map are doing. */
type Gesture =
  | 'none'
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
  private readonly fingers = new Map<number, PointerEvent>();
  private gesture: Gesture = 'none';
  /** Undefined until the first touch. */
  private grip?: Grip;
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
  /** Measured once for each gesture, because measuring can cause a reflow. */
  private mapCorner = { left: 0, top: 0 };

  constructor(
    private readonly element: HTMLElement,
    private readonly camera: MapCamera,
    private readonly events: GestureEvents,
  ) {
    const { signal } = this.listeners;
    element.addEventListener('pointerdown', this.onPointerDown, { signal });
    element.addEventListener('pointermove', this.onPointerMove, { signal });
    // Listen on `window`, because a mouse can leave the map before the pointer is captured.
    window.addEventListener('pointerup', this.onPointerUp, { signal });
    window.addEventListener('pointercancel', this.onPointerUp, { signal });
    element.addEventListener('click', this.onClick, { signal, capture: true });
    element.addEventListener('touchmove', this.onTouchMove, { signal, passive: false });
    element.addEventListener('wheel', this.onWheel, { signal, passive: false });
  }

  dispose(): void {
    clearTimeout(this.wheelTimer);
    this.camera.finishAnimation();
    this.listeners.abort();
    this.fingers.clear();
    this.setGesture('none');
    this.endMove();
  }

  private readonly onPointerDown = (event: PointerEvent) => {
    if (event.button !== 0) return;
    // The primary pointer is the first finger on the screen. All other stored fingers are outdated: the
    // browser never reported that they were lifted.
    if (event.isPrimary) this.fingers.clear();
    this.fingers.set(event.pointerId, event);
    this.startGesture();
  };

  private readonly onPointerMove = (event: PointerEvent) => {
    if (!this.fingers.has(event.pointerId)) return;
    // Browsers send no `pointerup` if the button is released over a menu or another window.
    if (event.buttons === 0) return this.onPointerUp(event);
    this.fingers.set(event.pointerId, event);
    this.moveGesture();
    // Capture the pointer, so that the map receives further events even if the marker below the finger is
    // removed.
    if (this.isMovingMap) this.element.setPointerCapture(event.pointerId);
  };

  private readonly onPointerUp = ({ pointerId, type }: PointerEvent) => {
    if (!this.fingers.delete(pointerId)) return;
    if (this.fingers.size > 0) this.takeGrip();
    else this.endGesture({ isLifted: type === 'pointerup' });
  };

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
    this.mapCorner = this.element.getBoundingClientRect();
    const { x, y } = this.locate(event);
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
    this.mapCorner = this.element.getBoundingClientRect();
    const { x, y } = this.takeGrip();
    if (this.fingers.size > 1) this.setGesture('drag');
    else if (wasGlidingFast) this.setGesture('stop');
    else this.setGesture(this.followsFirstTap(x, y) ? 'secondTap' : 'tap');
  }

  private followsFirstTap(x: number, y: number): boolean {
    const { firstTap } = this;
    if (!firstTap || performance.now() - firstTap.time > DOUBLE_TAP_MS) return false;
    return Math.hypot(x - firstTap.x, y - firstTap.y) < DOUBLE_TAP_DISTANCE_PX;
  }

  private moveGesture(): void {
    const { grip, camera } = this;
    if (!grip) return;
    const { x, y, distance } = this.locate(...this.fingers.values());
    if (!this.isMovingMap) {
      const hasLeftSlop = Math.hypot(x - grip.x, y - grip.y) >= TOUCH_SLOP_PX;
      if (!hasLeftSlop) return;
      this.moveGripToSlopEdge(grip, x, y);
      this.setGesture(this.gesture === 'secondTap' ? 'dragToZoom' : 'drag');
    }
    if (this.gesture === 'dragToZoom') {
      const zoom = grip.zoom + (y - grip.y) / TAP_DRAG_PER_ZOOM;
      this.setView(camera.viewWithPointAt(grip.point, grip.x, grip.y, zoom));
    } else {
      this.speedMeter.record(x, y);
      const zoom = grip.zoom + Math.log2(distance / grip.distance);
      this.setView(camera.viewWithPointAt(grip.point, x, y, zoom));
    }
  }

  /**
   * A touch becomes a drag after `TOUCH_SLOP_PX`. Moves the grip to that point, so that the map doesn't jump
   * by this distance.
   */
  private moveGripToSlopEdge(grip: Grip, x: number, y: number): void {
    const share = TOUCH_SLOP_PX / Math.hypot(x - grip.x, y - grip.y);
    grip.x += (x - grip.x) * share;
    grip.y += (y - grip.y) * share;
    grip.point = this.camera.pointAt(grip.x, grip.y);
  }

  /** `isLifted` is false if the system has interrupted the touch. */
  private endGesture({ isLifted }: { isLifted: boolean }): void {
    const { gesture, isMovingMap } = this;
    this.setGesture('none');
    if (isMovingMap) this.endDrag(gesture);
    else if (isLifted) this.endTap(gesture);
    else this.endMove();
  }

  private endDrag(gesture: Gesture): void {
    this.firstTap = undefined;
    this.ignoreNextClick();
    if (gesture === 'dragToZoom') this.endMove();
    else void this.glide().then(() => this.endMove());
  }

  private endTap(gesture: Gesture): void {
    const { x, y, point } = this.grip!;
    const isSecondTap = gesture === 'secondTap';
    this.firstTap = isSecondTap ? undefined : { time: performance.now(), x, y };
    if (gesture === 'stop') this.ignoreNextClick();
    this.events.onTap?.();
    if (isSecondTap) {
      this.hasMoved = true;
      void zoomIn(this.camera, point, x, y).then(() => this.endMove());
    } else this.endMove();
  }

  private ignoreNextClick(): void {
    this.ignoreClicksUntil = performance.now() + CLICK_DELAY_MS;
  }

  /**
   * Returns the midpoint between two fingers and their distance. For a single finger, returns its position.
   */
  private locate(...[first, second = first]: MouseEvent[]) {
    const [a, b] = [first!, second!];
    return {
      x: (a.clientX + b.clientX) / 2 - this.mapCorner.left,
      y: (a.clientY + b.clientY) / 2 - this.mapCorner.top,
      // At least 1, because the zoom is calculated by dividing two distances.
      distance: Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY) || 1,
    };
  }

  private takeGrip(): Grip {
    const { x, y, distance } = this.locate(...this.fingers.values());
    this.grip = { x, y, distance, point: this.camera.pointAt(x, y), zoom: this.camera.zoom };
    this.speedMeter.reset();
    return this.grip;
  }

  private get isMovingMap(): boolean {
    return this.gesture === 'drag' || this.gesture === 'dragToZoom';
  }

  private setGesture(gesture: Gesture): void {
    const wasMovingMap = this.isMovingMap;
    this.gesture = gesture;
    if (this.isMovingMap !== wasMovingMap) this.events.onGestureChange?.(this.isMovingMap);
  }

  private setView(view: View): void {
    this.hasMoved = true;
    this.camera.setView(view, 'gesture');
  }

  private endMove(): void {
    if (!this.hasMoved || this.fingers.size > 0) return;
    this.hasMoved = false;
    this.events.onMoveEnd?.();
  }

  /** Stops a gliding map where it is. Any other animation jumps to its end. */
  private stopAnimation(): void {
    if (this.glideSpeed > 0) this.camera.stop();
    else this.camera.finishAnimation();
  }

  private glide(): Promise<void> {
    return glide(this.camera, this.speedMeter, (speed) => {
      this.glideSpeed = speed;
    });
  }
}
