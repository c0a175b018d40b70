import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { control, newUser } from './support/backEnd';
import { drag } from './support/drag';
import { arrived, expectSeen } from './support/seen';
import { signedInPhone } from './support/signIn';

const FULL = 812;
const KEYBOARD = 300;

/** 阿泽 has written so many messages. */
async function openChat({ messages }: { messages: number }) {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  for (let number = 1; number <= messages; number++)
    await control('say', { from: bob.userId, to: ann.userId, text: `第${number}条` });
  const opened = await signedInPhone({}, ann);
  const { page } = opened;
  await openConversation(page, '阿泽');
  const list = page.getByRole('log');
  await list.getByText(`第${messages}条`).waitFor();
  return { ...opened, ann, bob, list, panel: page.getByTestId('emoji_panel') };
}

async function openConversation(page: Page, name: string) {
  await page.getByTestId('tab_chat').tap();
  // Above the chats stand people with a Sparkle, perhaps one of the same name.
  await page
    .getByTestId(/^convo_item/)
    .getByText(name)
    .first()
    .tap();
}

/** A phone's keyboard takes its room from the window, a while after a field has called it or let it go. */
async function moveKeyboard(page: Page, isUp: boolean) {
  await page.waitForTimeout(150);
  await page.setViewportSize({ width: 375, height: isUp ? FULL - KEYBOARD : FULL });
}

/** Every place that the newest message has in a frame until `stop` is called. */
async function followNewest(page: Page) {
  const places = await page.evaluateHandle(() => {
    const seen = { places: new Set<number>(), done: false };
    const look = () => {
      const row = [...document.querySelectorAll('[role="log"] article')].at(-1)!;
      seen.places.add(Math.round(row.getBoundingClientRect().bottom));
      if (!seen.done) requestAnimationFrame(look);
    };
    look();
    return seen;
  });
  return {
    stop: () =>
      places.evaluate((seen) => {
        seen.done = true;
        return [...seen.places];
      }),
  };
}

it('the messages stand still while keyboard and stickers change places', async () => {
  const { page, panel, list } = await openChat({ messages: 15 });
  await page.getByTestId('chat_text').tap();
  await moveKeyboard(page, true);
  const newest = await followNewest(page);
  await page.getByRole('button', { name: '表情' }).tap();
  await moveKeyboard(page, false);
  await panel.waitFor();
  await page.getByRole('button', { name: '键盘' }).tap();
  await moveKeyboard(page, true);
  await panel.waitFor({ state: 'hidden' });
  await page.getByRole('button', { name: '表情' }).tap();
  await moveKeyboard(page, false);
  await panel.waitFor();
  await page.waitForTimeout(700);
  expect(await newest.stop()).toHaveLength(1);
  // Beside another app there is less room than the keyboard took, and still all of the panel.
  await page.setViewportSize({ width: 375, height: 380 });
  await expectSeen(panel.getByRole('button', { name: '发送' }));
  await page.setViewportSize({ width: 375, height: FULL });

  // Back closes the panel first.
  await page.goBack();
  await panel.waitFor({ state: 'hidden' });
  await list.getByText('第15条').waitFor();
});

it("a message's menu leaves the keyboard up, and stays beside its message whatever moves that", async () => {
  const { page, list, ann, bob } = await openChat({ messages: 15 });
  const text = page.getByTestId('chat_text');
  await text.tap();
  await moveKeyboard(page, true);
  const message = list.getByText('第14条');
  const { x, y } = (await message.boundingBox())!;
  await drag(page, [x + 5, y + 5], [x + 5, y + 5], { hold: 700 });
  const menu = page.getByTestId('bubble_menu');
  const gap = async () => {
    const { y, height } = (await menu.boundingBox())!;
    return Math.abs((await message.boundingBox())!.y - y - height);
  };
  await expect.poll(gap).toBeLessThan(20);
  expect(await text.evaluate((field) => field === document.activeElement)).toBe(true);
  await moveKeyboard(page, false);
  await expect.poll(gap).toBeLessThan(20);
  await control('say', { from: bob.userId, to: ann.userId, text: '还有一件事' });
  await list.getByText('还有一件事').waitFor();
  await expect.poll(gap).toBeLessThan(20);
});

it.each([
  ['early', { rest: 700 }],
  ['late', { hold: 700 }],
])(
  'a finger opens the menu of a message once, also when the phone tells %s that it rests',
  async (_, time) => {
    const { page, list } = await openChat({ messages: 2 });
    const message = list.getByText('第2条');
    const { x, y } = (await message.boundingBox())!;
    const tell = () =>
      message.evaluate((text) => {
        const finger = { pointerType: 'touch', bubbles: true, cancelable: true };
        getSelection()!.selectAllChildren(text);
        text.dispatchEvent(new PointerEvent('contextmenu', finger));
      });
    await drag(page, [x + 5, y + 5], [x + 5, y + 5], { ...time, halfway: tell });
    await page.getByTestId('bubble_menu').waitFor();
    expect(await page.evaluate(() => String(getSelection()))).toBe('');
  },
);

it('what somebody has scrolled back to stands still while the stickers come and go', async () => {
  const { page, panel, list } = await openChat({ messages: 40 });
  await list.evaluate((element) => element.scrollTo(0, -400));
  await page.waitForTimeout(300);
  const newest = await followNewest(page);
  await page.getByRole('button', { name: '表情' }).tap();
  await panel.waitFor();
  await page.waitForTimeout(500);
  await page.goBack();
  await panel.waitFor({ state: 'hidden' });
  await page.waitForTimeout(500);
  expect(await newest.stop()).toHaveLength(1);
});

it('emoji go into the text, stickers go out at once', async () => {
  const { page, panel, list, screenshot } = await openChat({ messages: 1 });
  const text = page.getByTestId('chat_text');
  await text.tap();
  await page.keyboard.type('晚上见👋🏽');
  await page.getByRole('button', { name: '表情' }).tap();
  const smile = panel.getByRole('button', { name: '微笑' });
  await smile.tap();
  // Two thumbs in haste, near the edge between two of them.
  const { x, y, width } = (await smile.boundingBox())!;
  for (const side of [-2, 16]) await page.touchscreen.tap(x + width + side, y + 16);
  await text.getByAltText('[酷]').waitFor();
  await panel.getByRole('button', { name: '爱心' }).tap();
  await text.getByAltText('[爱心]').waitFor();
  await panel.getByRole('button', { name: '删除' }).tap();
  await text.getByAltText('[爱心]').waitFor({ state: 'detached' });
  await screenshot('chat-emoji');
  await panel.getByText('发送').tap();
  const sent = list.getByRole('article').last();
  await sent.getByText('晚上见👋🏽').waitFor();
  await sent.getByAltText('[微笑]').first().waitFor();
  expect(await text.textContent()).toBe('');

  await panel.getByRole('tab').nth(1).tap();
  await panel.getByRole('button', { name: '等等' }).tap();
  await list.getByAltText('等等').waitFor();
  await screenshot('chat-stickers');
});

it('a photo from the album reaches the other one, once its sender has seen it', async () => {
  const { page, list, bob, screenshot } = await openChat({ messages: 1 });
  const picture = sharp({ create: { width: 600, height: 400, channels: 3, background: '#18b590' } });
  const file = { name: 'sea.jpg', mimeType: 'image/jpeg', buffer: await picture.jpeg().toBuffer() };
  await page.getByRole('button', { name: '相册' }).tap();
  const chooser = page.waitForEvent('filechooser');
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await (await chooser).setFiles(file);
  await page.getByText('完成 (1)').tap();
  const preview = page.getByTestId('image_preview');
  await preview.locator(arrived).waitFor();
  await screenshot('chat-photo-preview');
  await preview.getByText('发送').tap();
  await list.getByRole('button', { name: '图片' }).waitFor();
  await screenshot('chat-photo');

  const other = await signedInPhone({}, bob);
  await openConversation(other.page, '小满');
  const received = other.page.getByRole('log').getByRole('button', { name: '图片' });
  await received.locator(arrived).waitFor();
});
