import type { Page } from 'playwright-core';

/**
 * Measures the time in milliseconds from the user's input until the browser shows an element that matches the
 * selector and contains text. If the element is already in the first frame after the input, the result comes
 * from the browser's event timing, which is more accurate but rounded to 8 ms.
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
