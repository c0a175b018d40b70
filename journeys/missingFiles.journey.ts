/*
 * Checks that the app recovers when scripts, styles, a worker or an icon fail to load. The
 * journeys sign in with all files available, then intercept requests whose address matches a
 * pattern, and restart the app so that it has to load those files again. Recovery comes from a tap
 * on "Retry", from reopening a tab, or from a retry that the app makes by itself. Where the app
 * waits before it tries again, the page's clock is replaced and moved forward. `allowErrors` comes
 * before the interception, because the failures are expected to produce errors.
 */
import { describe, expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { control, newUser } from './support/backEnd';
import { longTimeout } from './support/longTimeout';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';
import { storePreferences } from './support/storePreferences';

/** The errors of the browser and the app about a file that failed to load. */
const missingFile = /ERR_FAILED|didn't arrive|Failed to fetch dynamically imported module/;

describe('if a script fails to load', () => {
  /** Starts the app without the files that match `code`. `retry` makes them available and taps "Retry". */
  async function startWithout(code: RegExp) {
    // Signing in comes before the route is set, so only the restarted app lacks the files.
    const { page, allowErrors, restart } = await signedInPhone();
    allowErrors(missingFile);
    await page.route(code, (request) => request.abort());
    await restart();
    const retryButton = page.getByText(zh.retry);
    const retry = async () => {
      await retryButton.waitFor();
      await page.unroute(code);
      // The wait for `load` begins together with the click, because the event could be missed if
      // the wait began afterwards. It also shows that "Retry" reloads the page.
      await Promise.all([page.waitForEvent('load'), retryButton.click()]);
    };
    return { page, retryButton, retry };
  }

  it('the app offers a retry', async () => {
    const { page, retry } = await startWithout(/root-.*\.js/);
    await retry();
    await page.getByTestId('main').waitFor();
  });

  it('a chat offers a retry', async () => {
    const { page, retry } = await startWithout(/chat-.*\.js/);
    const openChat = async () => {
      await page.getByTestId('tab_chat').click();
      await page
        .getByTestId(/^convo_item_quon/)
        .first()
        .click();
    };
    await openChat();
    await retry();
    // The retry has reloaded the page, so the chat has to be opened once more.
    await openChat();
    await page.getByTestId('chat').waitFor();
  });

  it('a tab offers a retry, and the other tabs keep working', async () => {
    const { page, retryButton, retry } = await startWithout(/postsTab.*\.js/);
    const feedTab = page.getByTestId('tab_post');
    await feedTab.click();
    await retryButton.waitFor();
    await page.getByTestId('tab_me').click();
    await page.getByTestId('root_tab_me').waitFor();
    // The retry button belongs to the feed, so the journey has to return there before `retry` can
    // find it.
    await feedTab.click();
    await retry();
    await feedTab.click();
    await page.getByText(zh.hotPosts).waitFor();
  });

  it('the sheet for sharing a profile offers a retry', async () => {
    const { page, retryButton } = await startWithout(/profile-.*\.js/);
    await page.getByTestId('tab_me').click();
    await page.getByTestId('me_main').getByRole('button', { name: zh.share }).click();
    // The journey ends at the offer and leaves the script blocked.
    await retryButton.waitFor();
  });
});

it('a tab whose code or styles failed to load recovers when the user reopens the tab', async () => {
  const { page, allowErrors, restart } = await signedInPhone();
  allowErrors(missingFile);
  // From here on, the page's timers follow a clock that the test can move, so the 20 seconds below
  // don't have to pass in real time.
  await page.clock.install();
  const [code, styles] = [/tabs-.*\.js/, /meTab.*\.css/];
  // The request for the code gets no response. A public Wi-Fi network answers the request for the styles with
  // its login page.
  await page.route(code, () => {}, { times: 1 });
  // The reply succeeds but has the type `text/html`, so the browser doesn't apply it as a
  // stylesheet. A check for failed requests alone wouldn't notice this.
  const loginPage = { contentType: 'text/html', body: '<h1>Welcome</h1>' };
  await page.route(styles, (request) => request.fulfill(loginPage));
  // The wait is set up before the restart so that it can't miss the request. Awaiting it below
  // makes sure that the code is really pending when the clock jumps.
  const codeRequest = page.waitForRequest(code);
  await restart();
  await codeRequest;
  await page.clock.fastForward(20_000);
  await page.getByTestId('tab_me').tap();
  await page.getByText(zh.retry).waitFor();
  // Just the styles need to be released. The route for the code was limited to one request, so a
  // second request for it already gets through.
  await page.unroute(styles);
  await page.getByTestId('tab_post').tap();
  await page.getByTestId('tab_me').tap();
  const edit = page.getByTestId('me_main').getByRole('button', { name: zh.editProfile });
  // Without its styles, the button would be at the left edge.
  expect((await edit.boundingBox())!.x).toBeGreaterThan(100);
});

it('the chat list appears after an automatic retry if the database code failed to load', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const { page, allowErrors, restart } = await signedInPhone({}, ann);
  allowErrors(missingFile);
  await control('say', { from: ben.userId, to: ann.userId, text: '在吗' });
  const tab = page.getByTestId('tab_chat');
  // The message has reached the app before the restart, so a chat list that stays empty later
  // can't be blamed on delivery.
  await tab.getByText('1').waitFor();
  await page.clock.install();
  // The route reads this flag again at each request. While it is false, the handler does nothing,
  // and the request stays pending without an error. Requests caught in that time are never
  // answered later, so the list can only appear if the app asks again.
  let isAnswered = false;
  await page.context().route(/worker-.*\.js/, (request) => (isAnswered ? request.continue() : undefined));
  await restart();
  await tab.tap();
  // This pause takes real time and lets the restarted app request the worker before the flag
  // changes.
  await page.waitForTimeout(2000);
  isAnswered = true;
  await page.clock.fastForward(20_000);
  await page.getByText('在吗').waitFor();
});

it('a tab icon that failed to load appears after an automatic retry', async () => {
  const { page, allowErrors, restart } = await signedInPhone();
  allowErrors(missingFile);
  // Base64 turns the picture into a string that `toBe` can compare, which makes the comparison
  // exact to the byte.
  const screenshot = async () => (await page.getByTestId('tab_me').screenshot()).toString('base64');
  const icon = /nav_me_false/;
  const isIconLoaded = page.waitForResponse(icon);
  // Set any route, because the browser then loads the icon again instead of taking it from its cache.
  await page.route(icon, (request) => request.continue());
  await restart();
  await isIconLoaded;
  // Text drawn in a fallback font would make the reference picture differ from the later ones.
  await page.evaluate(() => document.fonts.ready);
  const withIcon = await screenshot();
  await page.unroute(icon);
  // Only one request is aborted, so the app's next attempt succeeds without a change by the test.
  await page.route(icon, (request) => request.abort(), { times: 1 });
  await restart();
  await page.getByTestId('tab_me').waitFor();
  // Proves that the missing icon is visible in the picture. Without this check, the last
  // comparison could pass even if the icon had never been missing.
  expect(await screenshot()).not.toBe(withIcon);
  await expect.poll(screenshot, longTimeout).toBe(withIcon);
});

it('messages arrive and unsent comments are sent once a failed script download succeeds', async () => {
  const [ann, { author, postId, comments }] = await Promise.all([newUser(), newPost('早')]);
  const { page, errors, allowErrors, restart } = await signedInPhone({}, ann);
  allowErrors(missingFile);
  const unsentComment = { name: 'comment', what: { postId, content: '早安' }, since: Date.now() };
  // The entry is stored under the user's own key before the restart, so the app finds a comment
  // from an earlier session that still has to be sent.
  await storePreferences(page, { [`${ann.userId}_submissions`]: JSON.stringify([unsentComment]) });
  const code = /tabs-.*\.js/;
  await page.route(code, (request) => request.abort());
  await restart();
  // Both the chats and the unsent comment need this code, and each reports that it couldn't be loaded.
  const failures = () => errors.filter((error) => /^Crash report.* \/build\/tabs-/.test(error)).length;
  // More than one report means that neither of the two has given up silently. Only then is the
  // code made available again.
  await expect.poll(failures, longTimeout).toBeGreaterThan(1);
  await control('say', { from: author.userId, to: ann.userId, text: '在吗' });
  await page.unroute(code);
  // The event makes the app believe that the connection is back. Nobody taps "Retry" here, so the
  // app has to resume by itself.
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await page.getByTestId('tab_chat').getByText('1').waitFor();
  // The list must contain exactly one comment. A second copy, sent by another attempt, would fail
  // the comparison.
  await expect
    .poll(async () => (await comments()).map(({ content }) => content), longTimeout)
    .toEqual(['早安']);
});
