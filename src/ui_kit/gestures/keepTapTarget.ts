/** Users can't react faster than this, so a tap right after a layout change was meant for the old layout. */
export const REACTION_TIME_MS = 200;

interface Tap {
  pointerId: number;
  control: Element;
  /** Where the control was when the touch began. Undefined if `redirectTap` has set the control. */
  startBox?: DOMRect;
}

let currentTap: Tap | undefined;

/** Redirects the current tap to a control that has just moved away from under the finger. */
export function redirectTap(control: Element): void {
  if (currentTap) currentTap = { pointerId: currentTap.pointerId, control };
}

/**
 * Makes a tap click the control on which it began, even if the layout shifts before the finger is lifted, for
 * example because a message arrives. Returns a disposer.
 */
export function keepTapTarget(): () => void {
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  const onPointerDown = ({ pointerId, target }: PointerEvent) => {
    const control = (target as Element).closest('button, a, [role="link"]');
    currentTap = control ? { pointerId, control, startBox: control.getBoundingClientRect() } : undefined;
  };
  const onClick = (event: MouseEvent) => {
    const { pointerType, pointerId } = event as PointerEvent;
    if (pointerType !== 'touch' || pointerId !== currentTap?.pointerId || event.defaultPrevented) return;
    const { control } = currentTap;
    const clicked = event.target as Element;
    if (control.contains(clicked) || !hasMoved(currentTap) || !isOnSamePage(control, clicked)) return;
    event.stopPropagation();
    event.preventDefault();
    control.dispatchEvent(new PointerEvent('click', event));
  };
  addEventListener('pointerdown', onPointerDown, options);
  addEventListener('click', onClick, options);
  return () => listeners.abort();
}

/**
 * Whether the clicked element is on the same page as the control, and no other page covers the control. For a
 * control on a banner, the clicked element can be on any page, because banners belong to no page.
 */
function isOnSamePage(control: Element, clicked: Element): boolean {
  const page = control.closest('[data-route], [role="dialog"]');
  const isCovered = control.closest('[inert]') !== null;
  return !isCovered && (!page || page.contains(clicked));
}

function hasMoved({ control, startBox }: Tap): boolean {
  const box = control.getBoundingClientRect();
  const isRemoved = box.width === 0;
  if (isRemoved) return false;
  if (!startBox) return true;
  // Compare the centers, because a pressed button shrinks a little.
  const [start, now] = [centerOf(startBox), centerOf(box)];
  return Math.hypot(now.x - start.x, now.y - start.y) > 1;
}

const centerOf = ({ left, top, width, height }: DOMRect) => ({ x: left + width / 2, y: top + height / 2 });
