import type { Page } from 'playwright-core';
import { testAccounts } from '../backend/seed/demoAccounts';
import { openBrowser } from '../journeys/support/browser';
import { drag, moveFingers } from '../journeys/support/drag';
import { keepOnPhone } from '../journeys/support/keepOnPhone';
import { signInAt } from '../journeys/support/signIn';
import type { Measurement } from '../scripts/bench';
import { startTestServers, type TestServers } from '../scripts/testServers';
import { median } from './median';
import { memoryOf } from './memoryOf';
import { servePage } from './pages/servePage';

const SLOWDOWN = 4;
const STARTS = 5;
/** As far as somebody gets in five minutes who looks around for a second after each move. */
const MOVES = 240;

export const name = `The map, on a processor ${SLOWDOWN} times slower`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const smoothness = await measureFrames(servers);
  const starts = await measureStarts(servers);
  const memory = await measureWandering(servers);
  servers.stop();
  return [...smoothness, ...starts, ...memory];
}

/** The map alone with 200 markers, dragged and pinched. */
async function measureFrames(servers: TestServers): Promise<Measurement[]> {
  const served = await servePage('map.html', { QUON_STORE: new URL(servers.store).host }, { pictures: true });
  const page = await openPhone();
  const cdp = await page.context().newCDPSession(page);
  await page.goto(served.address);
  await page.waitForSelector('body[data-complete]');
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
  // Once for the tiles, which somebody who looks around a place has as well.
  const drags = () => wander(page, 12);
  const pinches = async () => {
    for (const [from, to] of [
      [60, 140],
      [140, 60],
      [60, 120],
      [120, 60],
    ] as const)
      await pinch(page, from, to);
  };
  await drags();
  await pinches();
  // Else the browser clears up after the page's start while this one runs.
  await cdp.send('HeapProfiler.collectGarbage');
  const dragged = await framesDuring(page, drags);
  const pinched = await framesDuring(page, pinches);
  await page.context().close();
  served.stop();
  return [
    { what: 'a frame while dragging 200 markers, median', value: median(dragged), unit: 'ms', limit: 17 },
    { what: 'a frame while pinching them, median', value: median(pinched), unit: 'ms', limit: 17 },
    { what: 'the longest frame of both', value: Math.max(...dragged, ...pinched), unit: 'ms', limit: 50 },
  ];
}

/** How soon the people whom the map showed last are there again. */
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
    await page.goto('about:blank');
    await page.goto(servers.app);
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
  return [{ what: 'from the root screen to the people of last time', value, unit: 'ms', limit: 300 }];
}

async function measureWandering(servers: TestServers): Promise<Measurement[]> {
  const page = await openHome(servers);
  const cdp = await page.context().newCDPSession(page);
  await wander(page, 20);
  const before = await memoryOf(page, cdp);
  for (let move = 0; move < MOVES; move += 10) {
    await wander(page, 10);
    await pinch(page, move % 20 === 0 ? 60 : 120, move % 20 === 0 ? 120 : 60);
    await page.waitForTimeout(1200);
  }
  const after = await memoryOf(page, cdp);
  await page.context().close();
  return [
    {
      what: 'memory after wandering about, against before',
      value: after.all / before.all,
      unit: 'x',
      limit: 2,
    },
  ];
}

async function openPhone(): Promise<Page> {
  const context = await (await openBrowser()).newContext({
    viewport: { width: 375, height: 812 },
    deviceScaleFactor: 2,
    hasTouch: true,
    geolocation: { latitude: 31.2304, longitude: 121.4737 },
    permissions: ['geolocation'],
  });
  return context.newPage();
}

/** The Home tab of somebody who has been here before. */
async function openHome({ app, gateway }: TestServers): Promise<Page> {
  const page = await openPhone();
  await page.goto(app);
  await signInAt(page, gateway, testAccounts[0]!);
  await keepOnPhone(page, { permission_location: true });
  await page.goto('about:blank');
  await page.goto(app);
  await page
    .getByTestId(/^user_marker_/)
    .first()
    .waitFor();
  await page.waitForTimeout(3000);
  return page;
}

/** A finger that drags this way and that. */
async function wander(page: Page, drags: number): Promise<void> {
  for (let turn = 0; turn < drags; turn++) {
    const [x, y] = [130 * Math.cos(turn * 2.2), 200 * Math.sin(turn * 2.2)];
    await drag(page, [187 + x, 400 + y], [187 - x, 400 - y], { steps: 20 });
  }
}

/** Two fingers so far apart from the middle, at first and at last. */
const pinch = (page: Page, from: number, to: number) =>
  moveFingers(
    page,
    (share) => {
      const apart = from + (to - from) * share;
      return [
        [187 - apart, 400],
        [187 + apart, 400],
      ];
    },
    { steps: 20 },
  );

async function framesDuring(page: Page, work: () => Promise<void>): Promise<number[]> {
  const frames = page.evaluate(async () => {
    const times: number[] = [];
    while (!document.body.dataset.done) times.push(await new Promise<number>(requestAnimationFrame));
    delete document.body.dataset.done;
    return times.slice(1).map((time, index) => time - times[index]!);
  });
  await work();
  await page.evaluate(() => {
    document.body.dataset.done = 'true';
  });
  return frames;
}
