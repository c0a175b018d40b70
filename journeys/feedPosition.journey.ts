/*
 * Checks that the feeds keep the user's place: through rotation, swipes, reloads, layout changes
 * and the removal of posts. Most checks compare two measures. `scrollTopOf` tells how far the feed
 * itself is scrolled, while `topOf` tells where a card is on the screen; when content above a card
 * changes, the first has to change so that the second can stay the same. The values are therefore
 * read just before the action under test and compared once its effect is visible.
 */
import { createClient } from '@connectrpc/connect';
import type { Locator } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import zh from '@/app/texts/zh.json';
import { control, gateway, newUser } from './support/backEnd';
import { drag } from './support/drag';
import { expectSameRowAfterRotation } from './support/expectSameRowAfterRotation';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { openFeeds } from './support/openFeeds';
import { newPost, scrollToPost } from './support/posts';
import { returnAfterHours } from './support/returnAfterHours';
import { signedInPhone } from './support/signIn';

const scrollTo = (feed: Locator, top: number) => feed.evaluate((view, y) => view.scrollTo(0, y), top);
const scrollTopOf = (feed: Locator) => feed.evaluate((view) => view.scrollTop);
/**
 * The distance from the top of the viewport, not from the start of the feed. The element must be
 * rendered, because `boundingBox` returns null for one that isn't visible.
 */
const topOf = async (element: Locator) => (await element.boundingBox())!.y;

describe('the tiles of a feed', () => {
  it('show short texts in full after the user has switched from cards to tiles', async () => {
    const { postId } = await newPost('My grandmother’s sauce takes five hours. Her patience takes longer.');
    const { page } = await signedInPhone();
    const { hot, changeLayout } = await openFeeds(page);
    await changeLayout();
    await scrollToPost(hot, `list_post_${postId}`);
    await changeLayout();
    const tile = await scrollToPost(hot, `fall_post_${postId}`);
    const text = tile.getByText(/^My grandmother/);
    // The part of the text that its box cuts off: a text 60 pixels high in a box of 40 would give
    // 20, and 0 means that it is shown in full.
    const hiddenHeight = await text.evaluate((element) => element.scrollHeight - element.clientHeight);
    expect(hiddenHeight).toBe(0);
  });

  it('still fill both columns after the user has opened a post and returned', async () => {
    const { page } = await signedInPhone();
    const { hot } = await openFeeds(page);
    await hot.getByRole('article').first().getByRole('button').first().tap();
    await hot.waitFor({ state: 'hidden' });
    await page.goBack();
    await page.locator('[data-testid^="post_"]').waitFor({ state: 'detached' });
    // Goes far beyond the first screen, so that the feed has to lay out tiles that weren't in view
    // before the post was opened.
    await scrollTo(hot, 2000);
    const hasTileAt = (x: number) =>
      page.evaluate((left) => document.elementFromPoint(left, 400)?.closest('article') !== null, x);
    // At a height of 400 pixels, x = 90 falls in the left column and x = 280 in the right one.
    // Polling allows for tiles that are drawn shortly after the scroll.
    await expect.poll(() => Promise.all([hasTileAt(90), hasTileAt(280)])).toEqual([true, true]);
  });
});

it.each(['tiles', 'cards'])(
  'in a feed of %s, the same post stays visible when the phone is rotated',
  async (layout) => {
    const { page } = await signedInPhone();
    const { hot, changeLayout } = await openFeeds(page);
    if (layout === 'cards') await changeLayout();
    await scrollTo(hot, 2000);
    await expectSameRowAfterRotation(page, hot, 'article');
  },
);

it('scrolling to the end of a feed loads more posts, both in the tile and the card layout', async () => {
  const { page } = await signedInPhone();
  const { hot, changeLayout } = await openFeeds(page);
  const heightBelow = () => hot.evaluate((feed) => feed.scrollHeight - feed.clientHeight - feed.scrollTop);
  // The names only label a failure. The layout itself changes at the end of each round, so the
  // list must start with the layout in which a feed opens.
  for (const layout of ['tiles', 'cards']) {
    await hot.evaluate((feed) => feed.scrollTo(0, feed.scrollHeight));
    await expect.poll(heightBelow, { message: layout }).toBeGreaterThan(100);
    await changeLayout();
  }
});

it('after a restart, the Hot feed opens at its top, where the newly loaded posts are', async () => {
  const { page } = await signedInPhone();
  const { hot } = await openFeeds(page);
  const firstPost = () => hot.getByRole('article').first().getAttribute('data-testid');
  const lastVisit = await firstPost();
  await page.reload();
  await openFeeds(page);
  await expect.poll(firstPost).not.toBe(lastVisit);
  // A position of 0 shows that the new posts are really in view, and weren't added out of sight
  // above the old first post.
  expect(await scrollTopOf(hot)).toBe(0);
});

it('the visible post stays in place when the feed reloads after hours in the background', async () => {
  // The posts are created at the same time, so their order in the feed isn't fixed. `Promise.all`
  // keeps the order of the results, though, so `posts[0]` is the first text in the list.
  const posts = await Promise.all(['雨', '风', '雪', '雾', '霜'].map((content) => newPost(content)));
  const { page } = await signedInPhone({}, await newUser());
  const { hot, changeLayout } = await openFeeds(page);
  await changeLayout();
  // Users who aren't members see an ad after every fourth post, so there is one among these posts.
  const visibleCard = await scrollToPost(hot, `list_post_${posts[0]!.postId}`);
  await hot.evaluate((feed) => feed.scrollBy(0, 150));
  // Published after the feed has loaded, so it can only appear through the reload.
  const { postId } = await newPost('昨夜雨声很大');
  const cardTopBefore = await topOf(visibleCard);
  const scrollTopBefore = await scrollTopOf(hot);

  // The network has to be gone before the app returns to the foreground, so that its first attempt
  // to reload fails.
  await page.context().setOffline(true);
  await returnAfterHours(page);
  // Let the first request fail. The app repeats it when the network returns.
  await page.waitForTimeout(1500);
  await page.context().setOffline(false);
  // A growing scroll position is the sign that posts were inserted above and compensated for. If
  // they add 300 pixels, the position goes from 900 to 1200 while the card stays where it was on
  // the screen.
  await expect.poll(() => scrollTopOf(hot), longTimeout).toBeGreaterThan(scrollTopBefore + 10);
  // Allow for rounding, because browsers round scroll positions to whole pixels.
  await expect.poll(() => topOf(visibleCard)).toBeCloseTo(cardTopBefore, -1);
  await scrollTo(hot, 0);
  await expectVisible(hot.getByTestId(`list_post_${postId}`).getByRole('button', { name: zh.like }));
});

it('a feed keeps its scroll position when the user swipes to the other feed and back', async () => {
  const { page } = await signedInPhone();
  const { hot, follow } = await openFeeds(page);
  await drag(page, [200, 600], [200, 300], { restMs: 150 });
  await expect.poll(() => scrollTopOf(hot)).toBeGreaterThan(200);
  // The drag covers 300 pixels, but the feed may scroll by a little less, so the comparison uses
  // the position that was actually reached.
  const scrollTopBefore = await scrollTopOf(hot);
  await drag(page, [330, 400], [60, 400]);
  await expectVisible(follow);
  await drag(page, [60, 400], [330, 400]);
  await expectVisible(hot);
  expect(await scrollTopOf(hot)).toBe(scrollTopBefore);
});

it('swiping to the Follow feed selects its tab in a browser without `scrollend` events', async () => {
  const { page, restart } = await signedInPhone();
  // An init script runs before the page's own scripts, but only from the next load on. That is why
  // the restart has to follow.
  await page.addInitScript(() => {
    // Makes a check such as `'onscrollend' in window` report that the event isn't supported.
    Reflect.deleteProperty(window, 'onscrollend');
    // Stops only the events that the browser itself sends. Those dispatched by a script have
    // `isTrusted` set to false and still get through, so a replacement for the event would keep
    // working.
    const ignoreBrowserEvent = (event: Event) => event.isTrusted && event.stopImmediatePropagation();
    window.addEventListener('scrollend', ignoreBrowserEvent, { capture: true });
  });
  await restart();
  await openFeeds(page);
  await drag(page, [330, 400], [60, 400]);
  await page.getByRole('tab', { name: zh.follow, selected: true }).waitFor();
});

it('a tap on the Hot tab shows the Hot feed, even while the Follow feed is sliding in', async () => {
  const { page } = await signedInPhone();
  const { hot } = await openFeeds(page);
  // Not awaited here, because the promise resolves only after the tap on the Follow tab further
  // down. Awaiting it at once would block the test forever.
  const isTapped = page.getByRole('tab', { name: zh.hotPosts }).evaluate(
    (tab: HTMLElement) =>
      new Promise<void>((resolve) => {
        const tapFirstTab = () => {
          tab.click();
          resolve();
        };
        // Capturing on the window puts this ahead of listeners on the elements inside the page, so
        // the click comes before they learn that the scrolling has ended. With `once`, the scroll
        // back to the Hot feed doesn't trigger a second click.
        window.addEventListener('scrollend', tapFirstTab, { capture: true, once: true });
      }),
  );
  await page.getByRole('tab', { name: zh.follow }).tap();
  await isTapped;
  await expectVisible(hot.getByRole('article').first());
});

/** Creates a user who follows two authors. The authors publish 14 posts in turn. */
async function newReaderOfTwoAuthors() {
  const reader = await newUser();
  const authors = await Promise.all(['阿泽', '南风'].map((nickname) => newUser({ nickname })));
  for (const author of authors) await control('follow', { from: reader.userId, to: author.userId });
  const posts = createClient(Post, gateway());
  for (let number = 1; number <= 14; number++) {
    // Odd numbers go to the second author and even ones to the first, so posts 7 and 8 have
    // different authors.
    const { token } = authors[number % 2]!;
    // The sentence is repeated 0, 6 or 12 times, which gives cards of different heights: 6 times
    // for post 7, 12 times for post 8 and not at all for post 9.
    const content = `第${number}篇。${'今天走了很远的路，'.repeat((number % 3) * 6)}`;
    const { postId } = await posts.publish({ content }, { headers: { Authorization: `Bearer ${token}` } });
    await control('review', { kind: 'post', id: postId });
  }
  return reader;
}

it('the visible post doesn’t move when the posts of a blocked author disappear', async () => {
  const { page } = await signedInPhone({}, await newReaderOfTwoAuthors());
  await page.getByTestId('tab_post').tap();
  await page.getByRole('tab', { name: zh.follow }).tap();
  const feed = page.getByTestId('follow');
  // The characters around the number make the match exact: the text for 4 doesn't occur in the one
  // for 14.
  const card = (number: number) => feed.getByRole('article').filter({ hasText: `第${number}篇` });
  const visibleCard = card(8);
  const blockedCard = card(7);
  // Moves on by 200 pixels and reports whether post 8 is in the page yet. The poll repeats this
  // until the card exists.
  const findOrScroll = async () => {
    await feed.evaluate((list) => list.scrollBy(0, 200));
    return visibleCard.count();
  };
  await expect.poll(findOrScroll).toBe(1);
  // Posts 7 and 9 on either side of this card are by the author who gets blocked. Whichever way
  // the feed is sorted, content above the card disappears, and an uncorrected scroll position
  // would make the card jump.
  await visibleCard.evaluate((element) => element.scrollIntoView());
  const cardTopBefore = await topOf(visibleCard);

  await blockedCard.getByRole('button', { name: zh.avatar }).tap();
  const profile = page.getByTestId('user_home');
  await profile.getByRole('button', { name: zh.more }).tap();
  await page.getByTestId('share_sheet').getByText(zh.block).tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: zh.confirm }).tap();
  await profile.getByText(zh.youBlockedHim).waitFor();
  await page.goBack();
  await profile.waitFor({ state: 'detached' });
  // The position is compared only after the blocked post has gone, since before that nothing could
  // have moved.
  await expect.poll(() => blockedCard.count()).toBe(0);
  expect(Math.round(await topOf(visibleCard))).toBe(Math.round(cardTopBefore));
});
