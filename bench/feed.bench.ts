/*
 * Measures a long waterfall of posts: frame times while scrolling, the effect of a like on the
 * rest of the page, and the growth in memory. A first pass to the end makes the app load the
 * posts, so the timed scroll doesn't depend on the server. The CPU is slow only for the scroll and
 * the like. The second pass brings the list back to its end before memory is compared with the
 * start.
 */
import type { Page } from 'playwright-core';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { CPU_SLOWDOWN, collectGarbage, letPageSettle, restoreCpu, slowDownCpu } from './cpu';
import { measureMemoryUse } from './measureMemoryUse';
import { median } from './median';
import { openPostsTab } from './openPostsTab';
import { timeScroll } from './timeScroll';

const POSTS = 3000;
const FRAMES = 1800;

export const name = `A waterfall of ${POSTS} posts with pictures (CPU ${CPU_SLOWDOWN} times slower)`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  await servers.control('more-posts', { count: POSTS });
  const page = await openPostsTab(servers);

  const before = await measureMemoryUse(page);
  await scrollToEnd(page);
  const session = await slowDownCpu(page);
  // The first pass leaves much garbage behind, and collecting it during the timed scroll would
  // lengthen some frames.
  await collectGarbage(page);
  const frames = await timeScroll(page.getByTestId('public'), FRAMES);
  const rerendered = await countRerendersByLike(page);
  // At full speed again, the second pass is less likely to exceed the time limit of `scrollToEnd`.
  await restoreCpu(session);
  await scrollToEnd(page);
  const after = await measureMemoryUse(page);
  return [
    { what: 'median frame while scrolling', value: median(frames), unit: 'ms', limit: 17 },
    { what: 'longest frame while scrolling', value: Math.round(Math.max(...frames)), unit: 'ms', limit: 50 },
    {
      what: 'elements outside a post that re-render when it is liked',
      value: rerendered,
      unit: '',
      limit: 0,
    },
    {
      what: 'JavaScript memory at the end, relative to the start',
      value: after.heap / before.heap,
      unit: 'x',
      limit: 2,
    },
    {
      what: 'memory of the whole page, relative to the start',
      value: after.all / before.all,
      unit: 'x',
      limit: 2,
    },
  ];
}

/** Scrolls past all posts, as fast as the server returns them. Fails if the end doesn't appear in time. */
async function scrollToEnd(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const list = document.querySelector('[data-testid=public]')!;
    const footer = list.querySelector('[data-testid=list_footer]')!;
    // Both conditions are needed: the footer can come into view while more posts are still
    // loading, and its text can change while it is far below the screen.
    const isAtEnd = () =>
      footer.textContent!.includes('THE END') && footer.getBoundingClientRect().top <= innerHeight;
    // Five minutes, in milliseconds.
    const deadline = performance.now() + 5 * 60_000;
    while (!isAtEnd()) {
      if (performance.now() > deadline) throw new Error('The list has no end');
      // The browser limits the position to the end of the list. While posts are loading, these
      // steps change nothing, and they move on once the list grows.
      list.scrollTop += 400;
      await new Promise(requestAnimationFrame);
    }
  });
}

/** Likes a visible post and counts the elements outside it that change. */
async function countRerendersByLike(page: Page): Promise<number> {
  await letPageSettle(page, 2000);
  return page.evaluate(async () => {
    // Takes whatever lies a quarter across and halfway down the screen, at (90, 400) on a screen
    // of 360 by 800, and finds its card and the button in it. A point outside a card makes this
    // throw.
    const heart = document
      .elementsFromPoint(innerWidth / 4, innerHeight / 2)[0]!
      .closest('[data-card]')!
      .querySelector<HTMLElement>('[aria-pressed]')!;
    const card = heart.closest('[data-card]')!;
    // A node that changes several times counts once.
    const others = new Set<Node>();
    const observer = new MutationObserver((changes) => {
      // Changes within the liked card are expected, so they are left out.
      for (const { target } of changes) if (!card.contains(target)) others.add(target);
    });
    observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
    const before = card.innerHTML;
    heart.click();
    // Waits for the app's reaction, including updates that don't come at once.
    await new Promise((resolve) => setTimeout(resolve, 500));
    observer.disconnect();
    // A click without effect would re-render nothing and pass with a perfect 0, so the card itself
    // must have changed.
    if (card.innerHTML === before) throw new Error('The like does not show');
    return others.size;
  });
}
