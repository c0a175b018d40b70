/*
 * Checks the Me page and the pages opened from it on an emulated phone: the lists of fans and of
 * profile visitors, the collapsing header, and what stays hidden offline. A test first prepares
 * users and relations on the back end with `control`, signs a phone in, and then reaches the page
 * through `openMe`, whose locator the later steps reuse. Delayed or unanswered requests hold back
 * fresh data, so that a test can tell what the app shows from its cache. Tests share no users,
 * because each one creates its own.
 */
import { createClient } from '@connectrpc/connect';
import type { Page } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import zh from '@/app/texts/zh.json';
import { control, fetchControlList, gateway, injectFault, newUser } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { openLink } from './support/openLink';
import { newPost } from './support/posts';
import { returnAfterHours } from './support/returnAfterHours';
import { signedInPhone } from './support/signIn';
import { untilStill } from './support/untilStill';
import { waitForUserPage } from './support/waitForUserPage';

/**
 * Waits for the fans label, so callers get the page once it has rendered. The returned locator is
 * evaluated anew on each use, so it still works after going back or after a restart.
 */
async function openMe(page: Page) {
  await page.getByRole('button', { name: zh.meTab, exact: true }).tap();
  const me = page.getByTestId('me_main');
  await me.getByText(zh.fans).waitFor();
  return me;
}

it('the list of fans updates after a follow, an unfollow and a block', async () => {
  const account = await newUser({ nickname: '小满' });
  const fan = await newUser({ nickname: '南风' });
  await control('follow', { from: fan.userId, to: account.userId });
  const { page, screenshot } = await signedInPhone({}, account);
  const me = await openMe(page);
  // The button's name contains the number of fans, so this tap also checks that the count is 1.
  await me.getByRole('button', { name: `1 ${zh.fans}` }).tap();
  const friends = page.getByTestId('friend_list');
  const row = friends.getByTestId('friend').filter({ hasText: '南风' });
  await row.getByText(zh.followBack).tap();
  await row.getByText(zh.mutualFollow).waitFor();

  await row.getByRole('button', { name: '南风' }).tap();
  const home = await waitForUserPage(page);
  await home.getByTestId('follow').getByText(zh.mutualFollow).tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: zh.confirm }).tap();
  // Needs `exact`, because a substring match would also accept a longer label that contains this
  // text.
  await home.getByTestId('follow').getByText(zh.follow, { exact: true }).waitFor();
  await page.goBack();
  // The fan still follows the account, so the row has to fall back from mutual to one-sided
  // instead of disappearing.
  await row.getByText(zh.followBack).waitFor();
  await screenshot('friends');

  await row.getByRole('button', { name: '南风' }).tap();
  await home.getByRole('button', { name: zh.more }).tap();
  await page.getByTestId('share_sheet').getByText(zh.block).tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: zh.confirm }).tap();
  await home.getByText(zh.youBlockedHim).waitFor();
  await page.goBack();
  // Blocking removes the only fan, so the list has to show its empty text, and the count on the Me
  // page has to drop from 1 to 0.
  await friends.getByText(zh.noFans).waitFor();
  await page.goBack();
  await me.getByRole('button', { name: `0 ${zh.fans}` }).waitFor();
});

it('the user can scroll to the last fan, even if the list first shows cached fans', async () => {
  const account = await newUser();
  // An entry starts with the user's ID, followed by a space and the name. `parseInt` reads the
  // leading digits, and `split(' ')[1]` further down takes the name.
  const fans: string[] = (await fetchControlList('people')).slice(0, 45);
  // The fans follow one after the other, which makes `fans[0]` the oldest follower. The check at
  // the end of the list relies on this order.
  for (const fan of fans) await control('follow', { from: Number.parseInt(fan, 10), to: account.userId });
  const { page } = await signedInPhone({}, account);
  const me = await openMe(page);
  const list = page.getByTestId('friend_list').locator('[data-scroller]').last();
  const end = list.getByText('THE END');
  /** Scrolls to the last loaded row. Resolves to true if the whole list was already loaded. */
  const scrollToEnd = async () => {
    // Has to be read before scrolling. The poll thus ends with one more scroll after the end mark
    // has appeared, and that scroll brings the last row into view.
    const isAtEnd = (await end.count()) === 1;
    await list.evaluate((element) => element.scrollTo(0, element.scrollHeight));
    return isAtEnd;
  };
  // Open the list several times, because a list that stops loading before its end may do so only sometimes.
  for (const visit of [1, 2, 3, 4]) {
    // On the second visit, the cached followers are shown until the delayed response arrives.
    if (visit === 2) await injectFault(account, '/sns.v1.Relation/GetFollower', { delay: 1500 });
    await me.getByRole('button', { name: `45 ${zh.fans}` }).tap();
    await list.getByTestId('friend').first().waitFor();
    // A single scroll reaches only the rows loaded so far, so the poll repeats it until the end
    // mark was already there.
    await expect.poll(scrollToEnd, { timeout: 10_000 }).toBe(true);
    await expectVisible(list.getByRole('button', { name: fans[0]!.split(' ')[1]! }).first());
    await page.goBack();
  }
});

describe('the list of fans', () => {
  // Leaves a test two seconds to scroll among the cached rows before the response replaces them.
  const SLOW_RESPONSE = { delay: 2000 };
  const fanCount = 30;

  /** Opens the Me page of a user whose 30 followers are already cached on the phone. */
  async function startWithCachedFans() {
    const account = await newUser();
    const people = (await fetchControlList('people')).map((person: string) => Number.parseInt(person, 10));
    // Sends the requests in parallel, so the order of the fans within one call is not fixed. Tests
    // must not rely on who comes first.
    const follow = (ids: number[]) =>
      Promise.all(ids.map((from) => control('follow', { from, to: account.userId })));
    await follow(people.slice(0, fanCount));
    const { page } = await signedInPhone({}, account);
    const me = await openMe(page);
    const list = page.getByTestId('friend_list').locator('[data-scroller]').last();
    const rows = list.getByTestId('friend');
    // Matches the button without a number, because the tests change the count. The first row may
    // come from the cache, so this doesn't prove that the response has arrived.
    const openFans = async () => {
      await me.getByRole('button', { name: zh.fans }).tap();
      await rows.first().waitFor();
    };
    // The first visit fills the cache. The rows must be gone before a test continues, or the next
    // `openFans` could be satisfied by rows of the page that is just closing.
    await openFans();
    await page.goBack();
    await rows.first().waitFor({ state: 'detached' });

    const relation = createClient(Relation, gateway());
    const headers = { Authorization: `Bearer ${account.token}` };
    return {
      page,
      list,
      rows,
      openFans,
      scrollTop: () => list.evaluate((element) => element.scrollTop),
      delayNextResponse: () => injectFault(account, '/sns.v1.Relation/GetFollower', SLOW_RESPONSE),
      addFans: () => follow(people.slice(fanCount, fanCount + 3)),
      // Takes the first entries of the server's current list, not of the cached one, and removes
      // them on behalf of the account. `count` can be 20 at most, the size of the requested page.
      async removeNewestFans(count: number) {
        const { list: fans } = await relation.getFollower({ size: 20 }, { headers });
        for (const { userId } of fans.slice(0, count))
          await relation.unfollowReverse({ sourceId: userId }, { headers });
      },
    };
  }

  it('keeps its scroll position when new fans are added on top', async () => {
    const { list, rows, openFans, scrollTop, delayNextResponse, addFans } = await startWithCachedFans();
    // The fault and the new fans must be in place before the list opens. Otherwise the list could
    // load without a delay, or without a difference to its cache.
    await delayNextResponse();
    await addFans();
    await openFans();
    await list.evaluate((element) => element.scrollTo(0, 200));
    // The first line of the row's text identifies the row later, since its index changes from 4 to
    // 7 when three fans are added above it.
    const [name] = (await rows.nth(4).innerText()).split('\n');
    const rowTop = async () => Math.round((await rows.filter({ hasText: name }).first().boundingBox())!.y);
    const topBefore = await rowTop();
    // The scroll offset grows by the height of the inserted rows if the list compensates for them.
    // This also proves that the response has arrived, without which the comparison of the row's
    // position would mean nothing.
    await expect.poll(scrollTop, { timeout: 10_000 }).toBeGreaterThan(200);
    expect(await rowTop()).toBe(topBefore);
  });

  it('keeps scrolling smoothly when some fans are removed', async () => {
    const { list, openFans, delayNextResponse, removeNewestFans } = await startWithCachedFans();
    await removeNewestFans(3);
    await delayNextResponse();
    await openFans();
    // Runs entirely in the browser, so that one scroll step happens per frame, without a round
    // trip to the test in between.
    const scrolledDistance = await list.evaluate(async (element) => {
      const nextFrame = () => new Promise(requestAnimationFrame);
      element.scrollTo(0, 400);
      // Wait until the response has arrived and moved the list. Then continue to scroll.
      while (element.scrollTop === 400) await nextFrame();
      const start = element.scrollTop;
      // Scrolls 15 times by 60 pixels. A late correction of the position during these frames would
      // make the distance differ from 900.
      for (let frame = 0; frame < 15; frame++) {
        element.scrollBy(0, 60);
        await nextFrame();
      }
      return element.scrollTop - start;
    });
    expect(scrolledDistance).toBe(15 * 60);
  });

  it('keeps its scroll position when the user opens a profile and goes back', async () => {
    const { page, list, openFans, scrollTop, removeNewestFans } = await startWithCachedFans();
    await openFans();
    await list.evaluate((element) => element.scrollTo(0, 600));
    await removeNewestFans(1);
    await returnAfterHours(page);
    // The removed fan was above the visible rows, so an offset below 600 shows that the list has
    // been refreshed. The position to compare with is read only after that, once the page is
    // still.
    await expect.poll(scrollTop).toBeLessThan(600);
    await untilStill(page);
    const positionBefore = await scrollTop();

    // Tap the row in the middle of the list by its position, because `Locator.tap` could scroll the list.
    const { x, y, height } = (await list.boundingBox())!;
    await page.touchscreen.tap(x + 60, y + height / 2);
    const home = page.getByTestId('user_home');
    await home.getByTestId('follow').waitFor();
    await page.goBack();
    // The position is read after the profile has left the page, so that a jump at the end of the
    // transition would be noticed.
    await home.waitFor({ state: 'detached' });
    expect(await scrollTop()).toBe(positionBefore);
  });
});

it('the list of profile visitors shows who came, but hides the names of incognito visitors', async () => {
  const [host, member] = await Promise.all([newUser({ nickname: '小满' }), newUser({ nickname: '阿澈' })]);
  await control('member', { userId: member.userId, months: 1 });
  const [{ page: visitorPage }, { page }] = await Promise.all([
    signedInPhone({}, member),
    signedInPhone({}, host),
  ]);
  // Waits for the host's name before going back, so that the profile has really been shown.
  const visit = async () => {
    await openLink(visitorPage, `quonapp://user?id=${host.userId}`);
    await visitorPage.getByTestId('user_home').getByText('小满').waitFor();
    await visitorPage.goBack();
  };
  const visitors = page.getByTestId('me_visit');
  // Leaves the list of visitors open. The caller has to go back before the next call, because
  // `openMe` starts from the tab bar.
  const readLatestVisitor = async () => {
    await (await openMe(page)).getByText(zh.meVisitors).tap();
    return visitors.getByTestId('visitor').first().innerText();
  };
  await visit();
  expect(await readLatestVisitor()).toContain('阿澈');
  await page.goBack();

  await (await openMe(visitorPage)).getByText(zh.meVisitors).tap();
  const history = visitorPage.getByTestId('me_visit');
  await history.getByRole('tab', { name: zh.visitHistory }).tap();
  await history.getByTestId('visited_user').getByText('小满').waitFor();
  await history.getByRole('switch').tap();
  await visitorPage.goBack();
  await visit();
  // The incognito visit may reach the host's list late. Each attempt therefore opens the list
  // anew, and leaves it again before the text is compared.
  await expect
    .poll(async () => {
      const visitor = await readLatestVisitor();
      await page.goBack();
      return visitor;
    })
    .toMatch(zh.heVisitsIncognito);
});

it('the header of the Me page is either fully expanded or fully collapsed after scrolling', async () => {
  const { page } = await signedInPhone({}, await newUser());
  const me = await openMe(page);
  // Measures where the content starts on the screen, which shows the height that the header
  // currently takes up.
  const contentTop = async () => Math.round((await me.locator('main').boundingBox())!.y);
  const expanded = await contentTop();
  const collapsed = 44;
  const scrollTo = (distance: number) =>
    me.locator('[data-scroller]').evaluate((view, top) => view.scrollTo({ top }), distance);
  // The header settles on the nearer state: after 40 pixels it expands again, after 90 it
  // collapses and the content starts at 44.
  await scrollTo(40);
  await expect.poll(contentTop).toBe(expanded);
  await scrollTo(90);
  await expect.poll(contentTop).toBe(collapsed);
});

it('a tap on the phone’s status bar scrolls the Me page to its top', async () => {
  const { page } = await signedInPhone({}, await newUser());
  const me = await openMe(page);
  const scroller = me.locator('[data-scroller]').first();
  const scrollTop = () => scroller.evaluate((view) => view.scrollTop);
  await scroller.evaluate((view) => view.scrollTo({ top: 90 }));
  // Makes sure that the page has left its top. Otherwise the final check would pass even if the
  // tap did nothing.
  await expect.poll(scrollTop).toBeGreaterThan(0);

  // The browser has no status bar, so the button below it has no height and can't be tapped.
  await page.getByTestId('main').locator('button[aria-hidden="true"]').dispatchEvent('click');
  await expect.poll(scrollTop).toBe(0);
});

it('the Me page doesn’t scroll when the phone is rotated', async () => {
  const { author } = await newPost('说点什么', 18);
  const { page } = await signedInPhone({}, author);
  const me = await openMe(page);
  await me.getByText('说点什么').waitFor();
  const { width, height } = page.viewportSize()!;
  await page.setViewportSize({ width: height, height: width });
  // A scroll caused by the new size could come late, so the offset is read only when the page has
  // come to rest.
  await untilStill(page);
  const scroller = me.locator('[data-scroller]').first();
  expect(await scroller.evaluate((view) => view.scrollTop)).toBe(0);
});

it('a blocked fan and a deleted post stay hidden after a restart without a network', async () => {
  const { author: account } = await newPost('明天见');
  const fan = await newUser({ nickname: '南风' });
  await control('follow', { from: fan.userId, to: account.userId });
  const { page, restart } = await signedInPhone({}, account);
  const me = await openMe(page);
  const confirm = () => page.getByTestId('confirm_dialog').getByRole('button', { name: zh.confirm }).tap();
  await me.getByText('明天见').waitFor();
  await me.getByTestId('me_post').getByRole('button', { name: zh.more }).tap();
  await page.getByText(zh.deletePost).tap();
  await confirm();
  await me.getByText('明天见').waitFor({ state: 'detached' });
  await me.getByRole('button', { name: `1 ${zh.fans}` }).tap();
  await page.getByTestId('friend').getByRole('button', { name: '南风' }).tap();
  const home = page.getByTestId('user_home');
  await home.getByRole('button', { name: zh.more }).tap();
  await page.getByTestId('share_sheet').getByText(zh.block).tap();
  await confirm();
  await home.getByText(zh.youBlockedHim).waitFor();

  // The handler neither answers nor connects to the server, so requests stay without a response.
  // It applies to sockets opened from now on, and so must be installed before the restart.
  await page.routeWebSocket('**/rpc', () => {});
  await restart();
  await openMe(page);
  await me.getByRole('button', { name: zh.fans }).tap();
  const fans = page.getByTestId('friend_list').locator('[data-scroller]').last();
  // `count` doesn't wait, so without the footer a list that hasn't rendered yet would also give 0.
  await fans.getByTestId('list_footer').waitFor();
  expect([await fans.getByText('南风').count(), await me.getByText('明天见').count()]).toEqual([0, 0]);
});
