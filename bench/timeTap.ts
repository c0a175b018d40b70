import type { Page } from 'playwright-core';

/** From a tap to the frame in which an element is there that has text, in milliseconds. */
export async function timeTap(page: Page, wanted: string, tap: () => Promise<void>): Promise<number> {
  const times = await page.evaluateHandle((selector) => {
    const tapped = new Promise<number>((resolve) => {
      addEventListener('click', ({ timeStamp }) => resolve(timeStamp), { capture: true, once: true });
    });
    const drawn = new Promise<number>((resolve) => {
      const look = () => {
        if (!document.querySelector(selector)?.textContent) return;
        changes.disconnect();
        // What follows the next frame follows its drawing.
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now())));
      };
      const changes = new MutationObserver(look);
      changes.observe(document, { childList: true, subtree: true, characterData: true });
    });
    return { taken: Promise.all([tapped, drawn]).then(([from, to]) => to - from) };
  }, wanted);
  await tap();
  return times.evaluate(({ taken }) => taken);
}
