import { display } from '@/device/display';

const DURATION = 300;
const easeOut = (share: number) => 1 - (1 - share) ** 3;

/**
 * Scrolls a list by this many pixels. It moves in steps from wherever the list is: what the browser does meanwhile
 * to keep it steady stays. A finger or a wheel stops it.
 */
export function glide(list: HTMLElement, distance: number): Promise<void> {
  const near = Math.sign(distance) * Math.min(Math.abs(distance), list.clientHeight);
  list.scrollTop += display.prefersLessMotion ? distance : distance - near;
  if (display.prefersLessMotion) return Promise.resolve();
  return new Promise((resolve) => {
    const listening = new AbortController();
    const start = performance.now();
    let done = 0;
    const step = (now: number) => {
      const share = Math.min(Math.max(now - start, 0) / DURATION, 1);
      const way = Math.round(near * easeOut(share));
      list.scrollTop += way - done;
      done = way;
      if (share < 1 && !listening.signal.aborted) requestAnimationFrame(step);
      else end();
    };
    const end = () => {
      listening.abort();
      resolve();
    };
    for (const event of ['pointerdown', 'wheel']) {
      list.addEventListener(event, end, { passive: true, signal: listening.signal });
    }
    requestAnimationFrame(step);
  });
}
