import type { Locator } from 'playwright-core';
import { expect } from 'vitest';

/** Fails unless the user sees it all: a browser also clicks what is invisible, or lies beyond the phone's screen. */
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
  return uppermost && element.contains(uppermost) ? 'nothing' : `${uppermost?.outerHTML.slice(0, 100)}`;
}
