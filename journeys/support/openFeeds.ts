import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import zh from '@/app/texts/zh.json';
import { longTimeout } from './longTimeout';

/** Opens the Posts tab, which has a feed of all posts and a feed of the people whom the user follows. */
export async function openFeeds(page: Page) {
  await page.getByTestId('tab_post').tap();
  const hot = page.getByTestId('public');
  const follow = page.getByTestId('follow');
  const select = async (tab: string, feed: Locator) => {
    await page.getByRole('tab', { name: tab }).tap();
    await expect.poll(async () => (await feed.boundingBox())?.x, longTimeout).toBe(0);
  };
  const viewButton = (name: string) => page.getByRole('button', { name });
  await hot.getByRole('article').first().waitFor();
  return {
    hot,
    follow,
    showHot: () => select(zh.hotPosts, hot),
    showFollow: () => select(zh.follow, follow),
    /** Switches the feed of all posts between tiles and cards. */
    changeLayout: () => viewButton(zh.gridView).or(viewButton(zh.listView)).tap(),
  };
}
