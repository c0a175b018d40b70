import type { Page } from 'playwright-core';

/**
 * Measures the time in milliseconds from the user's input to the frame in which an element
 * with text matches the selector. If that is the first frame after the input, uses the
 * browser's own event timing, which isn't affected by later work but is rounded to 8 ms.
 */
export async function timeUntilShown(
  page: Page,
  selector: string,
  act: () => Promise<unknown>,
  input: 'click' | 'keydown' = 'click',
): Promise<number> {
  const measurement = await page.evaluateHandle(
    ({ selector, input }) => {
      let firstFrame = 0;
      const eventTimings = new PerformanceObserver((entries) => {
        for (const { startTime, duration } of entries.getEntriesByName(input))
          firstFrame = startTime + duration;
      });
      eventTimings.observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
      const started = new Promise<number>((resolve) => {
        addEventListener(input, ({ timeStamp }) => resolve(timeStamp), { capture: true, once: true });
      });
      const shown = new Promise<number>((resolve) => {
        const checkElements = () => {
          if (![...document.querySelectorAll(selector)].some(({ textContent }) => textContent)) return;
          changes.disconnect();
          const changedAt = performance.now();
          requestAnimationFrame(() => setTimeout(finish, 0, changedAt));
        };
        const finish = async (changedAt: number) => {
          const paintedAt = performance.now();
          // Wait, because the browser reports the timing of slow events with a delay.
          await new Promise((later) => setTimeout(later, 500));
          eventTimings.disconnect();
          resolve(changedAt < firstFrame ? firstFrame : paintedAt);
        };
        const changes = new MutationObserver(checkElements);
        changes.observe(document, { attributes: true, childList: true, subtree: true, characterData: true });
      });
      return { duration: Promise.all([started, shown]).then(([from, to]) => to - from) };
    },
    { selector, input },
  );
  await act();
  return measurement.evaluate(({ duration }) => duration);
}
