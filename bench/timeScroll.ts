import type { Locator } from 'playwright-core';

/** Pixels a frame: 2,400 a second, a brisk finger. */
const SPEED = 40;

/** Scrolls a list from its top, for so many frames at most; answers how long each of them took. */
export async function timeScroll(list: Locator, frames: number): Promise<number[]> {
  await list.evaluate((element) => element.scrollTo(0, 0));
  await list.page().waitForTimeout(2000);
  const starts = await list.evaluate(
    async (element, { speed, frames }) => {
      const starts: number[] = [];
      for (let top = -1; starts.length <= frames && element.scrollTop > top; element.scrollTop += speed) {
        top = element.scrollTop;
        starts.push(await new Promise<number>(requestAnimationFrame));
      }
      return starts;
    },
    { speed: SPEED, frames },
  );
  return starts.slice(1).map((time, index) => time - starts[index]!);
}
