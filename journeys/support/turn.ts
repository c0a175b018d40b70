import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';

/** What somebody reads in the middle of a list is still there on a phone that is turned on its side, and back again. */
export async function expectSamePlaceWhenTurned(page: Page, list: Locator, row: string): Promise<void> {
  const { width, height } = page.viewportSize()!;
  // Between two rows, or over an ad, it is the next one.
  const find = () =>
    list.evaluate((view, selector) => {
      const { top, height } = view.getBoundingClientRect();
      const rows = [...view.querySelectorAll(selector)];
      const read = rows.find((row) => row.getBoundingClientRect().bottom > top + height / 2);
      return read?.getAttribute('data-testid');
    }, row);
  await expect.poll(find).toBeTruthy();
  const id = await find();
  const placeOf = async () => {
    const [view, part] = await Promise.all([
      list.boundingBox(),
      list.getByTestId(id!).boundingBox({ timeout: 1000 }),
    ]);
    return (part!.y - view!.y) / view!.height;
  };
  const before = await placeOf();
  for (const size of [
    { width: height, height: width },
    { width, height },
  ]) {
    await page.setViewportSize(size);
    await expect.poll(placeOf).toBeCloseTo(before, 1);
  }
}
