/*
 * Measures how long frames take while lists scroll on a slowed CPU. `measure` drives a single page
 * through the user's own posts and then through each route in `lists`, strictly one after the
 * other, because all steps share that page. Every scroll yields an array of frame durations, which
 * is reduced to its median at the end.
 */
import type { Page } from 'playwright-core';
import { demoAccounts } from '../backend/seed/demoAccounts';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { CPU_SLOWDOWN, letPageSettle, slowDownCpu } from './cpu';
import { median } from './median';
import { openPostsTab } from './openPostsTab';
import { timeScroll } from './timeScroll';

const FRAMES = 300;

const lists = [
  { what: 'people whom the user follows', route: '/me_friend_list', page: 'friend_list' },
  { what: 'people nearby', route: '/me_me_near', page: 'me_near' },
  { what: 'visitors', route: '/me_me_visit', page: 'me_visit' },
  { what: 'liked posts', route: '/me_me_like', page: 'me_like' },
];

export const name = `Median frame while scrolling the lists of the Me tab (CPU ${CPU_SLOWDOWN} times slower)`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const page = await openPostsTab(servers, demoAccounts[0]);
  // The CPU slows down only now, so that login and the first posts load at full speed.
  await slowDownCpu(page);
  const measured = [{ what: 'the user’s own posts', frames: await scrollOwnPosts(page) }];
  for (const list of lists) measured.push({ what: list.what, frames: await scrollPage(page, list) });
  return measured.map(({ what, frames }) => ({ what, value: median(frames), unit: 'ms', limit: 17 }));
}

async function scrollOwnPosts(page: Page): Promise<number[]> {
  await page.getByTestId('tab_me').tap();
  await letPageSettle(page, 3000);
  return timeScroll(page.getByTestId('me_main').locator('[data-scroller]'), FRAMES);
}

async function scrollPage(page: Page, { route, page: name }: (typeof lists)[number]): Promise<number[]> {
  // The new hash adds a history entry, which `goBack` removes below. That returns to the Me tab,
  // which `scrollOwnPosts` has opened before.
  await page.evaluate((to) => {
    location.hash = to;
  }, route);
  const opened = page.getByTestId(name);
  await opened.waitFor();
  await letPageSettle(page, 3000);
  const frames = await timeScroll(opened.locator('[data-scroller]').first(), FRAMES);
  await page.goBack();
  // Without this wait, the next list could open while this one is still in the DOM.
  await opened.waitFor({ state: 'detached' });
  return frames;
}
