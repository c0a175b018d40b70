import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';

/**
 * A part of the list's height. The list keeps its topmost row in place, so the row in the middle moves a little
 * if the texts in between wrap differently.
 */
const MAX_DISTANCE = 0.15;

/**
 * Rotates the phone to landscape and back, and expects the row in the middle of the list to stay where it is.
 * `rowSelector` is the CSS selector of the list's rows.
 */
export async function expectSameRowAfterRotation(
  page: Page,
  list: Locator,
  rowSelector: string,
): Promise<void> {
  const { width, height } = page.viewportSize()!;
  // If there is no row in the middle of the list, for example because of an ad, this finds the next row
  // below.
  const findMiddleRow = () =>
    list.evaluate((view, selector) => {
      const { top, height } = view.getBoundingClientRect();
      const rows = [...view.querySelectorAll(selector)];
      const middleRow = rows.find((row) => row.getBoundingClientRect().bottom > top + height / 2);
      return middleRow?.getAttribute('data-testid');
    }, rowSelector);
  await expect.poll(findMiddleRow).toBeTruthy();
  const rowId = await findMiddleRow();
  /** Where the row begins: 0 is the top of the list, and 1 its bottom. */
  const relativePosition = async () => {
    const [listBox, rowBox] = await Promise.all([
      list.boundingBox(),
      list.getByTestId(rowId!).boundingBox({ timeout: 1000 }),
    ]);
    return (rowBox!.y - listBox!.y) / listBox!.height;
  };
  const before = await relativePosition();
  const landscape = { width: height, height: width };
  for (const size of [landscape, { width, height }]) {
    await page.setViewportSize(size);
    const distance = async () => Math.abs((await relativePosition()) - before);
    await expect.poll(distance).toBeLessThan(MAX_DISTANCE);
  }
}
