import type { Page } from 'playwright-core';

/**
 * Measures the time in milliseconds from a tap to the frame in which an element with text
 * appears. If that is the first frame after the tap, uses the browser's own event timing, which
 * isn't affected by later work but is rounded to 8 ms.
 */
export async function timeTap(page: Page, selector: string, tap: () => Promise<void>): Promise<number> {
  const times = await page.evaluateHandle((selector) => {
    let firstFrame = 0;
    const taps = new PerformanceObserver((entries) => {
      for (const { startTime, duration } of entries.getEntriesByName('click'))
        firstFrame = startTime + duration;
    });
    taps.observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
    const tapped = new Promise<number>((resolve) => {
      addEventListener('click', ({ timeStamp }) => resolve(timeStamp), { capture: true, once: true });
    });
    const drawn = new Promise<number>((resolve) => {
      const checkElement = () => {
        if (!document.querySelector(selector)?.textContent) return;
        changes.disconnect();
        const since = performance.now();
        requestAnimationFrame(() => setTimeout(finish, 0, since));
      };
      const finish = async (since: number) => {
        const shown = performance.now();
        // The browser reports the timing of slow events with a delay.
        await new Promise((later) => setTimeout(later, 500));
        taps.disconnect();
        resolve(since < firstFrame ? firstFrame : shown);
      };
      const changes = new MutationObserver(checkElement);
      changes.observe(document, { childList: true, subtree: true, characterData: true });
    });
    return { taken: Promise.all([tapped, drawn]).then(([from, to]) => to - from) };
  }, selector);
  await tap();
  return times.evaluate(({ taken }) => taken);
}
