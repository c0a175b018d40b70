/** Users can't react faster: a tap this soon after a layout change was meant for the old layout. */
export const REACTION_TIME_MS = 200;

interface Tap {
  pointerId: number;
  control: Element;
  /** Where the control was when the touch began. Undefined if it had just moved away from there. */
  start?: DOMRect;
}

let currentTap: Tap | undefined;

/** Redirects the current tap to a control that has just moved away from under the finger. */
export function redirectTap(control: Element): void {
  if (currentTap) currentTap = { pointerId: currentTap.pointerId, control };
}

/**
 * Makes a tap click the control on which it began, even if the layout shifts before the finger is lifted, for example
 * because a message arrives. Returns a disposer.
 */
export function keepTapTarget(): () => void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  const begin = ({ pointerId, target }: PointerEvent) => {
    const control = (target as Element).closest('button, a, [role="link"]');
    currentTap = control ? { pointerId, control, start: control.getBoundingClientRect() } : undefined;
  };
  const end = (event: MouseEvent) => {
    const { pointerType, pointerId, defaultPrevented } = event as PointerEvent;
    const target = event.target as Element;
    if (pointerType !== 'touch' || pointerId !== currentTap?.pointerId || defaultPrevented) return;
    const { control } = currentTap;
    if (control.contains(target) || !isOnSamePage(control, target) || !hasMoved(currentTap)) return;
    event.stopPropagation();
    event.preventDefault();
    control.dispatchEvent(new PointerEvent('click', event));
  };
  addEventListener('pointerdown', begin, options);
  addEventListener('click', end, options);
  return () => listening.abort();
}

/** A page that has opened in the meantime gets its own taps. A banner lies above all pages and keeps the tap. */
function isOnSamePage(control: Element, target: Element): boolean {
  const page = control.closest('[data-route], [role="dialog"]');
  return !control.closest('[inert]') && (!page || page.contains(target));
}

/** Compares the centres, because a pressed button shrinks a little. */
function hasMoved({ control, start }: Tap): boolean {
  const now = control.getBoundingClientRect();
  if (now.width === 0) return false;
  return !start || Math.hypot(centre(now).x - centre(start).x, centre(now).y - centre(start).y) > 1;
}

const centre = ({ left, top, width, height }: DOMRect) => ({ x: left + width / 2, y: top + height / 2 });
