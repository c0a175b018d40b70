import type { Page } from 'playwright-core';

type Point = readonly [x: number, y: number];

const FRAME_MS = 16;

interface FingerOptions {
  /** Number of touch moves, one per frame. */
  steps?: number;
  /** How long the fingers stay at the start. */
  holdMs?: number;
  /** The fingers stay at the start until this promise resolves. */
  holdUntil?(): Promise<unknown>;
  /** How long the fingers stay at the end before they are lifted. */
  restMs?: number;
  /** Ends the gesture with `touchcancel`, as phones do when they recognize their own back gesture. */
  isCanceled?: boolean;
  /** Called in the middle of the gesture, which continues when the promise resolves. */
  halfway?(): Promise<unknown>;
}

/** Moves any number of fingers. `pointsAt` returns their positions for a progress from 0 to 1. */
export async function moveFingers(
  page: Page,
  pointsAt: (progress: number) => Point[],
  { steps = 12, holdMs = 0, holdUntil, restMs = 0, isCanceled = false, halfway }: FingerOptions = {},
): Promise<void> {
  const devTools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', points: Point[]) =>
    devTools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([x, y], id) => ({ x, y, id })),
    });

  await touch('touchStart', pointsAt(0));
  await page.waitForTimeout(holdMs);
  await holdUntil?.();
  for (let step = 1; step <= steps; step++) {
    await touch('touchMove', pointsAt(step / steps));
    await page.waitForTimeout(FRAME_MS);
    if (step === Math.ceil(steps / 2)) await halfway?.();
  }
  await page.waitForTimeout(restMs);
  await touch(isCanceled ? 'touchCancel' : 'touchEnd', []);
  await devTools.detach();
}

/** Drags one finger in a straight line. */
export const drag = (page: Page, [startX, startY]: Point, [endX, endY]: Point, options?: FingerOptions) =>
  moveFingers(
    page,
    (progress) => [[startX + (endX - startX) * progress, startY + (endY - startY) * progress]],
    options,
  );
