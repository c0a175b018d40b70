import { createClient } from '@connectrpc/connect';
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { control, gateway, newUser } from './support/backEnd';
import { drag } from './support/drag';
import { expectSameRowAfterRotation } from './support/expectSameRowAfterRotation';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { newPost, scrollToPost } from './support/posts';
import { signedInPhone } from './support/signIn';

async function openFeeds(page: Page) {
  await page.getByTestId('tab_post').tap();
  const [hot, follow] = [page.getByTestId('public'), page.getByTestId('follow')];
  const select = (name: string, feed: Locator) => async () => {
    await page.getByRole('tab', { name }).tap();
    await expect.poll(async () => (await feed.boundingBox())?.x, { timeout: 10_000 }).toBe(0);
  };
  await hot.getByRole('article').first().waitFor();
  return {
    hot,
    follow,
    showHot: select('热门', hot),
    showFollow: select('关注', follow),
    changeLayout: () => page.getByRole('button', { name: /视图/ }).tap(),
  };
}

it('liking a post and removing the like on its page updates the post in both feeds', async () => {
  const { postId } = await newPost('雨停了，去江边走走');
  const { page } = await signedInPhone({}, await newUser());
  const { hot, follow, showHot, showFollow, changeLayout } = await openFeeds(page);
  await changeLayout();
  const card = await scrollToPost(hot, `list_post_${postId}`);
  await card.getByRole('button', { name: '关注' }).tap();
  await card.getByRole('button', { name: '关注' }).waitFor({ state: 'detached' });
  await card.getByRole('button', { name: '点赞' }).tap();

  await showFollow();
  const liked = follow.getByTestId(`list_post_${postId}`).getByRole('button', { pressed: true });
  await expectVisible(liked);
  expect(await liked.innerText()).toBe('1');
  // In the feed, tapping the heart of a liked post opens the post, where the like can be removed.
  await liked.tap();
  await page.getByTestId('bottom').getByRole('button', { pressed: true }).tap();
  await page.goBack();
  await liked.waitFor({ state: 'detached' });
  await showHot();
  await expectVisible(card.getByRole('button', { name: '点赞' }));
});

it('a long press on a tile likes the post without opening it, but a scroll gesture doesn’t like it', async () => {
  const { postId } = await newPost('按住就是喜欢');
  const { page } = await signedInPhone();
  const { hot } = await openFeeds(page);
  const tile = await scrollToPost(hot, `fall_post_${postId}`);
  const isLiked = () => tile.getByRole('button', { name: '点赞' }).getAttribute('aria-pressed');
  const { x, y } = (await tile.boundingBox())!;
  await drag(page, [x + 50, y + 150], [x + 50, y + 100], { holdMs: 100, restMs: 600 });
  expect(await isLiked()).toBe('false');
  await drag(page, [x + 50, y + 100], [x + 50, y + 100], { holdMs: 700 });
  expect(await isLiked()).toBe('true');
  await expectVisible(tile);
});

it('liking a post that its author has just hidden shows the reason and removes the post from the feed', async () => {
  const { postId, hide } = await newPost('这条马上就藏起来');
  const { page } = await signedInPhone({}, await newUser());
  const { hot } = await openFeeds(page);
  const like = (await scrollToPost(hot, `fall_post_${postId}`)).getByRole('button', { name: '点赞' });
  await hide();
  await like.tap();
  expect(await like.getAttribute('aria-pressed')).toBe('true');
  await page.getByText('该动态已删除或不可见').waitFor();
  await like.waitFor({ state: 'detached' });
});

it('deleting a post removes it and its forwards from both feeds', async () => {
  const { author, postId } = await newPost('写错了两个字');
  const friend = await newUser({ nickname: '阿泽' });
  const as = ({ token }: { token: string }) => ({ headers: { Authorization: `Bearer ${token}` } });
  const forward = await createClient(Post, gateway()).forward({ originalPostId: postId }, as(friend));
  await createClient(Relation, gateway()).follow({ sourceId: friend.userId }, as(author));

  const { page } = await signedInPhone({}, author);
  const { hot, follow, showHot, showFollow, changeLayout } = await openFeeds(page);
  await changeLayout();
  await showFollow();
  const forwarded = follow.getByTestId(`list_post_${forward.postId}`);
  await forwarded.getByText('写错了两个字').waitFor();
  await expectVisible(forwarded);
  await showHot();
  const card = hot.getByTestId(`list_post_${postId}`);
  await card.getByRole('button').last().tap();
  await page.getByTestId('action_sheet').getByText('删除动态').tap();
  await page.getByTestId('confirm_dialog').getByRole('button').last().tap();
  await card.waitFor({ state: 'detached' });
  await showFollow();
  await expectVisible(follow.getByText('暂无关注内容'));
  expect(await forwarded.count()).toBe(0);
});

it('without a network, an empty feed offers a retry, a loaded one keeps its posts, and both load when it returns', async () => {
  const { page, errors } = await signedInPhone();
  const { hot, follow, showHot, showFollow } = await openFeeds(page);
  await page.context().setOffline(true);
  await showFollow();
  await follow.getByRole('button', { name: '重试' }).waitFor();
  await showHot();
  await expectVisible(hot.getByRole('article').first());
  await showFollow();
  await page.context().setOffline(false);
  await follow.getByRole('article').first().waitFor();
  // The browser reports the requests that failed without a network.
  errors.length = 0;
});

it('a feed that failed to load is requested again when the user returns to its tab', async () => {
  const { page, errors, restart } = await signedInPhone();
  let isDown = true;
  await page.routeWebSocket(/\/rpc/, (socket) => {
    if (isDown) socket.close();
    else socket.connectToServer();
  });
  await restart();
  await page.getByTestId('tab_post').tap();
  const hot = page.getByTestId('public');
  await hot.getByRole('button', { name: '重试' }).waitFor();
  await page.getByTestId('tab_me').tap();
  await hot.waitFor({ state: 'hidden' });
  isDown = false;
  await page.getByTestId('tab_post').tap();
  await hot.getByRole('article').first().waitFor({ timeout: 3000 });
  // The browser reports the requests that failed.
  errors.length = 0;
});

it('the next page and the pictures that failed without a network load by themselves when it returns', async () => {
  const { page, errors } = await signedInPhone();
  const { hot } = await openFeeds(page);
  await page.context().setOffline(true);
  const failed = hot.getByTestId('list_footer').getByText('加载失败');
  const scrollToEnd = () => hot.evaluate((feed) => feed.scrollTo(0, feed.scrollHeight));
  await expect.poll(() => scrollToEnd().then(() => failed.isVisible()), longTimeout).toBe(true);
  const missing = hot.locator('img[src*="image_broken"]');
  await missing.first().waitFor();
  // The phone is online again, but the first requests still fail.
  await page.route('**/fetch?*', (request) => request.fulfill({ status: 502 }));
  await page.context().setOffline(false);
  await failed.waitFor({ state: 'detached' });
  await page.unroute('**/fetch?*');
  await expect.poll(() => missing.count(), longTimeout).toBe(0);
  // The browser reports the requests that failed without a network.
  errors.length = 0;
});

it('tiles fill the whole screen after a change of the layout, a visit to a post and a rotation', async () => {
  const { postId } = await newPost('My grandmother’s sauce takes five hours. Her patience takes longer.');
  const { page } = await signedInPhone();
  const { hot, changeLayout } = await openFeeds(page);
  await changeLayout();
  await scrollToPost(hot, `list_post_${postId}`);
  await changeLayout();
  const tile = await scrollToPost(hot, `fall_post_${postId}`);
  const text = tile.getByText(/^My grandmother/);
  expect(await text.evaluate((words) => words.scrollHeight - words.clientHeight)).toBe(0);
  await tile.getByRole('button').first().tap();
  await hot.waitFor({ state: 'hidden' });
  await page.goBack();
  await page.getByTestId('post_image').waitFor({ state: 'detached' });
  await hot.evaluate((feed) => feed.scrollTo(0, 2000));
  const tileIn = (x: number) =>
    page.evaluate((left) => document.elementFromPoint(left, 400)?.closest('article') !== null, x);
  await expect.poll(() => Promise.all([tileIn(90), tileIn(280)])).toEqual([true, true]);
  await expectSameRowAfterRotation(page, hot, 'article');
  await changeLayout();
  await hot.evaluate((feed) => feed.scrollTo(0, 2000));
  await expectSameRowAfterRotation(page, hot, 'article');
});

it('the next page of a feed is added below the visible posts, both as tiles and as cards', async () => {
  const { page } = await signedInPhone();
  const { hot, changeLayout } = await openFeeds(page);
  const heightBelow = () => hot.evaluate((feed) => feed.scrollHeight - feed.clientHeight - feed.scrollTop);
  for (const layout of ['tiles', 'cards']) {
    await hot.evaluate((feed) => feed.scrollTo(0, feed.scrollHeight));
    await expect.poll(heightBelow, { message: layout }).toBeGreaterThan(1000);
    await changeLayout();
  }
});

it('after hours in the background, new posts are added above the visible one as soon as there is a network', async () => {
  const posts = await Promise.all(['雨', '风', '雪', '雾', '霜'].map((content) => newPost(content)));
  const { page, errors } = await signedInPhone({}, await newUser());
  const { hot, changeLayout } = await openFeeds(page);
  await changeLayout();
  // Users who aren't members see an ad after every fourth post, so there is one among these posts.
  const reading = await scrollToPost(hot, `list_post_${posts[0]!.postId}`);
  await hot.evaluate((feed) => feed.scrollBy(0, 150));
  const { postId } = await newPost('昨夜雨声很大');
  const cardTop = async () => (await reading.boundingBox())!.y;
  const cardTopBefore = await cardTop();
  const scrollTop = () => hot.evaluate((feed) => feed.scrollTop);
  const scrollTopBefore = await scrollTop();
  await page.context().setOffline(true);
  await page.evaluate(() => {
    document.dispatchEvent(new Event('freeze'));
    const { now } = Date;
    Date.now = () => now() + 8 * 60 * 60_000;
    document.dispatchEvent(new Event('resume'));
  });
  // Let the first request fail.
  await page.waitForTimeout(1500);
  await page.context().setOffline(false);
  await expect.poll(scrollTop, longTimeout).toBeGreaterThan(scrollTopBefore + 10);
  // Browsers round scroll positions to whole pixels.
  await expect.poll(cardTop).toBeCloseTo(cardTopBefore, -1);
  await hot.evaluate((feed) => feed.scrollTo(0, 0));
  await expectVisible(hot.getByTestId(`list_post_${postId}`).getByRole('button', { name: '点赞' }));
  errors.length = 0;
});

it('swiping to the other feed and back keeps the scroll position of the first one', async () => {
  const { page } = await signedInPhone();
  const { hot, follow } = await openFeeds(page);
  await drag(page, [200, 600], [200, 300], { restMs: 150 });
  const scrollTop = () => hot.evaluate((feed) => feed.scrollTop);
  await expect.poll(scrollTop).toBeGreaterThan(200);
  const scrollTopBefore = await scrollTop();
  await drag(page, [330, 400], [60, 400]);
  await expectVisible(follow);
  await drag(page, [60, 400], [330, 400]);
  await expectVisible(hot);
  expect(await scrollTop()).toBe(scrollTopBefore);
});

it('tapping the first tab at the moment when the second feed has slid in returns to the first feed', async () => {
  const { page } = await signedInPhone();
  const { hot } = await openFeeds(page);
  const isTapped = page.getByRole('tab', { name: '热门' }).evaluate(
    (tab: HTMLElement) =>
      new Promise<void>((resolve) => {
        const returnToTab = () => {
          tab.click();
          resolve();
        };
        window.addEventListener('scrollend', returnToTab, { capture: true, once: true });
      }),
  );
  await page.getByRole('tab', { name: '关注' }).tap();
  await isTapped;
  await expectVisible(hot.getByRole('article').first());
});

it('blocking an author removes their posts from the feed, and the visible post of another author doesn’t move', async () => {
  const reader = await newUser();
  const authors = await Promise.all(['阿泽', '南风'].map((nickname) => newUser({ nickname })));
  const posts = createClient(Post, gateway());
  for (let number = 1; number <= 14; number++) {
    const { userId, token } = authors[number % 2]!;
    const content = `第${number}篇。${'今天走了很远的路，'.repeat((number % 3) * 6)}`;
    const { postId } = await posts.publish({ content }, { headers: { Authorization: `Bearer ${token}` } });
    await control('review', { kind: 'post', id: postId });
    if (number < 3) await control('follow', { from: reader.userId, to: userId });
  }
  const { page } = await signedInPhone({}, reader);
  await page.getByTestId('tab_post').tap();
  await page.getByRole('tab', { name: '关注' }).tap();
  const feed = page.getByTestId('follow');
  const card = (number: number) => feed.getByRole('article').filter({ hasText: `第${number}篇` });
  const visibleCard = card(8);
  await expect
    .poll(async () => {
      await feed.evaluate((list) => list.scrollBy(0, 200));
      return visibleCard.count();
    })
    .toBe(1);
  await visibleCard.evaluate((element) => element.scrollIntoView());
  const cardTop = async () => Math.round((await visibleCard.boundingBox())!.y);
  const cardTopBefore = await cardTop();
  await card(7).getByRole('button', { name: '头像' }).tap();
  const home = page.getByTestId('user_home');
  await home.getByRole('button', { name: '更多' }).tap();
  await page.getByTestId('share_sheet').getByText('拉黑').tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: '确认' }).tap();
  await home.getByText('对方已被你拉黑').waitFor();
  await page.goBack();
  await home.waitFor({ state: 'detached' });
  await expect.poll(() => card(7).count()).toBe(0);
  expect(await cardTop()).toBe(cardTopBefore);
});
