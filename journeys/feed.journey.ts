/*
 * Plays a user's taps and drags on the feeds of posts in a running app, and checks what the Hot
 * and Follow feeds show afterwards. Where a test needs a particular post, it creates or finds it
 * through the back-end helpers before the phone opens the feeds, because a feed that is already
 * loaded wouldn't contain it. `openFeeds` then returns a locator for each feed and the functions
 * that switch between feeds and layouts. Feeds open as tiles, whose test IDs start with
 * `fall_post_`; after `changeLayout` the same posts are cards with `list_post_` IDs. Tests of
 * failures cut the network or intercept requests first, and lift the fault only when the failure
 * is visible.
 */
import { createClient } from '@connectrpc/connect';
import { describe, expect, it } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import zh from '@/app/texts/zh.json';
import { gateway, newUser } from './support/backEnd';
import { drag } from './support/drag';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { openFeeds } from './support/openFeeds';
import { openLink } from './support/openLink';
import { fetchOwnPosts, findPostWithPhotos, newPost, scrollToPost } from './support/posts';
import { signedInPhone } from './support/signIn';
import { waitForPrefetch } from './support/waitForPrefetch';

it('liking or unliking a post updates both the Hot feed and the Follow feed', async () => {
  const { postId } = await newPost('雨停了，去江边走走');
  // A new user has neither followed the author nor liked the post, so the Follow button is there
  // to tap and the count of 1 below can only be this user's like.
  const { page } = await signedInPhone({}, await newUser());
  const { hot, follow, showHot, showFollow, changeLayout } = await openFeeds(page);
  await changeLayout();
  const card = await scrollToPost(hot, `list_post_${postId}`);
  await card.getByRole('button', { name: zh.follow }).tap();
  // The Follow feed is opened only after the button is gone, because it shows the post only if the
  // author is being followed.
  await card.getByRole('button', { name: zh.follow }).waitFor({ state: 'detached' });
  await card.getByRole('button', { name: zh.like }).tap();

  await showFollow();
  // This matches by pressed state, and locators are evaluated anew at each use. So waiting for
  // `detached` below succeeds as soon as the heart is no longer pressed, although the button
  // itself remains.
  const liked = follow.getByTestId(`list_post_${postId}`).getByRole('button', { pressed: true });
  await expectVisible(liked);
  expect(await liked.innerText()).toBe('1');
  // In the feed, tapping the heart of a liked post opens the post, where the like can be removed.
  await liked.tap();
  await page.getByTestId('bottom').getByRole('button', { pressed: true }).tap();
  await page.goBack();
  await liked.waitFor({ state: 'detached' });
  await showHot();
  await expectVisible(card.getByRole('button', { name: zh.like }));
});

it('a long press on a post in the feed likes the post, but scrolling doesn’t', async () => {
  const { postId } = await newPost('按住就是喜欢');
  const { page } = await signedInPhone();
  const { hot } = await openFeeds(page);
  const tile = await scrollToPost(hot, `fall_post_${postId}`);
  // Returns the attribute's text, so the results to compare with are the strings 'true' and
  // 'false'.
  const isLiked = () => tile.getByRole('button', { name: zh.like }).getAttribute('aria-pressed');
  const { x, y } = (await tile.boundingBox())!;
  // The finger moves 50 pixels up. Its hold of 100 ms and rest of 600 ms add up to the 700 ms of
  // the long press below, so a timer that ignored movement would wrongly like the post here.
  await drag(page, [x + 50, y + 150], [x + 50, y + 100], { holdMs: 100, restMs: 600 });
  expect(await isLiked()).toBe('false');
  // Start and end are the same point, so this touch has no movement. If the feed followed the
  // first drag by 50 pixels, the point lies at about 150 pixels below the top of the tile, where
  // that drag began.
  await drag(page, [x + 50, y + 100], [x + 50, y + 100], { holdMs: 700 });
  expect(await isLiked()).toBe('true');
  await expectVisible(tile);
});

it('liking a post that was made private removes the post from the feed, with an explanation', async () => {
  const { postId, hide } = await newPost('这条马上就藏起来');
  const { page } = await signedInPhone({}, await newUser());
  const { hot } = await openFeeds(page);
  const tile = await scrollToPost(hot, `fall_post_${postId}`);
  const like = tile.getByRole('button', { name: zh.like });
  // The post is hidden only when its tile is already on the screen. Hidden earlier, it would be
  // missing from the feed and there would be nothing to tap.
  await hide();
  await like.tap();
  // Read once, without polling: the heart has to be pressed right after the tap, before the
  // explanation appears and the tile goes away.
  expect(await like.getAttribute('aria-pressed')).toBe('true');
  const postIsUnavailable = '该动态已删除或不可见';
  await page.getByText(postIsUnavailable).waitFor();
  await like.waitFor({ state: 'detached' });
});

it('deleting a post removes the post and its reposts from the Hot and Follow feeds', async () => {
  const { author, postId } = await newPost('写错了两个字');
  const friend = await newUser({ nickname: '阿泽' });
  // Builds the call options that make a gateway request run as the given user, so that the friend
  // can repost and the author can follow.
  const as = ({ token }: { token: string }) => ({ headers: { Authorization: `Bearer ${token}` } });
  const forward = await createClient(Post, gateway()).forward({ originalPostId: postId }, as(friend));
  // The author follows the friend, which brings the repost into the author's own Follow feed. It
  // is the only post there, so deleting the original must leave that feed empty.
  await createClient(Relation, gateway()).follow({ sourceId: friend.userId }, as(author));

  const { page } = await signedInPhone({}, author);
  const { hot, follow, showHot, showFollow, changeLayout } = await openFeeds(page);
  await changeLayout();
  await showFollow();
  const forwardCard = follow.getByTestId(`list_post_${forward.postId}`);
  await forwardCard.getByText('写错了两个字').waitFor();
  await expectVisible(forwardCard);

  await showHot();
  const card = hot.getByTestId(`list_post_${postId}`);
  const moreButton = card.getByRole('button').last();
  await moreButton.tap();
  await page.getByTestId('action_sheet').getByText(zh.deletePost).tap();
  await page.getByTestId('confirm_dialog').getByRole('button').last().tap();
  await card.waitFor({ state: 'detached' });
  await showFollow();
  await expectVisible(follow.getByText(zh.noFollowedPosts));
  // Counted only after the text for an empty feed is visible. Before that, a count of 0 could just
  // mean that the feed hadn't been drawn yet.
  expect(await forwardCard.count()).toBe(0);
});

describe('without a network', () => {
  it('a feed that has already loaded still shows its posts', async () => {
    const { page } = await signedInPhone();
    const { hot, showHot, showFollow } = await openFeeds(page);
    await page.context().setOffline(true);
    await showFollow();
    await showHot();
    await expectVisible(hot.getByRole('article').first());
  });

  it('the share sheet of a post still opens', async () => {
    const { page } = await signedInPhone();
    // Code that the app fetches in advance has to arrive before the network goes away, as it can't
    // be loaded afterwards.
    await waitForPrefetch(page, '/feed-');
    const { hot, changeLayout } = await openFeeds(page);
    await changeLayout();
    await page.context().setOffline(true);
    await hot.getByRole('button', { name: zh.forward }).first().tap();
    await page.getByTestId('share_sheet').waitFor();
  });

  it('an empty feed offers a retry, and loads automatically when the network returns', async () => {
    const { page } = await signedInPhone();
    const { follow, showFollow } = await openFeeds(page);
    // The Follow feed hasn't been shown yet at this point, so it has no posts to fall back on when
    // it opens offline.
    await page.context().setOffline(true);
    await showFollow();
    await follow.getByRole('button', { name: zh.retry }).waitFor();
    await page.context().setOffline(false);
    // The retry button is deliberately not tapped: the posts must come from the return of the
    // network alone.
    await follow.getByRole('article').first().waitFor();
  });

  it('scrolling to the end shows a loading error, and more posts load when the network returns', async () => {
    const { page } = await signedInPhone();
    const { hot } = await openFeeds(page);
    await page.context().setOffline(true);
    const failedFooter = hot.getByTestId('list_footer').getByText(zh.loadFailed);
    const scrollToEnd = () => hot.evaluate((feed) => feed.scrollTo(0, feed.scrollHeight));
    // Each attempt scrolls again, because posts that were already loaded can make the feed longer
    // and move its end further down. `isVisible` answers at once without waiting, so the poll does
    // the repeating.
    await expect.poll(() => scrollToEnd().then(() => failedFooter.isVisible()), longTimeout).toBe(true);
    await page.context().setOffline(false);
    // The number of pixels below the visible part. With a scroll height of 3000, a view of 700 and
    // a position of 2300 it is 0; if new posts add 900 pixels, it becomes 900 and passes the limit
    // of 100.
    const heightBelow = () => hot.evaluate((feed) => feed.scrollHeight - feed.clientHeight - feed.scrollTop);
    await expect.poll(heightBelow, longTimeout).toBeGreaterThan(100);
    expect(await failedFooter.count()).toBe(0);
  });
});

it('pictures that failed to load are retried until they appear', async () => {
  const { postId } = await findPostWithPhotos(3);
  const { page, allowErrors } = await signedInPhone();
  allowErrors(/502 \(Bad Gateway\)/);
  // Must be in place before the post opens, or the pictures could load properly and never look
  // broken.
  await page.route('**/fetch?*', (request) => request.fulfill({ status: 502 }));
  await openLink(page, `quonapp://post?id=${postId}`);
  const brokenPictures = page.getByTestId('post_image').locator('[style*="image_broken"]');
  await brokenPictures.first().waitFor();
  // The phone is online again, but the first requests still fail.
  await page.context().setOffline(true);
  await page.context().setOffline(false);
  // Gives retries after the reconnection time to fail as well. The check that follows then shows
  // that pictures are still broken before the requests are let through.
  await page.waitForTimeout(500);
  expect(await brokenPictures.count()).toBeGreaterThan(0);
  await page.unroute('**/fetch?*');
  await expect.poll(() => brokenPictures.count(), longTimeout).toBe(0);
});

it('a picture that failed to load in the feed appears after the post’s page has loaded it', async () => {
  const { author } = await newPost('晚安', 1);
  const { postId } = (await fetchOwnPosts(author)).withText('1');
  const { page, allowErrors } = await signedInPhone({}, await newUser());
  allowErrors(/502 \(Bad Gateway\)/);
  await page.route('**/fetch?*', (request) => request.fulfill({ status: 502 }));
  const { hot, changeLayout } = await openFeeds(page);
  await changeLayout();
  const card = await scrollToPost(hot, `list_post_${postId}`);
  const brokenPicture = card.getByRole('button', { name: zh.image }).locator('[style*="image_broken"]');
  await brokenPicture.waitFor();
  await openLink(page, `quonapp://post?id=${postId}`);
  // The interception ends only when the feed is out of sight, so that it is the post's page that
  // loads the picture first.
  await hot.waitFor({ state: 'hidden' });
  await page.unroute('**/fetch?*');
  await page.getByTestId('post_image').getByRole('button', { name: zh.image }).locator('img').waitFor();
  await page.goBack();
  await brokenPicture.waitFor({ state: 'detached' });
});

it('a feed that failed to load tries again when the user returns to the feed’s tab', async () => {
  const { page, allowErrors, restart } = await signedInPhone();
  allowErrors(/Conversation sync failed/);
  let isDown = true;
  // The handler reads `isDown` for each new connection, so changing the variable is enough to
  // bring the server back. Sockets that are already open aren't affected, which is why the app
  // restarts next.
  await page.routeWebSocket(/\/rpc/, (socket) => {
    if (isDown) socket.close();
    else socket.connectToServer();
  });
  await restart();
  await page.getByTestId('tab_post').tap();
  const hot = page.getByTestId('public');
  await hot.getByRole('button', { name: zh.retry }).waitFor();
  await page.getByTestId('tab_me').tap();
  // The server comes back only once the feed is hidden. Otherwise the feed could recover while it
  // is still visible, and the return to its tab would prove nothing.
  await hot.waitFor({ state: 'hidden' });
  isDown = false;
  await page.getByTestId('tab_post').tap();
  // The automatic retry would come only after ten seconds.
  await hot.getByRole('article').first().waitFor({ timeout: 3000 });
});
