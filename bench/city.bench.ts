/*
 * Measures two waits in the choice of a region: from the tap to the list of regions, and from the
 * touch of an index letter to the jump of the list. The page is set up at normal speed and slowed
 * down just before the measurements. The repeated openings end with the list of regions still
 * open, because the letters are measured in that same list.
 */
import type { Page } from 'playwright-core';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { CPU_SLOWDOWN, letPageSettle, slowDownCpu } from './cpu';
import { median } from './median';
import { TAP } from './openApp';
import { openPostsTab } from './openPostsTab';
import { timeUntilShown } from './timeUntilShown';

const ROUNDS = 7;
/** The new regions appear in the second frame after the touch. */
const TWO_FRAMES_MS = 34;

export const name = `The City tab (CPU ${CPU_SLOWDOWN} times slower)`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const page = await openPostsTab(servers);
  await page.getByTestId('tab_near').click();
  // The notice about the permission has to be answered before the region can be used. Its last
  // button is taken as the one that declines.
  const declineButton = page.getByTestId('permission_notice').getByRole('button').last();
  await declineButton.click();
  const region = page.getByTestId('nearby_main').getByRole('button', { name: 'Select Region' }).first();
  await region.waitFor();
  await letPageSettle(page, 2000);
  await slowDownCpu(page);

  const openings: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Going back at the start of a later round, and not at the end of each, leaves the list open
    // after the last one.
    if (round > 0) {
      await page.goBack();
      // A list that is still closing would match the selector below and end the next measurement
      // too early.
      await page.getByTestId('change_city').waitFor({ state: 'detached' });
    }
    openings.push(
      await timeUntilShown(page, '[data-testid=change_city] [data-letter]', () => region.click(TAP)),
    );
    await letPageSettle(page, 1000);
  }
  await page.getByRole('tab', { name: 'Overseas' }).click();
  const jumps = await timeLetters(page);
  return [
    {
      what: 'from a tap on the region to the list of regions',
      value: median(openings),
      unit: 'ms',
      limit: 150,
    },
    {
      what: 'from a touch of an index letter to its regions, median',
      value: median(jumps),
      unit: 'ms',
      limit: TWO_FRAMES_MS,
    },
    { what: 'the same, maximum', value: Math.max(...jumps), unit: 'ms' },
  ];
}

/** Moves a finger down the index letters and measures how long the list takes to jump to each. */
function timeLetters(page: Page): Promise<number[]> {
  // The whole loop runs inside the page, so the times don't include messages between Playwright
  // and the browser.
  return page.getByTestId('change_city').evaluate(async (switcher) => {
    // The id of the mouse in Chromium. The index captures the pointer, which fails for unknown ids.
    const pointerId = 1;
    // Keeps the entries of exactly one character. Longer labels in the index are skipped.
    const letters = [...switcher.querySelectorAll('[aria-hidden] span')].filter(
      ({ textContent }) => textContent?.length === 1,
    );
    const times: number[] = [];
    for (const letter of letters) {
      const { x, y, height } = letter.getBoundingClientRect();
      // Aims at the middle of the letter's height, so that rounding can't hit its neighbour: a
      // letter at 200 with a height of 16 is touched at 208.
      const touch = { bubbles: true, buttons: 1, pointerId, clientX: x, clientY: y + height / 2 };
      // The index ignores moves of a finger that hasn't touched it first.
      const type = letter === letters[0] ? 'pointerdown' : 'pointermove';
      // Starts each measurement at the beginning of a frame. Without this, the result would depend
      // on how much of the current frame was left.
      await new Promise(requestAnimationFrame);
      const start = performance.now();
      letter.dispatchEvent(new PointerEvent(type, touch));
      // The callback runs before the next frame is painted, and the timeout inside it runs
      // afterwards, so the time includes the work of drawing that frame.
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      times.push(performance.now() - start);
    }
    // Index letters that do nothing would look very fast. A scroll position of 0 or a missing
    // scroller therefore fails the benchmark.
    if (!switcher.querySelector('[data-scroller]')?.scrollTop) throw new Error('The list hasn’t jumped');
    return times;
  });
}
