import { addDragListener } from './addDragListener';

interface PullHandlers {
  /** By default, every pull is accepted. */
  canPull?(): boolean;
  /** `distance` is how far the finger has moved down, in pixels. */
  onPull(distance: number): void;
  onRelease(): void;
}

/** Reports when the user pulls a scroller's content down beyond its top. Returns a disposer. */
export function addPullListener(scroller: HTMLElement, handlers: PullHandlers): () => void {
  const { canPull = () => true, onPull, onRelease } = handlers;
  return addDragListener(scroller, {
    onStart: ({ x, y }) => isAtTop(scroller) && y > Math.abs(x) && canPull(),
    onMove: ({ y }) => onPull(Math.max(y, 0)),
    onEnd: onRelease,
  });
}

/**
 * Browsers don't report the end of a wheel gesture. The gesture counts as ended after this long without an
 * event.
 */
const WHEEL_END_MS = 120;

/**
 * Like `addPullListener`, but for a mouse wheel or a trackpad. Only a gesture that begins at the top pulls
 * the content down. Other gestures stop at the top.
 */
export function addWheelPullListener(scroller: HTMLElement, handlers: PullHandlers): () => void {
  const { canPull = () => true, onPull, onRelease } = handlers;
  /** How far the content is pulled down. Undefined unless the current gesture has pulled it. */
  let distance: number | undefined;
  let hasStartedAtTop = false;
  /** Undefined between two gestures. */
  let endTimer: ReturnType<typeof setTimeout> | undefined;

  const endGesture = () => {
    endTimer = undefined;
    if (distance !== undefined) onRelease();
    distance = undefined;
  };
  const onWheel = ({ deltaY }: WheelEvent) => {
    if (!canPull()) return;
    const isNewGesture = endTimer === undefined;
    if (isNewGesture) hasStartedAtTop = isAtTop(scroller);
    clearTimeout(endTimer);
    endTimer = setTimeout(endGesture, WHEEL_END_MS);
    const isPulling = deltaY < 0 && hasStartedAtTop && isAtTop(scroller);
    const isPushingBack = deltaY > 0 && distance !== undefined;
    if (!isPulling && !isPushingBack) return;
    distance = Math.max((distance ?? 0) - deltaY, 0);
    onPull(distance);
  };
  scroller.addEventListener('wheel', onWheel, { passive: true });
  return () => {
    clearTimeout(endTimer);
    scroller.removeEventListener('wheel', onWheel);
  };
}

const isAtTop = (scroller: HTMLElement) => scroller.scrollTop <= 0;
