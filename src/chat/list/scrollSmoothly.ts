import { display } from '@/device/display';

const DURATION_MS = 300;
const easeOut = (progress: number) => 1 - (1 - progress) ** 3;

/**
 * Scrolls a list until `distance()` is 0 pixels. The distance is measured again in each frame, because
 * messages may arrive or grow in the meantime.
 *
 * If the target is more than a screen away, the list jumps close to it and animates only the rest. Resolves
 * when the animation ends, or when the user touches or scrolls the list.
 */
export async function scrollSmoothly(list: HTMLElement, distance: () => number): Promise<void> {
  const total = distance();
  const isFar = Math.abs(total) > list.clientHeight;
  const animated = isFar ? (Math.sign(total) * list.clientHeight) / 2 : total;
  list.scrollTop += display.prefersLessMotion ? total : total - animated;
  if (display.prefersLessMotion) return;
  const animation = new AbortController();
  const { signal } = animation;
  const start = performance.now();
  let progress = 0;
  const step = (now: number) => {
    if (signal.aborted) return;
    const next = easeOut(Math.min(Math.max(now - start, 0) / DURATION_MS, 1));
    // `distance()` returns the remaining distance. This frame scrolls only a fraction of it.
    const shareOfRest = (next - progress) / (1 - progress);
    list.scrollTop += distance() * shareOfRest;
    progress = next;
    if (progress < 1) requestAnimationFrame(step);
    else animation.abort();
  };
  for (const event of ['pointerdown', 'wheel']) {
    list.addEventListener(event, () => animation.abort(), { passive: true, signal });
  }
  requestAnimationFrame(step);
  await new Promise((resolve) => signal.addEventListener('abort', resolve));
}
