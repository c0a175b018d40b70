/*
 * Checks the input area of a chat: the keyboard, the emoji panel, the menu of a message, stickers
 * and photos. The browser has no on-screen keyboard, so `setKeyboardOpen` imitates one by resizing
 * the window, and tests must call it after each step that would open or close a real one.
 * `trackNewestMessage` runs alongside such steps and shows whether the messages moved, even for a
 * single frame. `openChat` prepares the conversation for every test.
 */
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { newUser } from './support/backEnd';
import { say } from './support/chatMessages';
import { drag } from './support/drag';
import { expectVisible, loadedImage } from './support/expectVisible';
import { signedInPhone } from './support/signIn';
import { untilStill } from './support/untilStill';

/**
 * The keyboard takes 300 of these 812 pixels, which leaves a window of 512 while it is open.
 */
const SCREEN_HEIGHT = 812;
const KEYBOARD_HEIGHT = 300;
/** After this time, the input bar no longer waits for the on-screen keyboard, and could move. */
const KEYBOARD_TIMEOUT_MS = 700;
/** The simulated keyboard resizes the window this long after a field gets or loses the focus. */
const KEYBOARD_DELAY_MS = 150;
/**
 * Long enough for the app's own timer to recognize a touch as a long press.
 */
const LONG_PRESS_MS = 700;

/** Opens a chat in which the user has received the messages "第1条", "第2条" and so on. */
async function openChat({ messages }: { messages: number }) {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  for (let number = 1; number <= messages; number++) await say(bob, ann, `第${number}条`);
  const opened = await signedInPhone({}, ann);
  const { page } = opened;
  await openConversation(page, '阿泽');
  const list = page.getByRole('log');
  await list.getByText(`第${messages}条`).waitFor();
  return { ...opened, ann, bob, list, panel: page.getByTestId('emoji_panel') };
}

async function openConversation(page: Page, name: string) {
  await page.getByTestId('tab_chat').tap();
  // Search only the conversations. The Sparkles (paid promotions) above them may contain the same name.
  await page
    .getByTestId(/^convo_item/)
    .getByText(name)
    .first()
    .tap();
}

/** Simulates the on-screen keyboard, which makes the window smaller while it is open. */
async function setKeyboardOpen(page: Page, isOpen: boolean) {
  // The app sees the focus change first and the new size later, as on a phone. Without this pause,
  // the tests would skip the moment in which the layout could jump.
  await page.waitForTimeout(KEYBOARD_DELAY_MS);
  const height = isOpen ? SCREEN_HEIGHT - KEYBOARD_HEIGHT : SCREEN_HEIGHT;
  await page.setViewportSize({ width: 375, height });
  // Let the app react to the new size before the next step, as it does before a user can tap again.
  await untilStill(page);
}

/** Records the position of the newest message in every frame. `stop` returns the distinct positions. */
async function trackNewestMessage(page: Page) {
  // The state stays in the page, and the handle lets `stop` reach it later. The set drops repeated
  // values, so a single entry means that the message never moved. Rounding hides differences of a
  // fraction of a pixel.
  const recording = await page.evaluateHandle(() => {
    const state = { positions: new Set<number>(), isStopped: false };
    const record = () => {
      // Looks up the last row again in every frame, because the app may replace the element. A
      // message that arrives during the recording would therefore change the result.
      const row = [...document.querySelectorAll('[role="log"] article')].at(-1)!;
      state.positions.add(Math.round(row.getBoundingClientRect().bottom));
      if (!state.isStopped) requestAnimationFrame(record);
    };
    record();
    return state;
  });
  return {
    stop: () =>
      recording.evaluate((state) => {
        state.isStopped = true;
        return [...state.positions];
      }),
  };
}

it('chat messages don’t move when the user switches between the keyboard and the emoji panel', async () => {
  const { page, panel } = await openChat({ messages: 15 });
  await page.getByTestId('chat_text').tap();
  await setKeyboardOpen(page, true);
  // Starts after the keyboard is open, so the first change of the window size isn't recorded. From
  // here on, the panel and the keyboard should take up the same space in turn.
  const newest = await trackNewestMessage(page);
  await page.getByRole('button', { name: zh.sticker }).tap();
  await setKeyboardOpen(page, false);
  await panel.waitFor();
  await page.getByRole('button', { name: zh.showKeyboard }).tap();
  await setKeyboardOpen(page, true);
  await panel.waitFor({ state: 'hidden' });
  await page.getByRole('button', { name: zh.sticker }).tap();
  await setKeyboardOpen(page, false);
  await panel.waitFor();
  // Keeps recording until the input bar has stopped waiting for the keyboard. A jump at that
  // moment would otherwise come after the end of the test.
  await page.waitForTimeout(KEYBOARD_TIMEOUT_MS);
  expect(await newest.stop()).toHaveLength(1);
});

it('the emoji panel fits into a small split-screen window', async () => {
  const { page, panel } = await openChat({ messages: 1 });
  await page.getByTestId('chat_text').tap();
  // The keyboard opens and closes first, so the panel appears as it does for a user who was
  // typing, before the window shrinks.
  await setKeyboardOpen(page, true);
  await page.getByRole('button', { name: zh.sticker }).tap();
  await setKeyboardOpen(page, false);
  await panel.waitFor();
  // Leaves less than half of the usual height. The send button is at risk of being pushed out of
  // the window, so the next step looks for it.
  await page.setViewportSize({ width: 375, height: 380 });
  await expectVisible(panel.getByRole('button', { name: zh.send }));
});

it('the back button closes the emoji panel, but not the chat', async () => {
  const { page, panel, list } = await openChat({ messages: 1 });
  await page.getByRole('button', { name: zh.sticker }).tap();
  await panel.waitFor();
  // The first step back belongs to the panel. If it left the chat as well, the message below would
  // no longer be visible.
  await page.goBack();
  await panel.waitFor({ state: 'hidden' });
  await expectVisible(list.getByText('第1条'));
});

it('the menu of a chat message keeps the keyboard open, and stays next to the message', async () => {
  const { page, list, ann, bob } = await openChat({ messages: 15 });
  const text = page.getByTestId('chat_text');
  await text.tap();
  await setKeyboardOpen(page, true);
  // The second newest message, so there is a row below it that it can move with when the window
  // changes.
  const message = list.getByText('第14条');
  const { x, y } = (await message.boundingBox())!;
  await drag(page, [x + 5, y + 5], [x + 5, y + 5], { holdMs: LONG_PRESS_MS });
  const menu = page.getByTestId('bubble_menu');
  // Measures from the lower edge of the menu to the top of the message. With a menu at 240 that is
  // 50 high and a message at 300, the gap is 10. Both boxes are read again on each poll, because
  // both can move.
  const gap = async () => {
    const { y, height } = (await menu.boundingBox())!;
    return Math.abs((await message.boundingBox())!.y - y - height);
  };
  await expect.poll(gap).toBeLessThan(20);
  // The simulated keyboard doesn't depend on the focus, so the test checks the focus itself. A
  // real keyboard would close if the field lost it.
  expect(await text.evaluate((field) => field === document.activeElement)).toBe(true);
  // The larger window and the new message below both shift the rows, and the open menu has to
  // follow its message each time.
  await setKeyboardOpen(page, false);
  await expect.poll(gap).toBeLessThan(20);
  await say(bob, ann, '还有一件事');
  await list.getByText('还有一件事').waitFor();
  await expect.poll(gap).toBeLessThan(20);
});

// Phones report a long press with a `contextmenu` event. The app also detects it with its own timer.
it.each([
  ['before', { restMs: LONG_PRESS_MS }],
  ['after', { holdMs: LONG_PRESS_MS }],
])(
  'a long press opens the menu and selects no text, even if the phone reports the press %s the app detects it',
  async (_, time) => {
    const { page, list } = await openChat({ messages: 2 });
    const message = list.getByText('第2条');
    const { x, y } = (await message.boundingBox())!;
    // Imitates what a phone does on a long press: it selects the text and then sends the event.
    // The event can be cancelled and has the pointer type "touch", which sets it apart from a
    // right click with a mouse.
    const reportLongPress = () =>
      message.evaluate((text) => {
        const options = { pointerType: 'touch', bubbles: true, cancelable: true };
        getSelection()!.selectAllChildren(text);
        text.dispatchEvent(new PointerEvent('contextmenu', options));
      });
    await drag(page, [x + 5, y + 5], [x + 5, y + 5], { ...time, halfway: reportLongPress });
    await page.getByTestId('bubble_menu').waitFor();
    // The test has selected the text itself, so an empty selection means that the app has removed
    // it.
    expect(await page.evaluate(() => String(getSelection()))).toBe('');
  },
);

it('a chat keeps its scroll position when the emoji panel opens and closes', async () => {
  const { page, panel, list } = await openChat({ messages: 40 });
  // Scrolls 400 pixels up from the newest message, so the chat isn't at its end, where it could
  // simply stick to the bottom.
  await list.evaluate((element) => element.scrollTo(0, -400));
  // Wait until the list has rendered the messages around this position.
  await page.waitForTimeout(300);
  const newest = await trackNewestMessage(page);
  await page.getByRole('button', { name: zh.sticker }).tap();
  await panel.waitFor();
  // Both the opening and the closing must finish while the recording runs, so that a late movement
  // is included.
  await untilStill(page);
  await page.goBack();
  await panel.waitFor({ state: 'hidden' });
  await untilStill(page);
  expect(await newest.stop()).toHaveLength(1);
});

it('emoji from the emoji panel can be inserted, deleted and sent', async () => {
  const { page, panel, list, screenshot } = await openChat({ messages: 1 });
  const text = page.getByTestId('chat_text');
  await text.tap();
  // The waving hand consists of two code points, the hand and a skin tone. It must survive next to
  // the emoji that the panel inserts as images.
  await page.keyboard.type('晚上见👋🏽');
  await page.getByRole('button', { name: zh.sticker }).tap();
  const smile = panel.getByRole('button', { name: '微笑' });
  await smile.tap();
  // Tap this emoji and the next one quickly, so close together that the app could mistake it for a double tap.
  const { x, y, width } = (await smile.boundingBox())!;
  // The first tap is 2 pixels inside the right edge of the smile, and the second 16 pixels beyond
  // it, on the next emoji. With an edge at 50, they land at 48 and 66. The smile is then in the
  // text twice and "[酷]" once.
  for (const distanceFromEdge of [-2, 16]) await page.touchscreen.tap(x + width + distanceFromEdge, y + 16);
  await text.getByAltText('[酷]').waitFor();
  await panel.getByRole('button', { name: '爱心' }).tap();
  await text.getByAltText('[爱心]').waitFor();
  // Deletes the emoji that was inserted last, so the others have to remain.
  await panel.getByRole('button', { name: zh.deleteIt }).tap();
  await text.getByAltText('[爱心]').waitFor({ state: 'detached' });
  await screenshot('chat-emoji');
  await panel.getByText(zh.send).tap();
  const sent = list.getByRole('article').last();
  await sent.getByText('晚上见👋🏽').waitFor();
  // Needs `first()`, because the sent message contains the smile twice.
  await sent.getByAltText('[微笑]').first().waitFor();
  expect(await text.textContent()).toBe('');
});

it('a tap on a sticker sends the sticker', async () => {
  const { page, panel, list, screenshot } = await openChat({ messages: 1 });
  await page.getByRole('button', { name: zh.sticker }).tap();
  // Counts from zero, so this is the second tab. No send button is involved afterwards: the tap on
  // the sticker has to be enough.
  const stickerTab = panel.getByRole('tab').nth(1);
  await stickerTab.tap();
  await panel.getByRole('button', { name: '等等' }).tap();
  await list.getByAltText('等等').waitFor();
  await screenshot('chat-stickers');
});

it('a user can pick a photo, preview it and send it to another user', async () => {
  const { page, list, bob, screenshot } = await openChat({ messages: 1 });
  // Creates a plain picture in memory, so the test needs no image file on the disk.
  const picture = sharp({ create: { width: 600, height: 400, channels: 3, background: '#18b590' } });
  const file = { name: 'sea.jpg', mimeType: 'image/jpeg', buffer: await picture.jpeg().toBuffer() };
  await page.getByRole('button', { name: zh.album }).tap();
  // The wait has to begin before the tap that opens the file chooser, or the event could be
  // missed. It isn't awaited here, because the tap would then never happen.
  const chooser = page.waitForEvent('filechooser');
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await (await chooser).setFiles(file);
  await page.getByText(`${zh.done} (1)`).tap();
  const preview = page.getByTestId('image_preview');
  // Waits for the image to load, because its element can exist while it is still empty, and the
  // screenshot would show that.
  await preview.locator(loadedImage).waitFor();
  await screenshot('chat-photo-preview');
  await preview.getByText(zh.send).tap();
  await list.getByRole('button', { name: zh.image }).waitFor();
  await screenshot('chat-photo');

  const other = await signedInPhone({}, bob);
  // Ann was created without a nickname, so the test relies on `newUser` giving her this one by
  // default.
  await openConversation(other.page, '小满');
  const received = other.page.getByRole('log').getByRole('button', { name: zh.image });
  // The picture has to load on Bob's phone, which proves that it was uploaded and isn't just a
  // local preview on Ann's.
  await received.locator(loadedImage).waitFor();
});
