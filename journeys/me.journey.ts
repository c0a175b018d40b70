import { createClient } from '@connectrpc/connect';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { control, fetchControlList, gateway, injectFault, newUser } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { openLink } from './support/openLink';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';

async function openMe(page: Page) {
  await page.getByRole('button', { name: '我的', exact: true }).tap();
  const me = page.getByTestId('me_main');
  await me.getByText('粉丝').waitFor();
  return me;
}

it('the list of fans updates after a follow, an unfollow and a block', async () => {
  const account = await newUser({ nickname: '小满' });
  const fan = await newUser({ nickname: '南风' });
  await control('follow', { from: fan.userId, to: account.userId });
  const { page, screenshot } = await signedInPhone({}, account);
  const me = await openMe(page);
  await me.getByRole('button', { name: '1 粉丝' }).tap();
  const friends = page.getByTestId('friend_list');
  const row = friends.getByTestId('friend').filter({ hasText: '南风' });
  await row.getByText('回关').tap();
  await row.getByText('互相关注').waitFor();

  await row.getByRole('button', { name: '南风' }).tap();
  const home = page.getByTestId('user_home');
  await home.getByTestId('follow').getByText('互相关注').tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: '确认' }).tap();
  await home.getByTestId('follow').getByText('关注', { exact: true }).waitFor();
  await page.goBack();
  await row.getByText('回关').waitFor();
  await screenshot('friends');

  await row.getByRole('button', { name: '南风' }).tap();
  await home.getByRole('button', { name: '更多' }).tap();
  await page.getByTestId('share_sheet').getByText('拉黑').tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: '确认' }).tap();
  await home.getByText('对方已被你拉黑').waitFor();
  await page.goBack();
  await friends.getByText('暂无粉丝').waitFor();
  await page.goBack();
  await me.getByRole('button', { name: '0 粉丝' }).waitFor();
});

it('the list of fans loads to its end, also if the visit starts with cached fans', async () => {
  const account = await newUser();
  const fans: string[] = (await fetchControlList('people')).slice(0, 45);
  for (const fan of fans) await control('follow', { from: Number.parseInt(fan, 10), to: account.userId });
  const { page } = await signedInPhone({}, account);
  const me = await openMe(page);
  const list = page.getByTestId('friend_list').locator('[data-scroller]').last();
  const end = list.getByText('THE END');
  for (const visit of [1, 2, 3, 4]) {
    if (visit === 2) await injectFault(account, '/sns.v1.Relation/GetFollower', { delay: 1500 });
    await me.getByRole('button', { name: '45 粉丝' }).tap();
    await list.getByTestId('friend').first().waitFor();
    await expect
      .poll(
        async () => {
          const endCount = await end.count();
          // Scrolls to the end of what has loaded by now.
          await list.evaluate((element) => element.scrollTo(0, element.scrollHeight));
          return endCount;
        },
        { timeout: 10_000 },
      )
      .toBe(1);
    await expectVisible(list.getByRole('button', { name: fans[0]!.split(' ')[1]! }).first());
    await page.goBack();
  }
});

it('the list of fans keeps its scroll position when the server’s list replaces the cached one', async () => {
  const account = await newUser();
  const fans = (await fetchControlList('people')).slice(0, 30).map((fan: string) => Number.parseInt(fan, 10));
  const follow = (ids: number[]) =>
    Promise.all(ids.map((from) => control('follow', { from, to: account.userId })));
  await follow(fans.slice(0, 27));
  const { page } = await signedInPhone({}, account);
  const me = await openMe(page);
  const list = page.getByTestId('friend_list').locator('[data-scroller]').last();
  const rows = list.getByTestId('friend');
  await me.getByRole('button', { name: '27 粉丝' }).tap();
  await rows.first().waitFor();
  await page.goBack();

  await injectFault(account, '/sns.v1.Relation/GetFollower', { delay: 2000 });
  await follow(fans.slice(27));
  await me.getByRole('button', { name: /粉丝/ }).tap();
  await rows.first().waitFor();
  await list.evaluate((element) => element.scrollTo(0, 200));
  const visibleRow = rows.filter({ hasText: (await rows.nth(4).innerText()).split('\n')[0] }).first();
  const rowTop = async () => Math.round((await visibleRow.boundingBox())!.y);
  const before = await rowTop();
  const hasListGrown = () => list.evaluate((element) => element.scrollTop > 200);
  await expect.poll(hasListGrown, { timeout: 10_000 }).toBe(true);
  expect(await rowTop()).toBe(before);
  await page.goBack();

  // The update must not interrupt a scroll either.
  await injectFault(account, '/sns.v1.Relation/GetFollower', { delay: 2000 });
  const relation = createClient(Relation, gateway());
  const headers = { Authorization: `Bearer ${account.token}` };
  for (const sourceId of fans.slice(27)) await relation.unfollowReverse({ sourceId }, { headers });
  await me.getByRole('button', { name: /粉丝/ }).tap();
  await rows.first().waitFor();
  const scrolledDistance = await list.evaluate(async (element) => {
    const nextFrame = () => new Promise(requestAnimationFrame);
    element.scrollTo(0, 400);
    while (element.scrollTop === 400) await nextFrame();
    const start = element.scrollTop;
    for (let frame = 0; frame < 15; frame++) {
      element.scrollBy(0, 60);
      await nextFrame();
    }
    return element.scrollTop - start;
  });
  expect(scrolledDistance).toBe(900);

  // After hours in the background, the app updates the list. The list must then stay in place under another page.
  const scrollTop = () => list.evaluate((element) => element.scrollTop);
  const positionBefore = await scrollTop();
  const [newest] = (await relation.getFollower({ size: 20 }, { headers })).list;
  await relation.unfollowReverse({ sourceId: newest!.userId }, { headers });
  await page.evaluate(() => {
    document.dispatchEvent(new Event('freeze'));
    const { now } = Date;
    Date.now = () => now() + 8 * 60 * 60_000;
    document.dispatchEvent(new Event('resume'));
  });
  await expect.poll(scrollTop).toBeLessThan(positionBefore);
  const positionAfter = await scrollTop();

  const person = rows.nth(8).getByRole('button').first();
  // The list ignores taps for a moment after its rows have moved. Playwright would scroll it to try again.
  await expectVisible(person);
  await person.tap();
  const home = page.getByTestId('user_home');
  await home.getByTestId('follow').waitFor();
  await page.goBack();
  await home.waitFor({ state: 'detached' });
  expect(await scrollTop()).toBe(positionAfter);
});

it('a visit appears in the host’s list of visitors, without a name if the visitor is incognito', async () => {
  const [host, member] = await Promise.all([newUser({ nickname: '小满' }), newUser({ nickname: '阿澈' })]);
  await control('member', { userId: member.userId, months: 1 });
  const [{ page: visitorPage }, { page }] = await Promise.all([
    signedInPhone({}, member),
    signedInPhone({}, host),
  ]);
  const visit = async () => {
    await openLink(visitorPage, `quonapp://user?id=${host.userId}`);
    await visitorPage.getByTestId('user_home').getByText('小满').waitFor();
    await visitorPage.goBack();
  };
  const visitors = page.getByTestId('me_visit');
  const readLatestVisitor = async () => {
    await (await openMe(page)).getByText('访客').tap();
    return visitors.getByTestId('visitor').first().innerText();
  };
  await visit();
  expect(await readLatestVisitor()).toContain('阿澈');
  await page.goBack();

  await (await openMe(visitorPage)).getByText('访客').tap();
  const history = visitorPage.getByTestId('me_visit');
  await history.getByRole('tab', { name: '查看' }).tap();
  await history.getByTestId('visited_user').getByText('小满').waitFor();
  await history.getByRole('switch').tap();
  await visitorPage.goBack();
  await visit();
  await expect
    .poll(async () => {
      const visitor = await readLatestVisitor();
      await page.goBack();
      return visitor;
    })
    .toMatch(/对方已开启无痕访问/);
});

it('the header of the Me page collapses completely or not at all', async () => {
  const { page } = await signedInPhone({}, await newUser());
  const me = await openMe(page);
  const contentTop = async () => Math.round((await me.locator('main').boundingBox())!.y);
  const expanded = await contentTop();
  const barHeight = 44;
  for (const [distance, expected] of [
    [40, expanded],
    [90, barHeight],
  ] as const) {
    await me.locator('[data-scroller]').evaluate((view, top) => view.scrollTo({ top }), distance);
    await expect.poll(contentTop).toBe(expected);
  }
});

it('the Me page stays scrolled to its top when the phone is rotated', async () => {
  const { author } = await newPost('说点什么', 18);
  const { page } = await signedInPhone({}, author);
  const me = await openMe(page);
  await me.getByText('说点什么').waitFor();
  const { width, height } = page.viewportSize()!;
  await page.setViewportSize({ width: height, height: width });
  await page.waitForTimeout(500);
  expect(
    await me
      .locator('[data-scroller]')
      .first()
      .evaluate((view) => view.scrollTop),
  ).toBe(0);
});

it('a blocked fan and a deleted post stay hidden after a restart without a network', async () => {
  const { author: account } = await newPost('明天见');
  const fan = await newUser({ nickname: '南风' });
  await control('follow', { from: fan.userId, to: account.userId });
  const { page, restart } = await signedInPhone({}, account);
  const me = await openMe(page);
  const confirm = () => page.getByTestId('confirm_dialog').getByRole('button', { name: '确认' }).tap();
  await me.getByText('明天见').waitFor();
  await me.getByTestId('me_post').getByRole('button', { name: '更多' }).tap();
  await page.getByText('删除动态').tap();
  await confirm();
  await me.getByText('明天见').waitFor({ state: 'detached' });
  await me.getByRole('button', { name: '1 粉丝' }).tap();
  await page.getByTestId('friend').getByRole('button', { name: '南风' }).tap();
  const home = page.getByTestId('user_home');
  await home.getByRole('button', { name: '更多' }).tap();
  await page.getByTestId('share_sheet').getByText('拉黑').tap();
  await confirm();
  await home.getByText('对方已被你拉黑').waitFor();

  await page.routeWebSocket('**/rpc', () => {});
  await restart();
  await openMe(page);
  await me.getByRole('button', { name: '粉丝' }).tap();
  const fans = page.getByTestId('friend_list').locator('[data-scroller]').last();
  await fans.getByTestId('list_footer').waitFor();
  expect([await fans.getByText('南风').count(), await me.getByText('明天见').count()]).toEqual([0, 0]);
});
