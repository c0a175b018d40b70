/*
 * Measures how fast the full-screen photo viewer opens and how smoothly it swipes on a slowed CPU.
 * The list is first scrolled until a post with a third photo turns up. That photo is then opened
 * several times, with a step back in the history between openings. The viewer stays open after the
 * last one, because the swipes that follow need it.
 */
import type { Page } from 'playwright-core';
import { drag } from '../journeys/support/drag';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { CPU_SLOWDOWN, letPageSettle, slowDownCpu } from './cpu';
import { framesDuring } from './framesDuring';
import { median } from './median';
import { openApp, openPhone } from './openApp';

const OPENINGS = 5;
const SWIPES = 6;
/** How often the list is scrolled, at most, to find a post with three photos. */
const MAX_SCROLLS = 200;

export const name = `The full-screen photo viewer (CPU ${CPU_SLOWDOWN} times slower)`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const page = await openPhone();
  await openApp(servers, page);
  await page.getByTestId('tab_post').tap();
  await page.getByRole('button', { name: '列表视图' }).tap();
  const photo = page.locator('[data-testid^=list_post_] button[aria-label="图片"]:nth-child(3) img').first();
  for (let scrolls = 0; scrolls < MAX_SCROLLS && (await photo.count()) === 0; scrolls++) {
    // Wheel events go to whatever is under the mouse pointer, so the pointer has to be over the
    // list.
    await page.mouse.move(180, 400);
    await page.mouse.wheel(0, 500);
    await page.waitForTimeout(200);
  }
  await photo.scrollIntoViewIfNeeded();
  await letPageSettle(page, 1000);

  // The CPU is slowed only now, so that the search for the photo runs at full speed.
  await slowDownCpu(page);
  const openings: number[] = [];
  for (let count = 0; count < OPENINGS; count++) {
    openings.push(await openViewer(page));
    await letPageSettle(page, 1500);
    if (count === OPENINGS - 1) break;
    await page.goBack();
    // If the old viewer were still there, openViewer could find its loaded picture at once and
    // report a time that is too short.
    await page.getByTestId('viewer').waitFor({ state: 'detached' });
    await letPageSettle(page, 500);
  }
  const frames = await framesDuring(page, async () => {
    for (let swipe = 0; swipe < SWIPES; swipe++) {
      // Swipe 0 goes left from 320 to 60, swipe 1 goes right from 60 to 320, and so on in turn.
      const [from, to] = swipe % 2 ? [60, 320] : [320, 60];
      await drag(page, [from, 400], [to, 400], { steps: 10 });
      await page.waitForTimeout(250);
    }
  });
  return [
    { what: 'from a tap on a photo to the open viewer', value: median(openings), unit: 'ms', limit: 100 },
    { what: 'median frame while swiping', value: median(frames), unit: 'ms', limit: 17 },
    { what: 'longest frame while swiping', value: Math.round(Math.max(...frames)), unit: 'ms', limit: 50 },
  ];
}

/** Measures the time from the tap to the frame after the one that shows the picture. */
function openViewer(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const photo = document.querySelector<HTMLElement>(
      '[data-testid^=list_post_] button[aria-label="图片"]:nth-child(3)',
    )!;
    const start = performance.now();
    // A click from inside the page keeps the round trip between Playwright and the browser out of
    // the measured time.
    photo.click();
    let picture: HTMLImageElement | null = null;
    // An image that failed to load is complete too, but its natural width is 0. The element is
    // looked up again in each frame, because it appears only after the click.
    while (!picture?.complete || !picture.naturalWidth) {
      await new Promise(requestAnimationFrame);
      picture = document.querySelector<HTMLImageElement>('[data-testid=viewer] [data-shown=true] img');
    }
    await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });
}
