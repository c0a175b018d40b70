import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { control, newUser } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { openLink } from './support/openLink';
import { newPhone } from './support/phone';
import { findPostWithVideo, newPost } from './support/posts';
import { signedInPhone } from './support/signIn';

/** A window in which the app is used with a mouse and real keys. */
const desktop = { hasTouch: false, deviceScaleFactor: 1, viewport: { width: 1440, height: 900 } };
/** Messages travel in no time; a busy machine may need some. */
const soon = { timeout: 20_000 };

/** A mouse on its way to the side, its button still down. */
async function pull(page: Page, x: number, y: number, way: number) {
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + way, y, { steps: 8 });
}

it('a mouse moves what goes on to the side, without a click on it, and lets go of it however its button came up', async () => {
  const { page } = await signedInPhone({ ...desktop, language: 'en' });
  await page.getByTestId('main').waitFor();
  await openLink(page, '/me_vip_pop');
  const chip = page.getByRole('button', { name: 'Privacy Protection' });
  const place = async () => (await chip.boundingBox())!.x;
  // Waits until the page has come to rest, and may move the row meanwhile.
  await chip.hover();
  await chip.evaluate(({ parentElement }) => parentElement!.scrollTo(0, 0));
  const { x, y, width, height } = (await chip.boundingBox())!;
  const [middle, line] = [x + width / 2, y + height / 2];
  await pull(page, middle, line, -60);
  // A pressed button is a little smaller.
  expect(await place()).toBeCloseTo(x - 60, -1);
  // A menu has kept the button's way up to itself.
  await chip.dispatchEvent('pointermove', { pointerType: 'mouse', buttons: 0, bubbles: true });
  await page.waitForTimeout(300);
  await page.mouse.move(middle, line);
  expect(await place()).toBeCloseTo(x - 60, -1);
  await page.mouse.up();

  // Nor does it click where there is no way to go.
  await chip.evaluate(({ parentElement }) => parentElement!.scrollTo(0, 0));
  await pull(page, middle, line, 30);
  await page.mouse.up();
  expect(await chip.getAttribute('aria-pressed')).toBe('false');
});

it('a mouse marks the words of a post, and the page stays', async () => {
  const { postId } = await newPost('今晚的风很轻，适合沿着江边走一走');
  const { page } = await signedInPhone(desktop);
  await page.getByTestId('main').waitFor();
  await openLink(page, `quonapp://post?id=${postId}`);
  const text = page.getByText('今晚的风很轻').last();
  await text.click();
  const { x, y } = (await text.boundingBox())!;
  await pull(page, x + 2, y + 10, 150);
  expect((await text.boundingBox())!.x).toBe(x);
  await page.mouse.up();
  expect(await page.evaluate(() => String(getSelection()))).toContain('今晚的风');
});

it('whoever comments with keys goes on at the same place', async () => {
  const { postId } = await newPost('晚风');
  const { page } = await signedInPhone(desktop);
  await openLink(page, `quonapp://post?id=${postId}`);
  const invitation = page.getByTestId('bottom').getByRole('button').first();
  await invitation.press('Enter');
  await page.getByTestId('comment_text_field').waitFor();
  await page.keyboard.type('好舒服');
  await page.keyboard.press('Enter');
  await page.getByText('好舒服').waitFor();
  await expect.poll(() => invitation.evaluate((button) => button === document.activeElement)).toBe(true);
});

it('Escape closes the comments over a video, and leaves the video', async () => {
  const { postId } = await findPostWithVideo();
  const { page } = await signedInPhone(desktop);
  // Nor do two in a row end the app.
  for (let press = 1; press <= 2; press++) await page.keyboard.press('Escape');
  await openLink(page, `quonapp://post/video?id=${postId}`);
  const open = page.getByTestId('post_video').getByRole('button', { name: /^评论/ }).first();
  await open.click();
  const sheet = page.getByTestId('comments_sheet');
  await expectVisible(sheet.getByText('评论', { exact: true }));
  await page.keyboard.press('Escape');
  await expect.poll(() => sheet.getAttribute('inert')).not.toBeNull();
  await page.keyboard.press('Escape');
  await page.waitForTimeout(500);
  await expectVisible(open);
});

it('whoever has scrolled back to the end of a chat sees the next message', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  await control('say', { from: ben.userId, to: ann.userId, text: '你好' });
  await control('more-messages', { from: ben.userId, to: ann.userId, count: 40 });
  const { page } = await signedInPhone(desktop, ann);
  await page.getByTestId('main').waitFor();
  await openLink(page, `quonapp://convo/chat?imid=quon-${ben.userId}&type=1`);
  const list = page.getByRole('log');
  await list.locator('article').nth(5).waitFor(soon);
  // Where a list comes to rest depends on the fractions of a pixel in its size.
  for (let width = 391; width < 399; width++) {
    await page.setViewportSize({ width, height: 852 });
    await list.hover();
    for (const way of [-700, 2000]) {
      await page.mouse.wheel(0, way);
      await page.waitForTimeout(300);
    }
    await control('say', { from: ben.userId, to: ann.userId, text: `还在吗 ${width}` });
    const message = list.getByText(`还在吗 ${width}`);
    await message.waitFor(soon);
    await page.waitForTimeout(500);
    const [seen, room] = await Promise.all([message.boundingBox(), list.boundingBox()]);
    expect(seen!.y + seen!.height).toBeLessThan(room!.y + room!.height);
  }
});

it('whoever has keys types on, in a chat that has just opened, after an emoji and beside a panel', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  const { page } = await signedInPhone(desktop, ann);
  await page.getByTestId('main').waitFor();
  await openLink(page, `quonapp://convo/chat?imid=quon-${ben.userId}&type=1`);
  await page.getByTestId('chat_text').waitFor();
  await page.keyboard.type('one');
  await page.getByRole('button', { name: '表情' }).click();
  await page.getByTestId('emoji_panel').getByRole('button', { name: '微笑' }).click();
  await page.keyboard.type(' two');
  await page.getByTestId('chat_pannel_bar').getByRole('button', { name: '键盘' }).click();
  await page.getByRole('button', { name: '更多' }).last().click();
  await page.keyboard.type(' three');
  await page.keyboard.press('Enter');
  await page.getByRole('log').getByText('one two three').waitFor(soon);
});

/** Pastes where the focus is, as a screenshot from another program. */
const pastePicture = (page: Page) =>
  page.evaluate(async () => {
    const clipboardData = new DataTransfer();
    const picture = await new OffscreenCanvas(300, 200).getContext('2d')!.canvas.convertToBlob();
    clipboardData.items.add(new File([picture], 'image.png', { type: 'image/png' }));
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    document.activeElement!.dispatchEvent(paste);
  });

it('pictures that are pasted into a chat, or pasted and dropped on a new post, go with it', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  const { page } = await signedInPhone(desktop, ann);
  await page.getByTestId('main').waitFor();
  await openLink(page, `quonapp://convo/chat?imid=quon-${ben.userId}&type=1`);
  await page.getByTestId('chat_text').click();
  await pastePicture(page);
  await page.getByTestId('permission_notice').getByRole('button').first().click();
  await page.getByText('完成 (1)').click();
  await page.getByTestId('image_preview').getByText('发送').click();
  await page.getByRole('log').getByRole('button', { name: '图片' }).waitFor(soon);

  await page.goBack();
  await page.getByTestId('tab_post').click();
  await page.getByRole('button', { name: '发布' }).click();
  await page.getByTestId('publish_text').click();
  await pastePicture(page);
  await page.getByText('完成 (1)').click();
  // Beside the phone, as nobody aims there.
  const files = [fileURLToPath(new URL('../assets/app_icon.png', import.meta.url))];
  const browser = await page.context().newCDPSession(page);
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files, dragOperationsMask: 1 };
    await browser.send('Input.dispatchDragEvent', { type, x: 200, y: 400, data });
  }
  await page.getByText('完成 (2)').click();
  await expect.poll(() => page.getByTestId('publish').getByRole('button', { name: '删除' }).count()).toBe(2);
});

it('at a keyboard, the number, Tab, the password and Enter log in', async () => {
  const { phone: number, password } = await newUser();
  const { page } = await newPhone(desktop);
  await page.getByText('同意并继续').click();
  await page.getByRole('checkbox').click();
  await page.getByRole('button', { name: '密码登录' }).click();
  await page.getByPlaceholder('请输入手机号').click();
  await page.keyboard.type(number);
  await page.keyboard.press('Tab');
  await page.keyboard.type(password);
  await page.keyboard.press('Enter');
  await page.getByTestId('main').waitFor(soon);
});

it('at a keyboard, Tab leads into another company’s screen, and Escape back from it', async () => {
  const { page } = await newPhone(desktop);
  await page.getByText('同意并继续').click();
  await page.getByRole('checkbox').click();
  await page.getByRole('button', { name: '手机号登录' }).press('Enter');
  const carrier = page.getByTestId('vendor_screen');
  await carrier.waitFor();
  await page.keyboard.press('Tab');
  await expectVisible(carrier.locator('button:focus'));
  await page.keyboard.press('Escape');
  await carrier.waitFor({ state: 'detached' });
});

it('whoever begins a post types at once', async () => {
  const { page } = await signedInPhone(desktop);
  await page.getByTestId('tab_post').click();
  await page.getByRole('button', { name: '发布' }).click();
  await page.getByTestId('publish_text').waitFor();
  await page.keyboard.type('hello');
  await expect.poll(() => page.getByTestId('publish_text').innerText()).toBe('hello');
});

it('a mouse gets at what can be done with a chat, and by its wheel at all of the phone in a low window', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  await control('say', { from: ben.userId, to: ann.userId, text: '你好' });
  const { page } = await signedInPhone({ ...desktop, viewport: { width: 900, height: 500 } }, ann);
  await page.getByTestId('tab_chat').click();
  const row = page.locator('[data-testid^=convo_item_]').first();
  await row.click({ button: 'right' });
  await expectVisible(page.getByRole('button', { name: '隐藏' }).first());
  await row.click();

  const [top, foot] = [page.getByRole('heading', { name: '消息' }), page.getByTestId('tab_me')];
  for (const [way, end] of [
    [-3000, top],
    [3000, foot],
  ] as const) {
    await row.hover();
    await expect
      .poll(async () => {
        await page.mouse.wheel(0, way);
        const { y, height } = (await end.boundingBox())!;
        return y >= 0 && y + height <= 500;
      }, soon)
      .toBe(true);
  }
});
