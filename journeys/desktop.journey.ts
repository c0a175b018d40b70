/*
 * Runs the app in a desktop-sized browser window and operates it with a mouse, a wheel and a
 * keyboard. Each test gets its page from `signedInPhone` or `newPhone`, sends input, and then
 * reads positions, ARIA attributes, the focus or the text on the screen. Effects that come with a
 * delay are polled with `expect.poll`, and `untilStill` comes before checks that a running
 * animation would distort. Chat tests create two users and sign in as the first, so that `control`
 * can send messages from the second. `startDrag` leaves the mouse button down, so the test that
 * calls it also decides how the drag ends.
 */
import { fileURLToPath } from 'node:url';
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { control, newUser } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { openChat } from './support/openChat';
import { openLink } from './support/openLink';
import { newPhone } from './support/phone';
import { findPostWithPhotos, findPostWithVideo, newPost } from './support/posts';
import { signedInPhone } from './support/signIn';
import { untilStill } from './support/untilStill';

/** Browser options for a computer with a mouse and a keyboard. */
const desktop = { hasTouch: false, deviceScaleFactor: 1, viewport: { width: 1440, height: 900 } };

/** Drags the mouse sideways and keeps its button pressed. */
async function startDrag(page: Page, x: number, y: number, distance: number) {
  // `down` presses at the current position of the mouse, so the mouse has to get there first.
  await page.mouse.move(x, y);
  await page.mouse.down();
  // The steps give the page a series of moves, as a real drag does, instead of one jump. From x =
  // 700 with a distance of -60, each of the 8 moves covers 7.5 pixels, and the last one ends at
  // 640.
  await page.mouse.move(x + distance, y, { steps: 8 });
}

it('dragging a horizontal list with the mouse scrolls the list without clicking its buttons', async () => {
  // The button is looked up by its English name below, so the language has to be English here.
  const { page } = await signedInPhone({ ...desktop, language: 'en' });
  await openLink(page, '/me_vip_pop');
  const chip = page.getByRole('button', { name: 'Privacy Protection' });
  // The button moves along with the content of its list, so its left edge shows how far the list
  // has scrolled: 60 pixels further means an `x` that is 60 lower.
  const left = async () => (await chip.boundingBox())!.x;
  // This works only as long as the list that scrolls is the direct parent of the button.
  const scrollToStart = () => chip.evaluate(({ parentElement }) => parentElement!.scrollTo(0, 0));
  // `hover` waits until the page has stopped moving, but it can scroll the list.
  await chip.hover();
  // Undo any scrolling by `hover` before measuring. Otherwise `x` would not belong to the start of
  // the list, and the expected position `x - 60` would be wrong.
  await scrollToStart();
  const { x, y, width, height } = (await chip.boundingBox())!;
  const [centerX, centerY] = [x + width / 2, y + height / 2];
  await startDrag(page, centerX, centerY, -60);
  // Allow a difference of 5 pixels, because a pressed button shrinks a little.
  expect(await left()).toBeCloseTo(x - 60, -1);

  // After the button is released over a context menu, the page gets no `pointerup`, only a move like this.
  await chip.dispatchEvent('pointermove', { pointerType: 'mouse', buttons: 0, bubbles: true });
  // Give the list time to move if it is going to, because `left` reads the position once and
  // doesn't retry.
  await untilStill(page);
  // Playwright's mouse button is still down here. If the drag were still active, this move back by
  // 60 pixels would take the list back to `x`, and the next check would fail.
  await page.mouse.move(centerX, centerY);
  expect(await left()).toBeCloseTo(x - 60, -1);
  // Release the button, so that the next `startDrag` begins with a new press.
  await page.mouse.up();

  // Dragging to the right can't scroll a list that is at its start, but must not click anything either.
  await scrollToStart();
  // `centerX` was measured at the start of the list, so it is on the button again after
  // `scrollToStart`.
  await startDrag(page, centerX, centerY, 30);
  await page.mouse.up();
  expect(await chip.getAttribute('aria-pressed')).toBe('false');
});

it('dragging a tab away with the mouse shows both tabs, and selects the other one on release', async () => {
  const { page } = await signedInPhone(desktop);
  await page.getByTestId('tab_post').click();
  const hotFeed = page.getByTestId('public');
  await hotFeed.getByRole('article').first().waitFor();
  const { x, y, width } = (await hotFeed.boundingBox())!;
  // Start 10 pixels inside the right edge, to have room for a long drag to the left. For a feed at
  // x = 500 with a width of 400, the drag starts at 890 and ends 240 pixels further left, at 650.
  const right = x + width - 10;
  await startDrag(page, right, y + 300, -0.6 * width);
  // The button is still down, so the feeds rest between two positions. The checks that follow read
  // the page once and need this state to be settled.
  await untilStill(page);
  const followTab = page.getByRole('tab', { name: zh.follow });
  expect(await followTab.getAttribute('aria-selected')).toBe('false');
  const followFeed = page.getByTestId('follow');
  // `checkVisibility` tells whether an element is rendered at all, not whether it is inside the
  // window. A feed hidden with `display: none` would fail here.
  for (const feed of [hotFeed, followFeed])
    expect(await feed.evaluate((element) => element.checkVisibility())).toBe(true);

  // After this movement, the other tab has already reached its final position.
  await page.mouse.move(right - 1.1 * width, y + 300);
  await untilStill(page);
  await page.mouse.up();
  await expect.poll(() => followTab.getAttribute('aria-selected')).toBe('true');
});

it('a sliding tab that the user stops with the mouse slides on to its final position on release', async () => {
  const { page } = await signedInPhone(desktop);
  await page.getByTestId('tab_post').click();
  const hotFeed = page.getByTestId('public');
  await hotFeed.getByRole('article').first().waitFor();
  const { x, y, width } = (await hotFeed.boundingBox())!;
  await startDrag(page, x + width - 10, y + 300, -0.6 * width);
  // Releasing after 60% of the width lets the tab start to slide. There is deliberately no wait
  // after this line, because the next press has to catch the tab on its way.
  await page.mouse.up();
  // Hold the sliding tab and pull it back by a fifth of the width, so that it rests between two
  // final positions.
  await startDrag(page, x + width / 2, y + 300, 0.2 * width);
  await untilStill(page);
  // The listener has to be in place before the drag ends, or `scrollend` could be missed.
  // `evaluateHandle` returns once it is registered and keeps a reference to the result in the
  // page.
  const scrolling = await hotFeed.evaluateHandle((feed) => {
    // The element that scrolls sideways is the parent of the tab panels, not the feed itself.
    const strip = feed.closest('[role="tabpanel"]')!.parentElement!;
    const shownTab = new Promise<number>((resolve) => {
      // Express the position in tabs instead of pixels: with a width of 400, a `scrollLeft` of 400
      // gives 1, and one of 240 gives 0.6, which is between two tabs.
      const onEnd = () => resolve(strip.scrollLeft / strip.clientWidth);
      // Capture the event, so that the position is read before the app turns snapping on again.
      strip.addEventListener('scrollend', onEnd, { once: true, capture: true });
    });
    // The promise is wrapped in an object because `evaluateHandle` waits for a promise that is
    // returned directly. The drag would then never be ended, since that happens only after this
    // call.
    return { shownTab };
  });
  // This movement without a pressed button ends the drag with a speed of 0.
  await hotFeed.dispatchEvent('pointermove', { pointerType: 'mouse', buttons: 0, bubbles: true });
  // Here the promise is returned directly, so `evaluate` waits until the scrolling has ended.
  const shownTab = await scrolling.evaluate((started) => started.shownTab);
  // Either tab is accepted, but no position between them. The tolerance is 0.05: a value of 0.98
  // is close enough to 1, while 0.8 is 0.2 away and fails.
  expect(shownTab).toBeCloseTo(Math.round(shownTab), 1);
});

it('dragging the mouse over the text of a post selects the text instead of swiping the page', async () => {
  const { postId } = await newPost('今晚的风很轻，适合沿着江边走一走');
  const { page } = await signedInPhone(desktop);
  await openLink(page, `quonapp://post?id=${postId}`);
  const text = page.getByText('今晚的风很轻').last();
  // The click waits until the text has stopped moving and scrolls it into view if necessary, so
  // the position measured next is valid for the drag.
  await text.click();
  const { x, y } = (await text.boundingBox())!;
  // Start just inside the first line, so that the press lands on the text and the selection begins
  // with its first characters.
  await startDrag(page, x + 2, y + 10, 150);
  // Compare while the button is still down, because a page that was swiped could slide back after
  // the release. The match is exact: even a small sideways movement counts as a swipe.
  expect((await text.boundingBox())!.x).toBe(x);
  await page.mouse.up();
  // How many characters fit into 150 pixels depends on the font, so only the beginning of the text
  // is required.
  expect(await page.evaluate(() => String(getSelection()))).toContain('今晚的风');
});

it('the focus returns to the comment button after a comment is sent with the keyboard', async () => {
  const { postId } = await newPost('晚风');
  const { page } = await signedInPhone(desktop);
  await openLink(page, `quonapp://post?id=${postId}`);
  const commentButton = page.getByTestId('bottom').getByRole('button').first();
  // `press` focuses the button before it sends the key. This makes it the element to which the
  // focus has to return later.
  await commentButton.press('Enter');
  await page.getByTestId('comment_text_field').waitFor();
  // The keys go to whatever has the focus, so this also requires that the text field takes the
  // focus by itself when it opens.
  await page.keyboard.type('好舒服');
  await page.keyboard.press('Enter');
  await page.getByText('好舒服').waitFor();
  // The comment can appear before the focus has moved back, so the focus is polled.
  await expect.poll(() => commentButton.evaluate((button) => button === document.activeElement)).toBe(true);
});

it('the Escape key closes the comments of a video, but never the video’s page or the app', async () => {
  const { postId } = await findPostWithVideo();
  const { page } = await signedInPhone(desktop);
  // On a phone, pressing the back button twice here closes the app. Escape must not do that.
  for (let press = 1; press <= 2; press++) await page.keyboard.press('Escape');
  await openLink(page, `quonapp://post/video?id=${postId}`);
  // The name is matched only at its start, so that the button is found even if more text follows
  // the label.
  const commentButton = page
    .getByTestId('post_video')
    .getByRole('button', { name: new RegExp(`^${zh.comment}`) })
    .first();
  await commentButton.click();
  const sheet = page.getByTestId('comments_sheet');
  await expectVisible(sheet.getByText(zh.comments, { exact: true }));
  await page.keyboard.press('Escape');
  // `getAttribute` returns null for a missing attribute, and an empty string for one without a
  // value. Any value other than null therefore means that the sheet is inert, which is how its
  // closing is detected.
  await expect.poll(() => sheet.getAttribute('inert')).not.toBeNull();
  // With the comments closed, this press has nothing left to close. Waiting until the page is
  // still gives a wrong navigation time to show before the button is checked.
  await page.keyboard.press('Escape');
  await untilStill(page);
  await expectVisible(commentButton);
});

it('scrolling a chat to its end with the mouse wheel keeps new messages in view', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  await control('say', { from: ben.userId, to: ann.userId, text: '你好' });
  // Make the history much longer than the screen, so that the list has enough room to scroll up by
  // the 700 pixels used below.
  await control('more-messages', { from: ben.userId, to: ann.userId, count: 40 });
  const { page } = await signedInPhone(desktop, ann);
  const list = await openChat(page, ben);
  // Wait until at least six messages are there, because scrolling an empty list would have no
  // effect.
  await list.locator('article').nth(5).waitFor(longTimeout);
  // The list is reversed: `scrollTop` is 0 at its end, and negative above it.
  const scrollTop = () => list.evaluate((view) => view.scrollTop);
  const bottomOf = async (element: Locator) => {
    const { y, height } = (await element.boundingBox())!;
    return y + height;
  };
  // Because of rounding, a list can stop a fraction of a pixel before its end. Try several widths.
  for (let width = 391; width < 399; width++) {
    // The text wraps differently at each of the widths from 391 to 398, which gives the list a
    // different height and thus a different rounding at its end.
    await page.setViewportSize({ width, height: 852 });
    // The wheel scrolls what is under the mouse, and the list may have moved because of the new
    // window size.
    await list.hover();
    // Leave the end of the list first. Otherwise the list would stay at its exact end, and the
    // scrolling back would not be tested.
    await page.mouse.wheel(0, -700);
    await expect.poll(scrollTop).toBeLessThan(-600);
    // The distance is longer than the way back, so the list is stopped by its end. A result such
    // as -0.5 is accepted, because it is the rounding case that this test is about.
    await page.mouse.wheel(0, 2000);
    await expect.poll(scrollTop).toBeGreaterThan(-2);
    // The width makes the text unique, so that the message from an earlier round can't be found
    // instead.
    await control('say', { from: ben.userId, to: ann.userId, text: `还在吗 ${width}` });
    const message = list.getByText(`还在吗 ${width}`);
    await message.waitFor(longTimeout);
    // A message below the visible part of the list still has a bounding box, so waiting for it
    // isn't enough. Its lower edge has to be above that of the list.
    const isAboveEnd = async () => (await bottomOf(message)) < (await bottomOf(list));
    await expect.poll(isAboveEnd).toBe(true);
  }
});

it('typing in a chat works without clicking the text field, even with the emoji picker open', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  const { page } = await signedInPhone(desktop, ann);
  await openChat(page, ben);
  await page.getByTestId('chat_text').waitFor();
  // Nothing has been clicked in this chat yet, so these keys arrive only if the page directs them
  // to the text field.
  await page.keyboard.type('one');
  await page.getByRole('button', { name: zh.sticker }).click();
  await page.getByTestId('emoji_panel').getByRole('button', { name: '微笑' }).click();
  await page.keyboard.type(' two');
  await page.getByTestId('chat_pannel_bar').getByRole('button', { name: zh.showKeyboard }).click();
  // Another button has just been clicked, so the next keys again have to find their way to the
  // text field.
  await page.getByRole('button', { name: zh.more }).last().click();
  await page.keyboard.type(' three');
  await page.keyboard.press('Enter');
  // All three parts must end up in one message. A part that was lost, or typed in a different
  // place, would break this text.
  await page.getByRole('log').getByText('one two three').waitFor(longTimeout);
});

it('the Escape key closes the sticker panel of a chat and returns the focus to the text field', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  const { page } = await signedInPhone(desktop, ann);
  await openChat(page, ben);
  await page.getByRole('button', { name: zh.sticker }).click();
  // `press` moves the focus into the panel first. If it stayed in the text field, the check below
  // would pass without any return of the focus.
  await page.getByTestId('emoji_panel').getByRole('tab').first().press('Escape');
  // `hasFocus` is a constant that is declared further down. It can be used here because the tests
  // run after the whole module has been evaluated.
  await expect.poll(() => hasFocus(page.getByTestId('chat_text'))).toBe(true);
});

/** Pastes a picture into the focused element, as if the user had copied a screenshot. */
const pastePicture = (page: Page) =>
  page.evaluate(async () => {
    const clipboardData = new DataTransfer();
    // An empty canvas is enough, because only the arrival of a picture matters. `convertToBlob`
    // creates a PNG by default, which matches the type given to the file below.
    const picture = await new OffscreenCanvas(300, 200).getContext('2d')!.canvas.convertToBlob();
    clipboardData.items.add(new File([picture], 'image.png', { type: 'image/png' }));
    // The event has to bubble to reach listeners on outer elements. An event created by a script
    // doesn't insert anything by itself, so any effect comes from the app's own handler.
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    document.activeElement!.dispatchEvent(paste);
  });

it('pictures can be pasted into chats and posts, and dropped into posts', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  const { page } = await signedInPhone(desktop, ann);
  await openChat(page, ben);
  // `pastePicture` sends its event to the focused element, so the field has to be focused first.
  await page.getByTestId('chat_text').click();
  await pastePicture(page);
  await page.getByTestId('permission_notice').getByRole('button').first().click();
  // The number in the label is the count of chosen pictures: the pasted one is already chosen.
  await page.getByText(`${zh.done} (1)`).click();
  await page.getByTestId('image_preview').getByText(zh.send).click();
  await page.getByRole('log').getByRole('button', { name: zh.image }).waitFor(longTimeout);

  await page.goBack();
  await page.getByTestId('tab_post').click();
  await page.getByRole('button', { name: zh.publish }).click();
  await page.getByTestId('publish_text').click();
  await pastePicture(page);
  await page.getByText(`${zh.done} (1)`).click();
  // Each photo of the draft is counted by its delete button. This locator is evaluated anew on
  // each use, so it can wait for one photo now and count two later.
  const photos = page.getByTestId('publish').getByRole('button', { name: zh.deleteIt });
  await photos.waitFor();
  // Files can be dropped anywhere in the window, even beside the phone.
  const files = [fileURLToPath(new URL('../assets/app_icon.png', import.meta.url))];
  const devTools = await page.context().newCDPSession(page);
  // A browser drops files only at the end of a drag, so the events are sent in the order in which
  // a real drag produces them.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files, dragOperationsMask: 1 };
    await devTools.send('Input.dispatchDragEvent', { type, x: 200, y: 400, data });
  }
  // The count has to go from 1 to 2: the dropped file is added to the pasted picture and doesn't
  // replace it.
  await page.getByText(`${zh.done} (2)`).click();
  await expect.poll(() => photos.count()).toBe(2);
});

it('the user can log in with the keyboard: phone number, Tab, password, Enter', async () => {
  const { phone: number, password } = await newUser();
  const { page } = await newPhone(desktop);
  await page.getByText(zh.agreeAndContinue).click();
  await page.getByRole('checkbox').click();
  await page.getByRole('button', { name: zh.loginWithPassword }).click();
  await page.getByPlaceholder(zh.enterPhone).click();
  await page.keyboard.type(number);
  // Tab has to reach the password field directly. If it stopped at another element, the password
  // would be typed there and the main screen would not appear.
  await page.keyboard.press('Tab');
  await page.keyboard.type(password);
  await page.keyboard.press('Enter');
  await page.getByTestId('main').waitFor(longTimeout);
});

it('the login screen of the mobile carrier supports the Tab and Escape keys', async () => {
  const { page } = await newPhone(desktop);
  await page.getByText(zh.agreeAndContinue).click();
  await page.getByRole('checkbox').click();
  await page.getByRole('button', { name: zh.loginWithPhone }).press('Enter');
  const carrierScreen = page.getByTestId('vendor_screen');
  await carrierScreen.waitFor();
  await page.keyboard.press('Tab');
  // The focused button must be inside the carrier's screen, so a Tab that moves to the page behind
  // it fails here.
  await expectVisible(carrierScreen.locator('button:focus'));
  await page.keyboard.press('Escape');
  // The screen has to be removed from the document. Hiding it isn't enough for `detached`.
  await carrierScreen.waitFor({ state: 'detached' });
});

/** Whether an element or something inside it has the focus. */
const hasFocus = (element: Locator) => element.evaluate((one) => one.contains(document.activeElement));

it('the Tab key reaches only the buttons of the photo viewer, not those of the post behind it', async () => {
  const { page } = await signedInPhone(desktop);
  await openLink(page, `quonapp://post?id=${(await findPostWithPhotos(1)).postId}`);
  const post = page.getByTestId('post_image');
  // Opening the viewer with a click leaves the post in the document, so its buttons could still be
  // reached with Tab if nothing prevented it.
  await post.getByRole('button', { name: zh.image }).first().click();
  const back = page.getByTestId('viewer').getByRole('button', { name: zh.back });
  await back.waitFor();
  await page.keyboard.press('Tab');
  expect(await hasFocus(back)).toBe(true);
  // After the last button, the focus returns to the first one.
  do {
    // The focus is already on the back button, so the check has to come after the first press.
    // With two more buttons, the loop runs three times: second button, third button, back button.
    // The post is checked on each stop.
    await page.keyboard.press('Tab');
    expect(await hasFocus(post)).toBe(false);
  } while (!(await hasFocus(back)));
});

it('the focus can’t leave an open payment screen, and returns to the payment button afterwards', async () => {
  const { page } = await signedInPhone(desktop);
  await openLink(page, '/me_vip_pop');
  const membershipPage = page.getByTestId('vip_pop');
  await membershipPage.getByRole('checkbox').click();
  const payButton = membershipPage.getByRole('button', { name: zh.payWithAlipay });
  // Open the screen from the keyboard, so that the button has the focus beforehand and can get it
  // back.
  await payButton.press('Enter');
  await page.getByTestId('vendor_screen').waitFor();
  // Going backwards from the start of the screen is where the focus would most easily slip into
  // the page behind it.
  await page.keyboard.press('Shift+Tab');
  expect(await hasFocus(membershipPage)).toBe(false);
  await page.keyboard.press('Escape');
  await expect.poll(() => hasFocus(payButton)).toBe(true);
});

// The first value only completes the title of the test. The second one is both the link to open
// and the `data-route` that limits the search to that page.
it.each([
  ['the Messages tab', '/convo_message_main'],
  ['the list of received likes', '/convo_message_belike'],
] as const)('the Tab key goes from the title bar of %s to the open settings panel', async (_, route) => {
  const { page } = await signedInPhone(desktop);
  await openLink(page, route);
  const messages = page.locator(`[data-route="${route}"]`);
  await messages.getByRole('button', { name: zh.settings }).press('Enter');
  // The two pages use different test ids: the pattern accepts `setting` and `settings`, but
  // nothing longer.
  const panel = messages.getByTestId(/^settings?$/);
  await panel.getByRole('switch').first().waitFor();
  // Start from the last button of the title bar, so that a single Tab shows what comes next in the
  // focus order.
  await messages.locator('header button').last().focus();
  await page.keyboard.press('Tab');
  expect(await hasFocus(panel)).toBe(true);
});

it('the Tab key goes from the tab bar to the page of the selected tab', async () => {
  const { page } = await signedInPhone(desktop);
  await page.getByTestId('tab_post').click();
  const posts = page.getByTestId('root_tab_post');
  await posts.getByRole('article').first().waitFor();
  // This moves the focus without a click. The posts tab was clicked last, so its page is the one
  // that has to come next.
  await page.getByTestId('tab_me').focus();
  await page.keyboard.press('Tab');
  expect(await hasFocus(posts)).toBe(true);
});

it('the arrow keys move the focus between the tabs of a page', async () => {
  const { page } = await signedInPhone(desktop);
  await page.getByTestId('tab_post').click();
  const tabs = page.getByTestId('community_main').getByRole('tab');
  // One step from the first tab has to reach the last one, so this test relies on a page with two
  // tabs.
  await tabs.first().press('ArrowRight');
  expect(await hasFocus(tabs.last())).toBe(true);
  await page.keyboard.press('ArrowLeft');
  expect(await hasFocus(tabs.first())).toBe(true);
});

it('the arrow keys move the focus through the menu of a message, and from its end back to its start', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  await control('say', { from: ben.userId, to: ann.userId, text: '你好' });
  const { page } = await signedInPhone(desktop, ann);
  const messages = await openChat(page, ben);
  await messages.getByRole('button', { name: zh.more }).press('Enter');
  const actions = page.getByTestId('bubble_menu').getByRole('menuitem');
  // The first arrow key goes backwards from the start of the menu and has to arrive at its end.
  // The next one goes forwards from there, back to the start.
  await page.keyboard.press('ArrowLeft');
  expect(await hasFocus(actions.last())).toBe(true);
  await page.keyboard.press('ArrowRight');
  expect(await hasFocus(actions.first())).toBe(true);
});

it('a new post accepts typing without a click on its text field', async () => {
  const { page } = await signedInPhone(desktop);
  await page.getByTestId('tab_post').click();
  await page.getByRole('button', { name: zh.publish }).click();
  await page.getByTestId('publish_text').waitFor();
  await page.keyboard.type('hello');
  // The exact match also catches a first letter that was lost because the field got the focus too
  // late.
  await expect.poll(() => page.getByTestId('publish_text').innerText()).toBe('hello');
});

it('a right click on a chat shows its actions', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  await control('say', { from: ben.userId, to: ann.userId, text: '你好' });
  const { page } = await signedInPhone(desktop, ann);
  await page.getByTestId('tab_chat').click();
  // The ids of the chats share this beginning and differ after it, so the selector compares only
  // the beginning.
  const chat = page.locator('[data-testid^=convo_item_]').first();
  await chat.click({ button: 'right' });
  await expectVisible(page.getByRole('button', { name: zh.hide }).first());
});

it('the mouse wheel scrolls the whole app if the window is too short', async () => {
  const windowHeight = 500;
  const viewport = { width: 900, height: windowHeight };
  const { page } = await signedInPhone({ ...desktop, viewport }, await newUser());
  await page.getByTestId('tab_chat').click();
  const wheelTo = async (element: Locator, distance: number) => {
    // Keep the mouse at the center of the 900 × 500 window, because the wheel acts on what is
    // under it.
    await page.mouse.move(450, 250);
    const isInWindow = async () => {
      // Each poll turns the wheel again before it measures. One turn may not be enough, since a
      // list under the mouse can use it up before the app itself scrolls.
      await page.mouse.wheel(0, distance);
      const { y, height } = (await element.boundingBox())!;
      // The whole element has to fit: with a height of 50, a `y` of 440 ends at 490 and passes,
      // while 460 ends at 510 and fails.
      return y >= 0 && y + height <= windowHeight;
    };
    await expect.poll(isInWindow, longTimeout).toBe(true);
  };
  // Go to the top first and then to the bottom, so that the second call has to scroll the app
  // through its full height.
  await wheelTo(page.getByRole('heading', { name: zh.messages }), -3000);
  await wheelTo(page.getByTestId('tab_me'), 3000);
});

it('a new user can agree to the terms without scrolling if the window is too short for the app', async () => {
  const windowHeight = 400;
  const { page } = await newPhone({ ...desktop, viewport: { width: 640, height: windowHeight } });
  const quit = page.getByRole('button', { name: zh.disagreeAndQuit });
  await quit.waitFor();
  // The button may still be moving when it appears, and its position is read only once.
  await untilStill(page);
  const { y, height } = (await quit.boundingBox())!;
  // Check the lower edge, because that is the side on which a dialog that is too tall would be cut
  // off.
  expect(y + height).toBeLessThanOrEqual(windowHeight);
});

it('the menu of a post opens inside the window if the window is too short for the app', async () => {
  const { postId } = await newPost('晚风');
  const windowHeight = 400;
  const { page } = await signedInPhone({ ...desktop, viewport: { width: 640, height: windowHeight } });
  await openLink(page, `quonapp://post?id=${postId}`);
  await page.getByTestId('post_image').getByRole('button', { name: zh.more }).first().click();
  const cancel = page.getByRole('dialog').getByRole('button', { name: zh.cancel });
  // A menu that is still opening would be measured on its way, not at its final position.
  await untilStill(page);
  const { y, height } = (await cancel.boundingBox())!;
  expect(y + height).toBeLessThanOrEqual(windowHeight);
});
