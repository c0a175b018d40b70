/*
 * Plays through conversations between two users, from read marks, quotes and recalls to refused
 * messages, scam warnings and scrolling in long chats. Some tests sign in both users, while others
 * let the second user write through `say` and look at one phone. Playwright looks up a locator
 * again on every use, so a `list` from before a restart or a return to the chat still works
 * afterwards. Checks that something is absent come after a wait for a visible result, because
 * `count()` doesn't wait.
 */
import { createClient } from '@connectrpc/connect';
import type { Locator } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import { Blacklist, Setting } from '@/api/schema/gen/sns/v1/sns_pb';
import zh from '@/app/texts/zh.json';
import { control, gateway, newUser } from './support/backEnd';
import { chooseFromMenu, longPress, say, send, textsOf } from './support/chatMessages';
import { drag } from './support/drag';
import { expectSameRowAfterRotation } from './support/expectSameRowAfterRotation';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { openChat } from './support/openChat';
import { openSharedChat } from './support/openSharedChat';
import { signedInPhone } from './support/signIn';
import { untilStill } from './support/untilStill';
import { waitForUserPage } from './support/waitForUserPage';

/**
 * In CSS pixels. A row whose top is below this value starts above the lower edge of the screen.
 */
const SCREEN_HEIGHT = 812;

it('a message appears on the receiver’s phone, and the sender sees when it was read', async () => {
  const { bensPhone, annsList, bensList } = await openSharedChat();
  await send(bensPhone.page, '在的，怎么了？');
  await annsList.getByText('在的，怎么了？').waitFor();
  // The message has to be displayed on Ann's phone first, because her open chat is what turns the
  // mark on Ben's phone to "seen".
  await bensList.getByText(zh.seen).waitFor();
});

it('a reply shows the quoted message on the receiver’s phone', async () => {
  const { annsPhone, bensPhone, annsList, bensList } = await openSharedChat();
  await send(bensPhone.page, '在的，怎么了？');
  await annsList.getByText('在的，怎么了？').waitFor();
  await chooseFromMenu(annsPhone.page, '在的，怎么了？', zh.quote);
  await send(annsPhone.page, '没事，问候一下');
  // Ben's list contains the quoted words twice, in his own message and in the reply. The search is
  // therefore limited to the row of the reply.
  const answer = bensList.locator('article').filter({ hasText: '没事，问候一下' });
  await answer.getByText('本: 在的，怎么了？').waitFor();
});

it('a recalled message disappears from the receiver’s phone, even while its menu is open', async () => {
  const { annsPhone, bensPhone, annsList, bensList } = await openSharedChat();
  await send(annsPhone.page, '发错了');
  const mistake = bensList.getByText('发错了');
  // Shows that the message has reached Ben's open chat, so his phone has a bubble to press before
  // Ann recalls it.
  await annsList.getByText(zh.seen).waitFor();

  // A long press on the edge of the bubble opens its menu, and not the profile of the avatar next to it.
  await untilStill(bensPhone.page);
  // The box is a snapshot. If the list still moved after this line, the press would land next to
  // the bubble.
  const { x, y, height } = (await mistake.boundingBox())!;
  const edge = [x + 1, y + height / 2] as const;
  const bensMenu = bensPhone.page.getByTestId('bubble_menu');
  // Start and end are the same point, which makes this a press without movement. It lasts until
  // the menu is there, instead of a fixed time.
  await drag(bensPhone.page, edge, edge, { steps: 1, holdUntil: () => bensMenu.waitFor() });

  await chooseFromMenu(annsPhone.page, '发错了', zh.recall);
  await annsList.getByText(zh.youRecalledMessage).waitFor();
  await bensList.getByText(zh.heRecalledMessage).waitFor();
  // The recall has to close Ben's menu too, or he could still quote or copy a message that no
  // longer exists.
  await bensMenu.waitFor({ state: 'detached' });
  expect(await mistake.count()).toBe(0);
  await bensPhone.screenshot('chat');
});

it('the menu of a message can delete the message', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const { page } = await signedInPhone({}, ann);
  const list = await openChat(page, ben);
  for (const text of ['在吗', '晚安']) await send(page, text);
  // Waits for the server's answer before the deletion, so this test covers a message that was
  // sent, and not one that is still pending.
  await list.getByText(zh.unread).waitFor();
  await chooseFromMenu(page, '晚安', zh.deleteIt);
  await list.getByText('晚安').waitFor({ state: 'detached' });
  expect(await textsOf(page)).toEqual(['在吗']);
});

describe('a long message', () => {
  // Puts line breaks between the copies but none at the end, so a count of 90 gives exactly 90
  // lines.
  const linesOf = (text: string, count: number) => Array(count).fill(text).join('\n');

  /** Opens a chat with a message of 90 lines. `expand` shows all lines, and `collapse` the first ones. */
  async function openLongMessage() {
    const [ann, ben] = await Promise.all([newUser(), newUser()]);
    await say(ben, ann, linesOf('山', 90));
    const { page } = await signedInPhone({}, ann);
    // This locator means the first rendered row at the time of each use. Messages that arrive
    // later must come after the long one, or `top` and the buttons would refer to another row.
    const message = (await openChat(page, ben)).locator('article').first();
    // The two buttons replace each other, so the appearance of `nextName` proves that the tap has
    // worked. `top` would return a position in the middle of the movement without the wait for a
    // still page.
    const tapButton = async (name: string, nextName: string) => {
      await message.getByRole('button', { name }).tap();
      await message.getByRole('button', { name: nextName }).waitFor();
      await untilStill(page);
    };
    return {
      ann,
      ben,
      page,
      top: async () => (await message.boundingBox())!.y,
      expand: () => tapButton(zh.expand, zh.collapse),
      collapse: () => tapButton(zh.collapse, zh.expand),
    };
  }

  it('stays in place when the user expands it', async () => {
    const { top, expand } = await openLongMessage();
    const topBefore = await top();
    await expand();
    // Allows less than two pixels in either direction, which covers rounding but not a jump by
    // even one line of text.
    expect(Math.abs((await top()) - topBefore)).toBeLessThan(2);
  });

  it('is still on the screen when the user collapses it after newer messages have arrived', async () => {
    const { ann, ben, page, top, expand, collapse } = await openLongMessage();
    await expand();
    // Two messages of 20 lines each make the chat much longer below the expanded one. The "2" in
    // the next step confirms that both have arrived before the collapse.
    for (const text of ['好', '嗯']) await say(ben, ann, linesOf(text, 20));
    await page.getByTestId('missed_messages').getByText('2').waitFor();
    await collapse();
    // The position is relative to the window, so a negative value would mean that the start of the
    // message has moved out above the screen.
    expect(await top()).toBeGreaterThan(0);
  });
});

it('the message button on a profile returns to the open chat without losing unsent text', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  await say(ben, ann, '在吗');
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  const list = await openChat(page, ben);
  await page.getByTestId('chat_text').tap();
  // The text is typed but never sent, so it exists in the input field alone when the profile
  // opens.
  await page.keyboard.type('在的，我');
  await list.getByRole('button', { name: zh.avatar }).tap();
  const profile = await waitForUserPage(page);
  await profile.getByText(zh.chatWithHim).tap();
  await profile.waitFor({ state: 'detached' });
  await expectVisible(page.getByText('在的，我'));
  // One chat page means that the button went back to the existing chat. A second one on top of it
  // could show the same text and still break the way back.
  expect(await page.getByTestId('chat').count()).toBe(1);
});

it('a message that the server has refused shows the reason, even after a restart', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  // The token is Ben's, so the setting and the blacklist entry below apply to what others may send
  // to him.
  const headers = { Authorization: `Bearer ${ben.token}` };
  const settings = createClient(Setting, gateway());
  await settings.updateUserPrivacySetting({ onlyOneMsgFromStranger: true }, { headers });
  const phone = await signedInPhone({}, ann);
  const list = await openChat(phone.page, ben);
  await send(phone.page, '你好');
  // The first message must be accepted before the second is sent, because the limit allows one.
  // "你好" then uses it up, and "在吗" is refused.
  await list.getByText(zh.unread).waitFor();
  await send(phone.page, '在吗');
  await list.getByText(zh.messageLimit).waitFor();

  // With Ann on the blacklist, the third message is refused for a different reason, so the two
  // texts can be told apart.
  await createClient(Blacklist, gateway()).add({ sourceId: ann.userId }, { headers });
  await send(phone.page, '再见');
  await list.getByText(zh.messageRejected).waitFor();
  await phone.restart();
  await openChat(phone.page, ben);
  await list.getByText(zh.messageRejected).waitFor();
  // Refused messages stay in the sender's list, in their original order, also after the restart.
  expect(await textsOf(phone.page)).toEqual(['你好', '在吗', '再见']);
});

it('a message that asks for a verification code shows a scam warning', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  await say(ben, ann, '把短信验证码发给我');
  const { page } = await signedInPhone({}, ann);
  await openChat(page, ben);
  await page.getByTestId('scam_warning').getByRole('button', { name: zh.report }).tap();
  await page.getByText(zh.reportSelectReason).waitFor();
});

it('a message from support about verification codes shows no scam warning', async () => {
  const { page } = await signedInPhone({}, await newUser());
  await page.getByRole('button', { name: zh.meTab, exact: true }).tap();
  await page.getByTestId('main').getByRole('button', { name: zh.more }).tap();
  await page.getByText(zh.onlineHelp).tap();
  // This text doesn't contain "短信验证码", so the match in the next step has to come from the answer.
  // The warning can be ruled out once that answer is displayed.
  await send(page, '忘记密码了');
  await page.getByRole('log').getByText('短信验证码').waitFor();
  expect(await page.getByTestId('scam_warning').count()).toBe(0);
});

/** Opens a chat with 300 messages, and scrolls to the first one, "你好". */
async function openLongChatAtStart() {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  // The first message is sent separately because its `clientMsgNo` is needed to find its bubble
  // among the many that follow.
  const { message } = await say(ben, ann, '你好');
  await control('more-messages', { from: ben.userId, to: ann.userId, count: 300 });
  const { page } = await signedInPhone({}, ann);
  const list = await openChat(page, ben);
  await list.locator('article').first().waitFor();
  const oldest = page.getByTestId(`message_bubble_${message.clientMsgNo}`);
  // Offsets in this list are negative: 0 is the newest message, and older ones lie above it. The
  // browser limits a target that is too far away to the end of what is loaded. One scroll may not
  // reach the first message, so the poll repeats it until that bubble is rendered.
  const scrollToStart = () =>
    expect
      .poll(async () => {
        await list.evaluate((element) => element.scrollTo(0, -element.scrollHeight));
        return oldest.count();
      }, longTimeout)
      .toBe(1);
  await scrollToStart();
  return { ann, ben, page, list, oldest };
}

/** Returns NaN while the row isn't rendered. */
const topOf = async (row: Locator) => ((await row.count()) ? (await row.boundingBox())!.y : Number.NaN);

it('a long chat keeps its scroll position when a message arrives', async () => {
  const { ann, ben, page, oldest } = await openLongChatAtStart();
  const top = await topOf(oldest);
  await say(ben, ann, '还在吗？');
  // The marker proves that the list has processed the new message. The precision of -1 below
  // accepts differences under 5 pixels, half of ten.
  await page.getByTestId('missed_messages').waitFor();
  // Allow for rounding errors. If the new message had moved the oldest one, the difference would be larger.
  expect(await topOf(oldest)).toBeCloseTo(top, -1);
});

it('a long chat shows the same messages after the phone was rotated', async () => {
  const { page, list } = await openLongChatAtStart();
  // Goes 3000 pixels up from the newest message, far from both ends, where a lost position would
  // be noticed.
  await list.evaluate((element) => element.scrollTo(0, -3000));
  // Wait until the list has rendered the messages around this position.
  await page.waitForTimeout(500);
  await expectSameRowAfterRotation(page, list, 'article');
});

it('a tap on a quote scrolls to the quoted message, however old it is', async () => {
  const { page, list, oldest } = await openLongChatAtStart();
  // A right click triggers the `contextmenu` event, which phones also send for a long press.
  await oldest.getByText('你好').click({ button: 'right' });
  await page.getByRole('menuitem', { name: zh.quote }).tap();
  await send(page, '那时候真好');
  const answer = list.locator('article').filter({ hasText: '那时候真好' });
  // Sending has to bring the list back down to the new reply. Its row counts as reached when its
  // top is above 812, and NaN keeps the poll going until it is rendered.
  await expect.poll(() => topOf(answer), longTimeout).toBeLessThan(SCREEN_HEIGHT);
  // The old message must have left the page before the tap on the quote. Otherwise the last check
  // could pass without any scrolling.
  await expect.poll(() => oldest.count(), longTimeout).toBe(0);
  await answer.getByRole('button', { name: zh.quote }).tap();
  await expect.poll(() => topOf(oldest), longTimeout).toBeGreaterThan(0);
});

it('a reply says that the quoted message was deleted, even after a restart', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  await say(ben, ann, '你好');
  const { page, restart } = await signedInPhone({}, ann);
  const list = await openChat(page, ben);
  await list.getByText('你好').waitFor();
  await chooseFromMenu(page, '你好', zh.quote);
  await send(page, '那时候真好');
  await list.getByText(zh.unread).waitFor();
  // "你好" now appears in the original and in the quote below it, so `first()` is needed to press
  // the original.
  await list.getByText('你好').first().evaluate(longPress);
  await page.getByRole('menuitem', { name: zh.deleteIt }).tap();
  await list.getByText(zh.messageDeleted).waitFor();
  await restart();
  // The reopened chat has to show the notice again, so the deletion must be known after the
  // restart and not just in the memory of the old page.
  await (await openChat(page, ben)).getByText(zh.messageDeleted).waitFor();
});
