import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';

/** What somebody reads in the middle of a list is still there on a phone that is turned on its side, and back again. */
export async function expectSamePlaceWhenTurned(page: Page, list: Locator, row: string): Promise<void> {
  const { width, height } = page.viewportSize()!;
  const read = await list.evaluateHandle((view, selector) => {
    const { left, top, width, height } = view.getBoundingClientRect();
    const middle = document.elementsFromPoint(left + width / 4, top + height / 2);
    return middle
      .map((part) => part.closest(selector))
      .find(Boolean)
      ?.getAttribute('data-testid');
  }, row);
  const id = await read.jsonValue();
  expect(id).toBeTruthy();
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
