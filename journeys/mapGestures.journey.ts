import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { ElementHandle } from 'playwright-core';
import { expect, it } from 'vitest';
import { startHost } from '../host/hostForTests';
import { builtPage } from './support/builtPage';
import { drag, moveFingers } from './support/drag';
import { phone } from './support/phone';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const mapAlone = builtPage(here('../bench/pages'), 'map.html', { pictures: true });

/** A map with 200 markers, among them two in sight: one near the middle, and one further out. */
async function openMap() {
  const opened = await phone();
  const { page } = opened;
  const tile = readFileSync(here('../assets/source/avatar_user.webp'));
  await page.route('**/fetch?*', (request) => request.fulfill({ contentType: 'image/webp', body: tile }));
  await page.goto(`http://${await startHost({}, mapAlone)}/map.html`);
  await page.waitForSelector('body[data-complete]');
  const markers = page.getByTestId('marker');
  const [held, other] = await Promise.all([0, 9].map((index) => markers.nth(index).elementHandle()));
  return { page, markers, held: held!, other: other! };
}

async function middleOf(marker: ElementHandle): Promise<[x: number, y: number]> {
  const { x, y, width, height } = (await marker.boundingBox())!;
  return [x + width / 2, y + height / 2];
}

it('follows the finger also when the marker under it goes away', async () => {
  const { page, held, other } = await openMap();
  const [x, y] = await middleOf(held);
  const [startX, startY] = await middleOf(other);
  const halfway = () => held.evaluate((marker) => marker.remove());
  await drag(page, [x, y], [x + 60, y + 80], { halfway, rest: 150 });
  const [endX, endY] = await middleOf(other);
  // A finger trembles: what it needs to begin isn't made up for.
  expect(endX - startX).toBeGreaterThan(48);
  expect(endX - startX).toBeLessThan(61);
  expect((endY - startY) / (endX - startX)).toBeCloseTo(80 / 60, 1);
});

it('forgets a finger of which the phone never told that it has left', async () => {
  const { page, other } = await openMap();
  await page.evaluate(() =>
    addEventListener('pointerup', (event) => event.stopImmediatePropagation(), { capture: true, once: true }),
  );
  await drag(page, [180, 300], [180, 340], { rest: 150 });
  const [startX, startY] = await middleOf(other);
  await drag(page, [180, 300], [120, 300], { rest: 150 });
  const [endX, endY] = await middleOf(other);
  expect(startX - endX).toBeGreaterThan(48);
  expect(startX - endX).toBeLessThan(61);
  expect(endY).toBeCloseTo(startY, 0);
});

it('keeps what two fingers hold between them, and takes the end of a drag for no tap', async () => {
  const { page, markers, held, other } = await openMap();
  await held.evaluate((marker) => marker.addEventListener('click', () => marker.remove()));
  const [x, y] = await middleOf(held);
  const apartBefore = (await middleOf(other))[0] - x;
  await moveFingers(
    page,
    (share) => [
      [x - 40 - 40 * share, y],
      [x + 40 + 40 * share, y],
    ],
    { rest: 150 },
  );
  const [heldX, heldY] = await middleOf(held);
  expect(Math.hypot(heldX - x, heldY - y)).toBeLessThan(2);
  expect(((await middleOf(other))[0] - heldX) / apartBefore).toBeCloseTo(2, 1);

  await drag(page, [x, y], [x, y + 40], { rest: 150 });
  expect(await markers.count()).toBe(200);
  await page.waitForTimeout(100);
  // A finger that only stops the map, which is still gliding. A busy machine may let go of it too late to throw it.
  const glides = async () => {
    const before = await middleOf(held);
    await page.waitForTimeout(50);
    return String(await middleOf(held)) !== String(before);
  };
  for (let way = 60; !(await glides()); way = -way)
    await drag(page, [100, 400], [100, 400 + way], { steps: 5 });
  await page.touchscreen.tap(...(await middleOf(held)));
  expect(await markers.count()).toBe(200);
  await page.waitForTimeout(400);
  await page.touchscreen.tap(...(await middleOf(held)));
  expect(await markers.count()).toBe(199);
});
