import { addDragListener } from './addDragListener';
import { addPinchListener, type Pinch } from './addPinchListener';
import type { Drag } from './DragRecognizer';
import { fittedSize, fullWidthScale, limitZoom, type Size, UNZOOMED, type Zoom, zoomBy } from './zoom';

const DOUBLE_TAP_MS = 300;
const DOUBLE_TAP_SCALE = 2;

/**
 * Lets the user zoom an element's content by pinch, double tap or trackpad, and drag the content while it is
 * enlarged. At the normal size, the elements around the box handle drags. Returns a disposer, which also
 * resets the zoom.
 */
export function makeZoomable(
  box: HTMLElement,
  content: HTMLElement,
  { onTap }: { onTap?: () => void } = {},
): () => void {
  const image = new ZoomableImage(box, content);
  const disposers = [
    addDragListener(box, {
      onStart: (drag) => image.startDrag(drag),
      onMove: (drag) => image.drag(drag),
      onEnd: () => image.returnToLimits(),
    }),
    addPinchListener(box, {
      onMove: (pinch) => image.pinch(pinch),
      onEnd: () => image.returnToLimits(),
    }),
    addDoubleTapListener(box, (event) => image.toggleZoom(event), onTap),
  ];
  // Keep an enlarged image in view when the phone is rotated.
  const resizeObserver = new ResizeObserver(() => image.isEnlarged && image.returnToLimits());
  resizeObserver.observe(box);
  return () => {
    for (const dispose of disposers) dispose();
    resizeObserver.disconnect();
    content.style.transform = '';
  };
}

/** Moves and scales the content of a box. During a gesture, the content can go beyond its final limits. */
class ZoomableImage {
  private zoom = UNZOOMED;
  private zoomAtDragStart = UNZOOMED;

  constructor(
    private readonly box: HTMLElement,
    private readonly content: HTMLElement,
  ) {}

  get isEnlarged(): boolean {
    return this.zoom.scale > 1;
  }

  /** Returns whether to handle the drag. */
  startDrag({ x, y }: Drag): boolean {
    this.zoomAtDragStart = this.zoom;
    // At the edge of an enlarged image, leave the drag to the viewer, which shows the next image.
    const next = { ...this.zoom, x: this.zoom.x + Math.sign(x) };
    const isAtEdge = Math.abs(x) > Math.abs(y) && this.limit(next).x !== next.x;
    return this.isEnlarged && !isAtEdge;
  }

  drag({ x, y }: Drag): void {
    const start = this.zoomAtDragStart;
    this.show({ ...start, x: start.x + x, y: start.y + y });
  }

  pinch(pinch: Pinch): void {
    const moved = { ...this.zoom, x: this.zoom.x + pinch.movedX, y: this.zoom.y + pinch.movedY };
    this.show(zoomBy(moved, pinch.factor, relativeToCenter(this.box, pinch), this.scaleAtFullWidth));
  }

  /** Enlarges the image around the tapped point, or returns it to its normal size. */
  toggleZoom(tap: MouseEvent): void {
    const { scaleAtFullWidth } = this;
    const factor = Math.max(DOUBLE_TAP_SCALE, scaleAtFullWidth);
    const enlarged = zoomBy(this.zoom, factor, relativeToCenter(this.box, tap), scaleAtFullWidth);
    this.animateTo(this.isEnlarged ? UNZOOMED : enlarged);
  }

  returnToLimits(): void {
    this.animateTo(this.zoom);
  }

  private animateTo(next: Zoom): void {
    // Without an inline transition, the one from the style sheet applies.
    this.show(this.limit(next), '');
  }

  private show(next: Zoom, transition = 'none'): void {
    this.zoom = next;
    this.content.style.transition = transition;
    this.content.style.transform = `translate(${next.x}px, ${next.y}px) scale(${next.scale})`;
  }

  private limit(next: Zoom): Zoom {
    return limitZoom(next, sizeOf(this.box), fittedImageSize(this.box, this.content));
  }

  private get scaleAtFullWidth(): number {
    return fullWidthScale(sizeOf(this.box), fittedImageSize(this.box, this.content));
  }
}

/**
 * Reports single and double taps. A third quick tap doesn't count as another double tap, because it would
 * undo the zoom.
 */
function addDoubleTapListener(
  box: HTMLElement,
  onDoubleTap: (event: MouseEvent) => void,
  onSingleTap: (() => void) | undefined,
): () => void {
  let lastTapTime = Number.NEGATIVE_INFINITY;
  let singleTapTimer: ReturnType<typeof setTimeout> | undefined;
  const onClick = (event: MouseEvent) => {
    clearTimeout(singleTapTimer);
    const isDoubleTap = event.timeStamp - lastTapTime < DOUBLE_TAP_MS;
    lastTapTime = isDoubleTap ? Number.NEGATIVE_INFINITY : event.timeStamp;
    if (isDoubleTap) onDoubleTap(event);
    else if (onSingleTap) singleTapTimer = setTimeout(onSingleTap, DOUBLE_TAP_MS);
  };
  box.addEventListener('click', onClick);
  return () => {
    clearTimeout(singleTapTimer);
    box.removeEventListener('click', onClick);
  };
}

const sizeOf = (box: HTMLElement): Size => ({ width: box.offsetWidth, height: box.offsetHeight });

/** Returns the size of the image at normal scale. Until the image has loaded, returns the size of its box. */
function fittedImageSize(box: HTMLElement, content: HTMLElement): Size {
  const image = content.querySelector('img');
  const isLoaded = image !== null && image.naturalWidth > 0;
  if (!isLoaded) return sizeOf(box);
  return fittedSize(sizeOf(box), { width: image.naturalWidth, height: image.naturalHeight });
}

function relativeToCenter(box: HTMLElement, { clientX, clientY }: { clientX: number; clientY: number }) {
  const { left, top, width, height } = box.getBoundingClientRect();
  return { x: clientX - left - width / 2, y: clientY - top - height / 2 };
}
