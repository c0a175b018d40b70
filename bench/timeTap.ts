import type { Page } from 'playwright-core';

/**
 * From a tap to the frame in which an element is there that has text, in milliseconds. When that is the first frame
 * after the tap, the browser itself tells when it was shown, whatever work came next, and rounds that to 8.
 */
export async function timeTap(page: Page, wanted: string, tap: () => Promise<void>): Promise<number> {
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
      const look = () => {
        if (!document.querySelector(selector)?.textContent) return;
        changes.disconnect();
        const since = performance.now();
        requestAnimationFrame(() => setTimeout(answer, 0, since));
      };
      const answer = async (since: number) => {
        const shown = performance.now();
        // The browser tells of slow taps a little later.
        await new Promise((later) => setTimeout(later, 500));
        taps.disconnect();
        resolve(since < firstFrame ? firstFrame : shown);
      };
      const changes = new MutationObserver(look);
      changes.observe(document, { childList: true, subtree: true, characterData: true });
    });
    return { taken: Promise.all([tapped, drawn]).then(([from, to]) => to - from) };
  }, wanted);
  await tap();
  return times.evaluate(({ taken }) => taken);
}
