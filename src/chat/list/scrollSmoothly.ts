import { display } from '@/device/display';

const DURATION = 300;
const easeOut = (share: number) => 1 - (1 - share) ** 3;

/**
 * Scrolls a list to where `distance`, in pixels, is 0. It is asked again for each frame: rows that come or grow
 * meanwhile lead nowhere else. What is more than a screen away comes in from the edge, where it stays
 * drawn. A finger or a wheel stops it. Done when nothing moves any more.
 */
export async function scrollSmoothly(list: HTMLElement, distance: () => number): Promise<void> {
  const far = distance();
  const near = Math.abs(far) > list.clientHeight ? (Math.sign(far) * list.clientHeight) / 2 : far;
  list.scrollTop += display.prefersLessMotion ? far : far - near;
  if (display.prefersLessMotion) return;
  const listening = new AbortController();
  const { signal } = listening;
  const start = performance.now();
  let done = 0;
  const step = (now: number) => {
    if (signal.aborted) return;
    const next = easeOut(Math.min(Math.max(now - start, 0) / DURATION, 1));
    list.scrollTop += (distance() * (next - done)) / (1 - done);
    done = next;
    if (done < 1) requestAnimationFrame(step);
    else listening.abort();
  };
  for (const event of ['pointerdown', 'wheel']) {
    list.addEventListener(event, () => listening.abort(), { passive: true, signal });
  }
  requestAnimationFrame(step);
  await new Promise((resolve) => signal.addEventListener('abort', resolve));
}
