import type { Page } from 'playwright-core';

type Point = readonly [x: number, y: number];

const FRAME = 16;

/** A finger that drags over the screen; it holds still before or after as long as it is told. */
export async function drag(page: Page, from: Point, to: Point, { steps = 12, hold = 0, rest = 0 } = {}) {
  const screen = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints });
  const [[startX, startY], [endX, endY]] = [from, to];

  await touch('touchStart', { x: startX, y: startY });
  await page.waitForTimeout(hold);
  for (let step = 1; step <= steps; step++) {
    const share = step / steps;
    await touch('touchMove', { x: startX + (endX - startX) * share, y: startY + (endY - startY) * share });
    await page.waitForTimeout(FRAME);
  }
  await page.waitForTimeout(rest);
  await touch('touchEnd');
  await screen.detach();
}
