/** In ms: nobody can call his finger back sooner when something moves. */
export const REACTION = 200;

interface Aim {
  finger: number;
  control: Element;
  /** Where it was as the finger came down; nothing when it had just left that place. */
  place?: DOMRect;
}

let aim: Aim | undefined;

/** The finger that has just come down means this, which has moved away from there. */
export function aimAt(control: Element): void {
  if (aim) aim = { finger: aim.finger, control };
}

/**
 * Lists and pages change while a finger presses: somebody writes, a picture gets its height. The tap is for what the
 * finger came down on, wherever that has gone on its page, not for what is there by now. Returns the way to stop.
 */
export function keepAim(): () => void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  const begin = ({ pointerId: finger, target }: PointerEvent) => {
    const control = (target as Element).closest('button, a, [role="link"]');
    aim = control ? { finger, control, place: control.getBoundingClientRect() } : undefined;
  };
  const end = (event: MouseEvent) => {
    const { pointerType, pointerId, defaultPrevented } = event as PointerEvent;
    const target = event.target as Element;
    if (pointerType !== 'touch' || pointerId !== aim?.finger || defaultPrevented) return;
    const { control } = aim;
    if (control.contains(target) || !isWithin(control, target) || !hasMoved(aim)) return;
    event.stopPropagation();
    event.preventDefault();
    control.dispatchEvent(new PointerEvent('click', event));
  };
  addEventListener('pointerdown', begin, options);
  addEventListener('click', end, options);
  return () => listening.abort();
}

/** Another page that has come up gets its own taps. A banner lies over all pages, and means what it says as it leaves. */
function isWithin(control: Element, target: Element): boolean {
  const page = control.closest('[data-route], [role="dialog"]');
  return !control.closest('[inert]') && (!page || page.contains(target));
}

/** A pressed button shrinks a little: that alone moves nothing. */
function hasMoved({ control, place }: Aim): boolean {
  const now = control.getBoundingClientRect();
  if (now.width === 0) return false;
  return !place || Math.hypot(middle(now).x - middle(place).x, middle(now).y - middle(place).y) > 1;
}

const middle = ({ left, top, width, height }: DOMRect) => ({ x: left + width / 2, y: top + height / 2 });
