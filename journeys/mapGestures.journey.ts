import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { ElementHandle } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import { CACHE_SIZE } from '@/ui_kit/map/TileLayer';
import { startHost } from '../host/hostForTests';
import { buildTestPage } from './support/buildTestPage';
import { drag, moveFingers } from './support/drag';
import { newPhone, type PhoneOptions } from './support/phone';

const absolutePath = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const mapPage = buildTestPage(absolutePath('../bench/pages'), 'map.html', { pictures: true });

const MARKERS = 200;
/** The finger rests before it is lifted, so that the map doesn't glide on after the drag. */
const WITHOUT_GLIDING = { restMs: 150 };

/**
 * Opens a map with many markers, and waits until all tiles in view are loaded. Returns one marker near the
 * center of the screen, and one further out.
 */
async function openMap(options?: PhoneOptions) {
  const opened = await newPhone(options);
  const { page } = opened;
  const tile = readFileSync(absolutePath('../assets/source/avatar_user.webp'));
  await page.route('**/fetch?*', (request) => request.fulfill({ contentType: 'image/webp', body: tile }));
  await page.goto(`http://${await startHost({}, mapPage)}/map.html`);
  await page.waitForSelector('body[data-complete]');
  const markers = page.getByTestId('marker');
  const [central, other] = await Promise.all([0, 9].map((index) => markers.nth(index).elementHandle()));
  return { page, markers, central: central!, other: other! };
}

async function centerOf(marker: ElementHandle): Promise<[x: number, y: number]> {
  const { x, y, width, height } = (await marker.boundingBox())!;
  return [x + width / 2, y + height / 2];
}

it('a drag that starts on a marker keeps moving the map when the marker disappears', async () => {
  const { page, central, other } = await openMap();
  const [x, y] = await centerOf(central);
  const [startX, startY] = await centerOf(other);
  const halfway = () => central.evaluate((marker) => marker.remove());
  await drag(page, [x, y], [x + 60, y + 80], { ...WITHOUT_GLIDING, halfway });
  const [endX, endY] = await centerOf(other);
  // The map ignores the first pixels of a drag, because a resting finger trembles.
  expect(endX - startX).toBeGreaterThan(48);
  expect(endX - startX).toBeLessThan(61);
  expect((endY - startY) / (endX - startX)).toBeCloseTo(80 / 60, 1);
});

it('a drag still moves the map if the browser didn’t report the end of the previous touch', async () => {
  const { page, other } = await openMap();
  await page.evaluate(() =>
    addEventListener('pointerup', (event) => event.stopImmediatePropagation(), { capture: true, once: true }),
  );
  await drag(page, [180, 300], [180, 340], WITHOUT_GLIDING);
  const [startX, startY] = await centerOf(other);
  await drag(page, [180, 300], [120, 300], WITHOUT_GLIDING);
  const [endX, endY] = await centerOf(other);
  expect(startX - endX).toBeGreaterThan(48);
  expect(startX - endX).toBeLessThan(61);
  expect(endY).toBeCloseTo(startY, 0);
});

it('two fingers zoom the map around the point between them', async () => {
  const { page, central, other } = await openMap();
  const [x, y] = await centerOf(central);
  const distanceBefore = (await centerOf(other))[0] - x;
  await moveFingers(
    page,
    (share) => [
      [x - 40 - 40 * share, y],
      [x + 40 + 40 * share, y],
    ],
    WITHOUT_GLIDING,
  );
  const [centralX, centralY] = await centerOf(central);
  expect(Math.hypot(centralX - x, centralY - y)).toBeLessThan(2);
  const distance = (await centerOf(other))[0] - centralX;
  expect(distance / distanceBefore).toBeCloseTo(2, 1);
});

describe('a marker on the map', () => {
  /** Opens a map whose markers disappear when they are tapped. */
  async function openMapWithTargets() {
    const opened = await openMap();
    await opened.markers.evaluateAll((markers) => {
      for (const marker of markers) marker.addEventListener('click', () => marker.remove());
    });
    return opened;
  }

  it('isn’t activated by a drag that starts on the marker', async () => {
    const { page, markers, central } = await openMapWithTargets();
    const [x, y] = await centerOf(central);
    await drag(page, [x, y], [x, y + 40], WITHOUT_GLIDING);
    // If the browser sent a click after the drag, it would arrive within this time.
    await page.waitForTimeout(100);
    expect(await markers.count()).toBe(MARKERS);
  });

  it('isn’t activated by a tap that only stops the moving map', async () => {
    const { page, markers, central } = await openMapWithTargets();
    /** In pixels per second. */
    const measureSpeed = async () => {
      const startedAt = performance.now();
      const [, startY] = await centerOf(central);
      await page.waitForTimeout(50);
      const [, endY] = await centerOf(central);
      return (Math.abs(endY - startY) / (performance.now() - startedAt)) * 1000;
    };
    // On a busy machine, it can take several drags to make the map glide fast. The timeout limits them.
    for (let distance = 120; (await measureSpeed()) < 200; distance = -distance)
      await drag(page, [100, 400], [100, 400 + distance], { steps: 3 });
    await page.touchscreen.tap(...(await centerOf(central)));
    expect(await markers.count()).toBe(MARKERS);

    // Wait until the next tap no longer counts as the second one of a double tap.
    await page.waitForTimeout(400);
    await page.touchscreen.tap(...(await centerOf(central)));
    expect(await markers.count()).toBe(MARKERS - 1);
  });
});

it('the map loads completely on a screen that shows more tiles than the cache can store', async () => {
  // `openMap` fails unless all tiles in view load.
  const { page } = await openMap({ viewport: { width: 1600, height: 2400 } });
  const tiles = page.locator('[data-testid=map] img:not([data-testid=marker] img)');
  expect(await tiles.count()).toBeGreaterThan(CACHE_SIZE);
});
