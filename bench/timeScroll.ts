import type { Locator } from 'playwright-core';
import { letPageSettle } from './cpu';

/** 2,400 pixels per second, like a fast swipe. */
const PIXELS_PER_FRAME = 40;

/** Scrolls a list from its top for at most this many frames, and returns the duration of each. */
export async function timeScroll(list: Locator, frames: number): Promise<number[]> {
  await list.evaluate((element) => element.scrollTo(0, 0));
  await letPageSettle(list.page(), 2000);
  const starts = await list.evaluate(
    async (element, { speed, frames }) => {
      // With scroll snapping, the browser would undo each short step.
      element.style.scrollSnapType = 'none';
      const starts: number[] = [];
      for (let top = -1; starts.length <= frames && element.scrollTop > top; element.scrollTop += speed) {
        top = element.scrollTop;
        starts.push(await new Promise<number>(requestAnimationFrame));
      }
      return starts;
    },
    { speed: PIXELS_PER_FRAME, frames },
  );
  return starts.slice(1).map((time, index) => time - starts[index]!);
}
