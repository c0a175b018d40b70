import { setTimeout as wait } from 'node:timers/promises';
import { createClient } from '@connectrpc/connect';
import type { Locator, Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, inject, it } from 'vitest';
import { User } from '@/api/schema/gen/im/v1/im_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { control, gateway, newUser } from './support/backEnd';
import { say } from './support/chatMessages';
import { drag } from './support/drag';
import { expectSameRowAfterRotation } from './support/expectSameRowAfterRotation';
import { longTimeout } from './support/longTimeout';
import { newPhone, type Phone } from './support/phone';
import { loggedInPreferences, signedInPhone } from './support/signIn';

/** A bit longer than the time within which the app takes two taps for a double tap. */
const DOUBLE_TAP_MS = 600;

/** Opens the Messages tab, and returns its conversations. */
async function openMessages({ page }: Phone) {
  await page.getByTestId('tab_chat').tap();
  return page.getByTestId(/^convo_item_/);
}

const rowOf = (page: Page, { userId }: { userId: number }) => page.getByTestId(`convo_item_quon-${userId}`);

/** Records the count on the app's icon. */
async function trackBadge(page: Page) {
  const shown = { badge: 0 };
  await page.exposeFunction('showBadge', (count: number) => {
    shown.badge = count;
  });
  await page.evaluate(() => {
    const { showBadge } = window as unknown as { showBadge(count: number): Promise<void> };
    navigator.setAppBadge = async (count = 0) => showBadge(count);
    navigator.clearAppBadge = async () => showBadge(0);
  });
  return shown;
}

it('the conversation, the tab and the app icon show the same unread count on all devices', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const first = await signedInPhone({}, ann);
  await openMessages(first);
  const icon = await trackBadge(first.page);
  const unread = ({ page }: Phone) =>
    Promise.all([
      rowOf(page, bob).getByTestId('unread').allTextContents(),
      page.getByTestId('tab_chat').locator('em').allTextContents(),
    ]);
  const shows = async (phone: Phone, count: number) => {
    const texts = count > 0 ? [String(count)] : [];
    await expect.poll(() => unread(phone), longTimeout).toEqual([texts, texts]);
  };
  await say(bob, ann, '在吗');
  await say(bob, ann, '今晚一起吃饭吗？');
  await shows(first, 2);
  await expect.poll(() => icon.badge, longTimeout).toBe(2);

  const second = await signedInPhone({}, ann);
  await openMessages(second);
  await shows(second, 2);
  await rowOf(second.page, bob).tap();
  await second.page.getByRole('log').getByText('今晚一起吃饭吗？').waitFor();
  await second.page.goBack();
  await shows(second, 0);

  await first.page.getByTestId('confirm_dialog').getByText('确认').tap();
  await shows(first, 0);
  await expect.poll(() => icon.badge, longTimeout).toBe(0);
}, 120_000);

it('no focus ring appears after the user has typed a message and gone back', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  await say(bob, ann, '在吗');
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  await openMessages(phone);
  await rowOf(page, bob).tap();
  await page.getByTestId('chat_text').tap();
  await page.keyboard.type('ok');
  await page.goBack();
  await page.locator('button:focus').waitFor();
  expect(await page.locator('button:focus-visible').count()).toBe(0);
});

it('a pinned conversation stays above newer ones', async () => {
  const [ann, bob, lin] = await Promise.all([newUser(), newUser(), newUser()]);
  const headers = { Authorization: `Bearer ${ann.token}` };
  await createClient(User, gateway()).setTop({ toUid: `quon-${bob.userId}`, top: true }, { headers });
  await say(bob, ann, '早');
  await say(lin, ann, '晚上好');
  const rows = await openMessages(await signedInPhone({}, ann));
  const isInOrder = async () => /早.*晚上好/.test((await rows.allTextContents()).join());
  await expect.poll(isInOrder, longTimeout).toBe(true);
});

it('a double tap beside the settings panel closes the panel, but opens no chat below it', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  await say(bob, ann, '在吗');
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  await openMessages(phone);
  await rowOf(page, bob).waitFor();
  const { y, height } = (await rowOf(page, bob).boundingBox())!;
  await page.getByTestId('message_main').getByRole('button', { name: '设置' }).tap();
  await page.mouse.dblclick(180, y + height / 2);
  await page.getByTestId('setting').waitFor({ state: 'hidden' });
  await page.waitForTimeout(DOUBLE_TAP_MS);
  expect(await page.getByTestId('chat').count()).toBe(0);
});

it('a deleted conversation stays deleted after a restart, and returns without its old messages', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  await say(bob, ann, '晚上好');
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  await openMessages(phone);
  await rowOf(page, bob).getByText('晚上好').waitFor();
  const row = page.getByRole('listitem').filter({ hasText: '晚上好' });
  const { y, height } = (await row.boundingBox())!;
  await drag(page, [300, y + height / 2], [120, y + height / 2]);
  await row.getByRole('button', { name: '删除' }).dblclick();
  // The second tap of a double tap doesn't confirm the deletion.
  await page.waitForTimeout(DOUBLE_TAP_MS);
  await row.getByRole('button', { name: '确认删除' }).tap();
  await row.waitFor({ state: 'detached' });

  await phone.restart();
  await openMessages(phone);
  await page.getByText('暂无新消息').waitFor();
  await say(bob, ann, '在吗');
  await rowOf(page, bob).getByText('在吗').tap();
  await page.getByRole('log').getByText('在吗').waitFor();
  expect(await page.getByRole('log').getByText('晚上好').count()).toBe(0);
});

const hasFocus = (element: Locator) => element.evaluate((one) => one === document.activeElement);

it('the keyboard can open a chat and a snap, and the focus returns to the conversation', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  const phone = await signedInPhone({ reducedMotion: 'reduce' }, ann);
  const { page } = phone;
  const picture = sharp({ create: { width: 60, height: 40, channels: 3, background: '#18b590' } });
  const body = await picture.png().toBuffer();
  await page.context().route(/flame\.png/, (route) => route.fulfill({ body }));
  const content = { type: 17, flame: { url: 'https://cdn.quon.test/flame.png' } };
  await control('say', { from: bob.userId, to: ann.userId, content });
  await openMessages(phone);
  await rowOf(page, bob).press('Enter');
  await page.getByRole('log').getByText('点击查看').press('Enter');
  const photo = page.getByTestId('snap_viewer');
  await photo.getByText('按住屏幕查看').waitFor();
  await photo.press('Enter');
  await photo.getByText('即将销毁').waitFor();
  await page.keyboard.press('Escape');
  await photo.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '返回' }).last().press('Enter');
  await expect.poll(() => hasFocus(rowOf(page, bob))).toBe(true);
});

it("the keyboard can delete a conversation, but holding down Enter doesn't skip the question", async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  await say(bob, ann, '在吗');
  const phone = await signedInPhone({ reducedMotion: 'reduce' }, ann);
  const { page } = phone;
  await openMessages(phone);
  await rowOf(page, bob).press('Enter');
  await page.getByRole('button', { name: '返回' }).last().press('Enter');
  await expect.poll(() => hasFocus(rowOf(page, bob))).toBe(true);

  // Moves the focus to the "Delete" button and back.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Shift+Tab');
  expect(await hasFocus(rowOf(page, bob))).toBe(true);

  await page.keyboard.press('Tab');
  for (let n = 0; n < 5; n++) await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  const confirm = page.getByRole('button', { name: '确认删除' });
  await confirm.waitFor();
  await page.waitForTimeout(DOUBLE_TAP_MS);
  expect(await hasFocus(confirm)).toBe(true);
  await page.keyboard.press('Enter');
  await rowOf(page, bob).waitFor({ state: 'detached' });
});

it('a chat with a banned account closes, and opens again with all messages after the ban', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  await say(bob, ann, '周六见');
  const ban = { userId: bob.userId, kind: 'account' };
  await control('ban', ban);
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  await openMessages(phone);
  await rowOf(page, bob).tap();
  await page.getByText('该用户已被封禁').waitFor();
  await page.getByTestId('tip_dialog').getByRole('button').tap();
  await page.getByTestId('chat').waitFor({ state: 'detached' });

  await control('unban', ban);
  await say(bob, ann, '我回来了');
  await phone.restart();
  await openMessages(phone);
  await rowOf(page, bob).getByText('我回来了').tap();
  for (const text of ['周六见', '我回来了']) await page.getByRole('log').getByText(text).waitFor();
}, 60_000);

it('a banned account stays in the list of people whom the user follows', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const headers = { Authorization: `Bearer ${ann.token}` };
  const relation = createClient(Relation, gateway());
  await relation.follow({ sourceId: bob.userId }, { headers });
  await control('ban', { userId: bob.userId, kind: 'account' });
  const { page } = await signedInPhone({}, ann);
  await page.getByRole('button', { name: '我的', exact: true }).tap();
  await page.getByRole('button', { name: '1 关注' }).tap();
  await page.getByTestId('friend').getByText('阿泽').waitFor();
  const { list } = await relation.getFollowing({}, { headers });
  expect(list.map(({ userId }) => userId)).toEqual([bob.userId]);
});

/** Opens a list with 24 conversations. `sendMessage` moves one of them to the top. */
async function openLongList() {
  const ann = await newUser();
  const people = await Promise.all(Array.from({ length: 24 }, () => newUser()));
  for (const person of people) await say(person, ann, '你好');
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  const rows = await openMessages(phone);
  await expect.poll(() => rows.count(), longTimeout).toBeGreaterThan(10);
  const list = page.getByTestId('conversations');
  return {
    phone,
    rows,
    list,
    scrollTo: (offset: number) => list.evaluate((element, top) => element.scrollTo(0, top), offset),
    sendMessage: () => say(people[0]!, ann, '在吗'),
    /** Waits until there is a conversation in the lower part of the screen. */
    untilFilled: () =>
      expect
        .poll(() =>
          page.evaluate(() =>
            Boolean(document.elementFromPoint(180, 500)?.closest('[data-testid^="convo_item_"]')),
          ),
        )
        .toBe(true),
  };
}

it('a long list of conversations shows rows at every scroll position', async () => {
  const { phone, rows, list, scrollTo, untilFilled } = await openLongList();
  const { page } = phone;
  await scrollTo(700);
  await untilFilled();
  await expectSameRowAfterRotation(page, list, '[data-testid^="convo_item_"]');
  await scrollTo(5000);
  await untilFilled();
  await rows.last().tap();
  await page.getByRole('log').waitFor();
  await page.goBack();
  await page.getByRole('log').waitFor({ state: 'detached' });
  await scrollTo(0);
  await scrollTo(5000);
  await untilFilled();
});

it('a long list shows rows again if the user has left the tab while the list was scrolling', async () => {
  const { phone, list, sendMessage, untilFilled } = await openLongList();
  await list.evaluate((element) => {
    const otherTab = document.querySelector<HTMLElement>('[data-testid="tab_me"]')!;
    element.addEventListener('scroll', () => otherTab.click(), { once: true });
    element.scrollTo(0, 300);
  });
  await sendMessage();
  await phone.page.getByTestId('tab_chat').getByText('25', { exact: true }).waitFor(longTimeout);
  await openMessages(phone);
  await untilFilled();
});

it('the conversations are shown with their names when the servers are unreachable', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  await say(bob, ann, '今晚一起吃饭吗？');
  const phone = await signedInPhone({}, ann);
  await openMessages(phone);
  const { page, errors } = phone;
  await rowOf(page, bob).getByText('阿泽').waitFor();

  await page.routeWebSocket(/\/(rpc|tcp)/, (socket) => socket.close());
  await phone.restart();
  await openMessages(phone);
  await rowOf(page, bob).getByText('今晚一起吃饭吗？').waitFor();
  expect(await rowOf(page, bob).textContent()).toMatch(/^阿泽.*1$/);
  errors.length = 0;
});

it('the Messages tab recovers from a failed first sync when the servers are back', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  await say(bob, ann, '今晚一起吃饭吗？');
  const { page, errors, restart } = await newPhone({
    preferences: await loggedInPreferences(inject('gatewayAddress'), ann),
  });
  let isDown = true;
  await page.routeWebSocket(/\/(rpc|tcp)/, (socket) => {
    if (isDown) socket.close();
    else socket.connectToServer();
  });
  await restart();
  await page.getByTestId('tab_chat').tap();
  await page.getByTestId('message_main').getByText('加载失败').waitFor();
  errors.length = 0;
  isDown = false;
  await rowOf(page, bob).getByText('今晚一起吃饭吗？').waitFor();
});

it('a received message updates only its own conversation in the list', async () => {
  const people = await Promise.all(['阿泽', '林屿', '木野'].map((nickname) => newUser({ nickname })));
  const ann = await newUser();
  for (const person of people) await say(person, ann, '你好');
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  const rows = await openMessages(phone);
  await expect.poll(() => rows.count(), longTimeout).toBe(3);
  await rowOf(page, people[0]!).getByText('阿泽').waitFor();
  await page.waitForTimeout(1500);
  const changed = await page.evaluateHandle(() => {
    const seen = new Set<string>();
    const record = (changes: MutationRecord[]) => {
      for (const { target } of changes) {
        const row = (target as Element).parentElement?.closest<HTMLElement>('[data-testid^="convo_item_"]');
        if (row) seen.add(row.dataset.testid!);
      }
    };
    const all = { childList: true, subtree: true, characterData: true, attributes: true };
    new MutationObserver(record).observe(document.querySelector('[data-testid="message_main"]')!, all);
    return seen;
  });
  await say(people[1]!, ann, '在吗');
  await rowOf(page, people[1]!).getByText('在吗').waitFor();
  expect(await changed.evaluate((seen) => [...seen])).toEqual([`convo_item_quon-${people[1]!.userId}`]);
});

it('a tap on a banner opens its chat, even if the banner disappears at that moment', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  await openMessages(phone);
  // A banner is only visible for three seconds, so start waiting for it before the message is sent.
  const banner = page.getByTestId('message_banner').filter({ hasText: '睡了吗' });
  const pressing = banner.evaluateHandle(tapAsItMoves, 'before' as const);
  const isPressed = () => Promise.race([pressing.then(() => true), wait(1000, false)]);
  // No banners appear in the first seconds after the start of the app, when it may show an ad.
  do await say(bob, ann, '睡了吗');
  while (!(await isPressed()));
  const press = await pressing;
  await press.evaluate(({ tapped }) => tapped);
  await page.getByTestId('chat').getByText('睡了吗').first().waitFor();
});

it.each(['before', 'after'] as const)(
  'a tap just %s the conversations move opens the one that the user saw',
  async (when) => {
    const names = ['阿泽', '林屿', '南风', '木野'];
    const ann = await newUser();
    const people = await Promise.all(names.map((nickname) => newUser({ nickname })));
    for (const person of people) await say(person, ann, '早');
    const phone = await signedInPhone({}, ann);
    const { page } = phone;
    const rows = await openMessages(phone);
    const namesInOrder = async () => {
      const texts = await rows.allTextContents();
      return texts.map((text) => names.find((name) => text.startsWith(name)));
    };
    await expect.poll(async () => (await namesInOrder()).toSorted(), longTimeout).toEqual(names.toSorted());

    const [, tappedName, , lastName] = await namesInOrder();
    const finger = await rows.nth(1).evaluateHandle(tapAsItMoves, when);
    await say(people[names.indexOf(lastName!)]!, ann, '在吗');
    await finger.evaluate(({ tapped }) => tapped);
    await page.getByTestId('chat').getByText(tappedName!, { exact: true }).first().waitFor();
  },
);

/** Taps an element just before or just after something else takes its place. Runs in the page. */
async function tapAsItMoves(pressed: Element, when: 'before' | 'after'): Promise<{ tapped: Promise<void> }> {
  const position = () => {
    const { left, top, height } = pressed.getBoundingClientRect();
    return [left + 100, top + height / 2] as const;
  };
  const nextFrame = () => new Promise(requestAnimationFrame);
  while (!pressed.contains(document.elementFromPoint(...position()))) await nextFrame();
  const [clientX, clientY] = position();
  const touch = { clientX, clientY, pointerId: 9, pointerType: 'touch', isPrimary: true, detail: 1 };
  const touched = () => document.elementFromPoint(clientX, clientY)!;
  const send = (type: string) =>
    touched().dispatchEvent(new PointerEvent(type, { ...touch, bubbles: true, cancelable: true }));
  if (when === 'before') send('pointerdown');
  const tap = async () => {
    while (pressed.contains(touched())) await nextFrame();
    if (when === 'after') send('pointerdown');
    send('click');
  };
  return { tapped: tap() };
}
