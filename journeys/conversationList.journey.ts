/*
 * Checks the order, scrolling, offline content, unread count and rendering of the conversation
 * list, and that taps reach the right chat while things move on screen. Most tests create users,
 * let them write to Ann through the back end, and then sign in on her phone to look at the rows.
 * Two of them run `tapAsItMoves` inside the page, because a tap sent from the test couldn't be
 * timed to a single frame. Waits that look redundant let the list settle, so that later changes
 * can be traced to one message.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { createClient } from '@connectrpc/connect';
import { expect, it } from 'vitest';
import { User } from '@/api/schema/gen/im/v1/im_pb';
import { gateway, newUser } from './support/backEnd';
import { say } from './support/chatMessages';
import { openMessages, rowOf } from './support/conversations';
import { deleteFiles } from './support/deleteFiles';
import { expectSameRowAfterRotation } from './support/expectSameRowAfterRotation';
import { longTimeout } from './support/longTimeout';
import { signedInPhone } from './support/signIn';

it('a pinned conversation stays above newer conversations', async () => {
  const [ann, bob, lin] = await Promise.all([newUser(), newUser(), newUser()]);
  const headers = { Authorization: `Bearer ${ann.token}` };
  await createClient(User, gateway()).setTop({ toUid: `quon-${bob.userId}`, top: true }, { headers });
  // Bob writes first, so by time alone Lin would be on top. Only the pin can put 早 before 晚上好.
  await say(bob, ann, '早');
  await say(lin, ann, '晚上好');
  const rows = await openMessages(await signedInPhone({}, ann));
  const isInOrder = async () => /早.*晚上好/.test((await rows.allTextContents()).join());
  await expect.poll(isInOrder, longTimeout).toBe(true);
});

/** Opens a list with 24 conversations. `sendMessage` moves one of them to the top. */
async function openLongList() {
  const ann = await newUser();
  const people = await Promise.all(Array.from({ length: 24 }, () => newUser()));
  // One message at a time, so that the first person has the oldest conversation. A new message
  // from that person then has the longest way to the top.
  for (const person of people) await say(person, ann, '你好');
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  const rows = await openMessages(phone);
  // This is satisfied by 11 rows, so tests can't rely on all 24 being in the document at once.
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
  // Browsers clamp an offset beyond the end, so a large number scrolls to the bottom.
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

it('a long conversation list isn’t blank after the user switches tabs while scrolling', async () => {
  const { phone, list, sendMessage, untilFilled } = await openLongList();
  // The listener runs in the page and switches tabs on the first scroll event. It must be added
  // before the scrolling starts, and `once` keeps later scrolling from switching tabs again.
  await list.evaluate((element) => {
    const otherTab = document.querySelector<HTMLElement>('[data-testid="tab_me"]')!;
    element.addEventListener('scroll', () => otherTab.click(), { once: true });
    element.scrollTo(0, 300);
  });
  await sendMessage();
  // 24 people wrote once and one of them wrote again, which makes 25 unread messages. Seeing that
  // number proves that the message arrived while the list was hidden.
  await phone.page.getByTestId('tab_chat').getByText('25', { exact: true }).waitFor(longTimeout);
  await openMessages(phone);
  await untilFilled();
});

it('the conversation list still shows names and messages when the servers are unreachable', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  await say(bob, ann, '今晚一起吃饭吗？');
  const phone = await signedInPhone({}, ann);
  await openMessages(phone);
  const { page } = phone;
  await rowOf(page, bob).getByText('阿泽').waitFor();

  // The route applies only to sockets opened from now on, so the restart is needed to cut the app
  // off.
  await page.routeWebSocket(/\/(rpc|tcp)/, (socket) => socket.close());
  await phone.restart();
  await openMessages(phone);
  await rowOf(page, bob).getByText('今晚一起吃饭吗？').waitFor();
  // The row must begin with the nickname and end with the count for Bob's one unread message.
  expect(await rowOf(page, bob).textContent()).toMatch(/^阿泽.*1$/);
});

it('the unread count includes all conversations after the browser has deleted the message database', async () => {
  const [ann, bob, lin] = await Promise.all([newUser(), newUser(), newUser()]);
  await say(bob, ann, '早');
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  await openMessages(phone);
  await rowOf(page, bob).getByText('早').waitFor(longTimeout);
  await deleteFiles(page);
  await say(lin, ann, '晚上好');
  await rowOf(page, lin).getByText('晚上好').waitFor(longTimeout);
  // One message from Bob and one from Lin. If the deleted conversation were left out, the count
  // would be 1.
  await expect.poll(() => page.getByTestId('tab_chat').innerText(), longTimeout).toContain('2');
});

it('a received message re-renders only one row of the conversation list', async () => {
  const people = await Promise.all(['阿泽', '林屿', '木野'].map((nickname) => newUser({ nickname })));
  const ann = await newUser();
  for (const person of people) await say(person, ann, '你好');
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  const rows = await openMessages(phone);
  await expect.poll(() => rows.count(), longTimeout).toBe(3);
  await rowOf(page, people[0]!).getByText('阿泽').waitFor();
  // After the start, the list still loads data that changes other rows.
  await page.waitForTimeout(1500);
  // The handle refers to the live set in the page, so the observer can keep adding rows to it
  // until the test reads it at the end.
  const changed = await page.evaluateHandle(() => {
    const seen = new Set<string>();
    const record = (changes: MutationRecord[]) => {
      for (const { target } of changes) {
        // The search begins at the parent because a changed text node has no `closest`. As a
        // result, changes to the attributes of a row element itself don't count, only changes
        // inside it.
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

it('tapping a message banner opens the chat, even if the banner is just disappearing', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  await openMessages(phone);
  // A banner is only visible for three seconds, so start waiting for it before the message is sent.
  const banner = page.getByTestId('message_banner').filter({ hasText: '睡了吗' });
  const pressing = banner.evaluateHandle(tapAsItMoves, 'before' as const);
  // Gives each message one second to produce a banner that gets pressed. On false, the poll sends
  // another message, while the same `pressing` goes on waiting.
  const isPressed = () => Promise.race([pressing.then(() => true), wait(1000, false)]);
  // The app shows no banners in its first seconds, because an ad may cover the screen then.
  await expect.poll(() => say(bob, ann, '睡了吗').then(isPressed), longTimeout).toBe(true);
  const press = await pressing;
  await press.evaluate(({ tapped }) => tapped);
  await page.getByTestId('chat').getByText('睡了吗').first().waitFor();
});

it.each(['before', 'after'] as const)(
  'a tap just %s the conversations are reordered opens the chat under the user’s finger',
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
    // Both sides are sorted because only the presence of all four names matters here. The actual
    // order is read below, once the list has settled.
    await expect.poll(async () => (await namesInOrder()).toSorted(), longTimeout).toEqual(names.toSorted());

    // Like a user, tap in a list that has settled after the start.
    await page.waitForTimeout(1500);
    // The message comes from the last row, which moves to the top and pushes the others down. With
    // rows A, B, C, D the order becomes D, A, B, C, so A now lies under a finger that aimed at B.
    // B's chat is expected in both cases.
    const [, tappedName, , lastName] = await namesInOrder();
    // This must finish before the message is sent, so that the position is fixed, and in the first
    // case pressed, while the old order is still shown.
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
  // Wait until the element is really on top at its own position, for example after it has slid in.
  // The position is measured again in each frame, and stays fixed from the next line on.
  while (!pressed.contains(document.elementFromPoint(...position()))) await nextFrame();
  const [clientX, clientY] = position();
  const touch = { clientX, clientY, pointerId: 9, pointerType: 'touch', isPrimary: true, detail: 1 };
  // Looked up again for each event, so the press and the click can hit different elements, as they
  // do when something moves under a finger.
  const touched = () => document.elementFromPoint(clientX, clientY)!;
  const send = (type: string) =>
    touched().dispatchEvent(new PointerEvent(type, { ...touch, bubbles: true, cancelable: true }));
  if (when === 'before') send('pointerdown');
  const tap = async () => {
    while (pressed.contains(touched())) await nextFrame();
    if (when === 'after') send('pointerdown');
    send('click');
  };
  // The promise is wrapped in an object because an async function would otherwise wait for it.
  // This way the caller gets control back before the click and can trigger the move that the loop
  // is waiting for.
  return { tapped: tap() };
}
