import type { Locator } from 'playwright-core';
import { expect } from 'vitest';

/**
 * Selects images that have finished loading. Images that another view has already loaded don't fade in: they
 * have a blob URL from the start, and no `data-visible`.
 */
export const loadedImage = 'img[data-visible="true"], img[src^="blob:"]';

/**
 * Fails unless the whole element is on the phone's screen, nothing covers it, and its text is large enough to
 * read. Playwright's own checks also accept tiny elements, and elements outside the phone in a desktop
 * window.
 */
export const expectVisible = (element: Locator) =>
  expect.poll(() => element.evaluate(findWhatHides), { message: String(element) }).toBe('nothing');

/** This function runs in the page, so it can't use this file's imports or variables. */
function findWhatHides(element: Element): string {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  const screen = document.querySelector('[data-testid="screen"]')!.getBoundingClientRect();
  const isOnScreen =
    left >= screen.left && top >= screen.top && right <= screen.right && bottom <= screen.bottom;
  if (!isOnScreen) return 'the edge of the screen';
  if (Number.parseFloat(getComputedStyle(element).fontSize) < 8) return 'its font size';
  const topmost = document.elementFromPoint((left + right) / 2, (top + bottom) / 2);
  const isTopmost = topmost && (element.closest('button') ?? element).contains(topmost);
  return isTopmost ? 'nothing' : `${topmost?.outerHTML.slice(0, 100)}`;
}
