import type { Locator } from 'playwright-core';
import { expect } from 'vitest';

/** A picture that is there. One that another view has shown already doesn't fade in. */
export const arrived = 'img[data-visible="true"], img[src^="blob:"]';

/**
 * Fails unless the user sees all of something and can touch it: a browser also clicks what is too small to see, or
 * lies beside the phone's screen.
 */
export const expectSeen = (element: Locator) =>
  expect.poll(() => element.evaluate(whatHidesIt), { message: String(element) }).toBe('nothing');

/** Runs in the page. */
function whatHidesIt(element: Element): string {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  const screen = document.querySelector('[data-testid="screen"]')!.getBoundingClientRect();
  const isWithin =
    left >= screen.left && top >= screen.top && right <= screen.right && bottom <= screen.bottom;
  if (!isWithin) return 'the edge of the screen';
  if (Number.parseFloat(getComputedStyle(element).fontSize) < 8) return 'its size';
  const uppermost = document.elementFromPoint((left + right) / 2, (top + bottom) / 2);
  const isUppermost = uppermost && (element.closest('button') ?? element).contains(uppermost);
  return isUppermost ? 'nothing' : `${uppermost?.outerHTML.slice(0, 100)}`;
}
