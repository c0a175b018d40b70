import type { Page } from 'playwright-core';

type Point = readonly [x: number, y: number];

const FRAME = 16;

interface FingerOptions {
  steps?: number;
  /** Milliseconds for which the fingers hold still before and after the way, or what they wait for before it. */
  hold?: number | (() => Promise<unknown>);
  rest?: number;
  /** The phone takes the fingers, as for a call or its own way back. */
  isTaken?: boolean;
  /** Happens halfway. */
  halfway?(): Promise<unknown>;
}

/** Fingers on the screen, at the places that a function gives for each share of their way. */
export async function moveFingers(
  page: Page,
  placesAt: (share: number) => Point[],
  { steps = 12, hold = 0, rest = 0, isTaken = false, halfway }: FingerOptions = {},
): Promise<void> {
  const screen = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', points: Point[]) =>
    screen.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([x, y], id) => ({ x, y, id })),
    });

  await touch('touchStart', placesAt(0));
  await (typeof hold === 'number' ? page.waitForTimeout(hold) : hold());
  for (let step = 1; step <= steps; step++) {
    await touch('touchMove', placesAt(step / steps));
    await page.waitForTimeout(FRAME);
    if (step === Math.ceil(steps / 2)) await halfway?.();
  }
  await page.waitForTimeout(rest);
  await touch(isTaken ? 'touchCancel' : 'touchEnd', []);
  await screen.detach();
}

/** A finger that drags over the screen. */
export const drag = (page: Page, [startX, startY]: Point, [endX, endY]: Point, options?: FingerOptions) =>
  moveFingers(
    page,
    (share) => [[startX + (endX - startX) * share, startY + (endY - startY) * share]],
    options,
  );
