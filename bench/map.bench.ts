import type { Page } from 'playwright-core';
import { drag, moveFingers } from '../journeys/support/drag';
import { storePreferences } from '../journeys/support/storePreferences';
import type { Measurement } from '../scripts/bench';
import { startTestServers, type TestServers } from '../scripts/testServers';
import { CPU_SLOWDOWN, collectGarbage, letPageSettle, slowDownCpu } from './cpu';
import { framesDuring } from './framesDuring';
import { measureMemoryUse } from './measureMemoryUse';
import { median } from './median';
import { openApp, openPhone, restartApp } from './openApp';
import { servePage } from './pages/servePage';

const STARTS = 5;
/** A user who pauses for a second after each gesture moves the map this many times in five minutes. */
const MOVES = 240;
/** The middle of the simulated phone's screen, in pixels. */
const CENTER = { x: 187, y: 400 };

export const name = `The map (CPU ${CPU_SLOWDOWN} times slower)`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const smoothness = await measureFrames(servers);
  const starts = await measureStarts(servers);
  const memory = await measureMemory(servers);
  return [...smoothness, ...starts, ...memory];
}

/** Drags and pinches a map with 200 markers. */
async function measureFrames(servers: TestServers): Promise<Measurement[]> {
  const address = await servePage(
    'map.html',
    { QUON_STORE: new URL(servers.store).host },
    { pictures: true },
  );
  const page = await openPhone();
  await page.goto(address);
  await page.waitForSelector('body[data-complete]');
  await slowDownCpu(page);
  // Both actions run twice: first to load the map tiles into the cache, then to measure the frames.
  const drags = () => dragAround(page, 12);
  const pinches = async () => {
    await pinch(page, 60, 140);
    await pinch(page, 140, 60);
    await pinch(page, 60, 120);
    await pinch(page, 120, 60);
  };
  await drags();
  await pinches();
  await collectGarbage(page);
  const dragged = await framesDuring(page, drags);
  const pinched = await framesDuring(page, pinches);
  await page.context().close();
  return [
    { what: 'median frame while dragging 200 markers', value: median(dragged), unit: 'ms', limit: 17 },
    { what: 'median frame while pinching them', value: median(pinched), unit: 'ms', limit: 17 },
    { what: 'longest frame of both', value: Math.max(...dragged, ...pinched), unit: 'ms', limit: 50 },
  ];
}

/** Restarts the app, and measures how soon the map shows the people from before the restart. */
async function measureStarts(servers: TestServers): Promise<Measurement[]> {
  const page = await openHome(servers);
  await page.addInitScript(() => {
    const marks = { 'root screen': '[data-testid=main]', marker: '[data-testid^=user_marker_]' };
    for (const [mark, selector] of Object.entries(marks)) {
      new MutationObserver((_, observer) => {
        if (!document.querySelector(selector)) return;
        observer.disconnect();
        requestAnimationFrame(() => performance.mark(mark));
      }).observe(document, { childList: true, subtree: true });
    }
  });
  const times: number[] = [];
  for (let start = 0; start < STARTS; start++) {
    await restartApp(servers.app, page);
    await page.waitForFunction(() => performance.getEntriesByName('marker').length > 0);
    times.push(
      await page.evaluate(() => {
        const [root, marker] = ['root screen', 'marker'].map(
          (mark) => performance.getEntriesByName(mark)[0]!,
        );
        return marker!.startTime - root!.startTime;
      }),
    );
  }
  await page.context().close();
  const value = median(times);
  return [{ what: 'from the root screen to the people of the last run', value, unit: 'ms', limit: 300 }];
}

async function measureMemory(servers: TestServers): Promise<Measurement[]> {
  const page = await openHome(servers);
  await dragAround(page, 20);
  const before = await measureMemoryUse(page);
  for (let move = 0; move < MOVES; move += 10) {
    await dragAround(page, 10);
    // Zoom in and out by turns.
    if (move % 20 === 0) await pinch(page, 60, 120);
    else await pinch(page, 120, 60);
    await page.waitForTimeout(1200);
  }
  const after = await measureMemoryUse(page);
  await page.context().close();
  return [
    {
      what: 'memory after five minutes of moving the map, relative to before',
      value: after.all / before.all,
      unit: 'x',
      limit: 2,
    },
  ];
}

/** Opens the Home tab as a user who has used it before. */
async function openHome(servers: TestServers): Promise<Page> {
  const page = await openPhone({
    geolocation: { latitude: 31.2304, longitude: 121.4737 },
    permissions: ['geolocation'],
  });
  await openApp(servers, page);
  await storePreferences(page, { permission_location: true });
  await restartApp(servers.app, page);
  await page
    .getByTestId(/^user_marker_/)
    .first()
    .waitFor();
  await letPageSettle(page, 3000);
  return page;
}

/** Drags the map in changing directions. */
async function dragAround(page: Page, drags: number): Promise<void> {
  for (let turn = 0; turn < drags; turn++) {
    const [x, y] = [130 * Math.cos(turn * 2.2), 200 * Math.sin(turn * 2.2)];
    await drag(page, [CENTER.x + x, CENTER.y + y], [CENTER.x - x, CENTER.y - y], { steps: 20 });
  }
}

/** Moves two fingers apart or together. `from` and `to` are their distances from the map's center. */
const pinch = (page: Page, from: number, to: number) =>
  moveFingers(
    page,
    (share) => {
      const distance = from + (to - from) * share;
      return [
        [CENTER.x - distance, CENTER.y],
        [CENTER.x + distance, CENTER.y],
      ];
    },
    { steps: 20 },
  );
