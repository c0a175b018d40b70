/*
 * Runs the app as Ann against a simulated server and checks when messages from Ben count as read.
 * Two signs are compared: `totalUnread`, Ann's own count, and the read flag in the server's
 * message log, which reveals a receipt. The two can differ, because receipts can be hidden while
 * the count is still cleared. Before a test checks that nothing was sent, it waits for a sign that
 * the app has processed the message, then gives an unwanted receipt time to arrive.
 */
import { describe, expect, it } from 'vitest';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import { eventually, type TestApp, waitForUnwantedEffects } from '@/test/testWorld';
import type { ChatModel } from './ChatModel';
import { personChat } from './chatKinds';
import { ann, ben, openChat, receive, send, startWorldForEachTest, textsOf, world } from './testChat';

startWorldForEachTest();

/**
 * The app's records and the server's log both supply ids here, so strings are converted to
 * numbers. A message that the log doesn't contain counts as unread.
 */
const isReadOnServer = (messageId: number | string) =>
  world.backend.messenger.chats.log.stateOf(Number(messageId))?.read ?? false;

async function openLoadedChat(): Promise<{ app: TestApp; chat: ReturnType<typeof openChat> }> {
  const app = await world.startApp(ann);
  const chat = openChat(app);
  // `ReadReceipts` reports nothing until the partner's data is loaded. Without this wait, a
  // message could stay unread for that reason instead of the one under test.
  await eventually(() => expect(chat.partner?.info).toBeDefined());
  return { app, chat };
}

/**
 * Makes Ann a member, because only members can hide read receipts. Also lets her follow Ben: if she didn't,
 * the server would drop her read receipts, and the tests couldn't detect that the app sends them.
 */
function makeMemberWhoFollowsBen(): void {
  const { memberships, relations } = world.backend;
  memberships.extend(ann.id, { months: 1, level: 1, product: 'gift' });
  relations.follows.add(ann.id, ben.id);
}

describe('ReadReceipts', () => {
  // Each case hides the newest message by a different route and then shows it again with the same
  // function.
  it.each<[string, setVisible: (chat: ChatModel, app: TestApp, isVisible: boolean) => void]>([
    ['the user is scrolled up', ({ scrolling }, _, isVisible) => scrolling.onScrolled(isVisible)],
    ['another page covers the chat', ({ visibility }, _, isVisible) => visibility.onPageShown(isVisible)],
    ['the app is hidden', (_, app, isVisible) => app.enterState(isVisible ? 'resumed' : 'hidden')],
  ])('leaves messages unread while %s', async (_, setVisible) => {
    const { app, chat } = await openLoadedChat();
    setVisible(chat, app, false);
    const { messageId } = await receive(chat, 'hi');
    // The count proves that the message has arrived, so the check of the server's flag isn't made
    // too early.
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    expect(isReadOnServer(messageId)).toBe(false);
    // No new message arrives here: the change of visibility alone must trigger the report.
    setVisible(chat, app, true);
    await eventually(() => expect(isReadOnServer(messageId)).toBe(true));
    await eventually(() => expect(app.im.totalUnread).toBe(0));
  });

  it('leaves a message unread if the user closes the chat without having seen the message', async () => {
    const { app, chat } = await openLoadedChat();
    // If the page were still on the screen, closing the chat would clear the count, even for
    // messages further down.
    chat.visibility.onPageShown(false);
    world.say(ben, ann, 'hi');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    chat.end();
    await waitForUnwantedEffects();
    expect(app.im.totalUnread).toBe(1);
  });

  it('leaves a message unread while the recipient must get verified to see the message', async () => {
    const { privacy } = world.backend.users.get(ben.id)!;
    // Set before the app starts, so that the partner's data already contains the restriction when
    // the chat loads it.
    world.backend.users.patch(ben.id, { privacy: { ...privacy, onlyAcceptVerifiedUserMsg: true } });
    const { id } = world.say(ben, ann, 'hi').message!;
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(textsOf(chat)).toEqual(['hi']));
    // The text is loaded and the chat is at its newest message, so from here on only the missing
    // verification keeps the message unread.
    await eventually(() => expect(chat.partner?.wantsVerification).toBe(true));
    await waitForUnwantedEffects();
    expect(isReadOnServer(id)).toBe(false);
    app.services.currentUser.changeProfile({ isVerified: true });
    await eventually(() => expect(isReadOnServer(id)).toBe(true));
  });

  it('sends no read receipt if the user has turned off read receipts', async () => {
    makeMemberWhoFollowsBen();
    const app = await world.startApp(ann);
    const mutationQueue = mutationQueueOf(app.services);
    // The membership was added directly on the server, and the app needs to know of it before the
    // switch is turned.
    await app.services.currentUser.refreshMemberInfo();
    switchesOf(app.services).turn('disableReadReceiptForStranger', true);
    await mutationQueue.flush();
    const chat = openChat(app);
    const { id } = world.say(ben, ann, 'hi').message!;
    // The message is marked as read for Ann although Ben isn't told. `report` starts `sendReceipt`
    // before it saves this mark, so the decision about the receipt is already under way. The flush
    // that follows brings out a receipt that was queued by mistake.
    await eventually(() => expect(chat.messages.newest?.extra.readed).toBe(true));
    await mutationQueue.flush();
    expect(isReadOnServer(id)).toBe(false);
  });

  it('sends no read receipt until the privacy settings are loaded', async () => {
    makeMemberWhoFollowsBen();
    const { users } = world.backend;
    const { privacy } = users.get(ann.id)!;
    // Changed on the server only, so the app can't know the setting until it has loaded it.
    users.patch(ann.id, { privacy: { ...privacy, disableReadReceiptForStranger: true } });
    const { id } = world.say(ben, ann, 'hi').message!;
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.messages.newest?.extra.readed).toBe(true));
    // `sendReceipt` waits for the setting to load. Refreshing ends that wait, and the flush then
    // lets a wrongly queued receipt reach the server.
    await switchesOf(app.services).refresh();
    await mutationQueueOf(app.services).flush();
    expect(isReadOnServer(id)).toBe(false);
  });

  it('counts new messages from others as unseen while the user is scrolled up', async () => {
    const chat = openChat(await world.startApp(ann));
    // Once the history is complete, the next messages can only arrive as new ones.
    await eventually(() => expect(chat.history.hasLoadedAll).toBe(true));
    chat.scrolling.onScrolled(false);
    for (const text of ['one', 'two']) world.say(ben, ann, text);
    await eventually(() => expect(chat.scrolling.newBelowCount).toBe(2));
    await send(chat, 'mine');
    // Ann's own message leaves the count at 2: it is neither added nor does it reset the count.
    expect(chat.scrolling.newBelowCount).toBe(2);
    chat.scrolling.onScrolled(true);
    expect(chat.scrolling.newBelowCount).toBe(0);
  });

  it('keeps newer messages unread when the chat opens at an older message', async () => {
    const app = await world.startApp(ann);
    const before = openChat(app);
    const { clientMsgNo } = await receive(before, 'long ago');
    // The old message must be read first. Otherwise it would be part of the unread count, which
    // has to be exactly 2 below.
    await eventually(() => expect(before.messages.newest?.extra.readed).toBe(true));
    before.end();
    world.say(ben, ann, 'one');
    const { id } = world.say(ben, ann, 'two').message!;
    await eventually(() => expect(app.im.totalUnread).toBe(2));

    const chat = openChat(app, ben.uid, personChat, clientMsgNo);
    // The chat opens away from its newest message, so `moveUnreadCount` hands the 2 unread
    // messages to the scroll button.
    await eventually(() => expect(chat.scrolling.newBelowCount).toBe(2));
    await waitForUnwantedEffects();
    expect(isReadOnServer(id)).toBe(false);
    // Reaching the newest message makes it seen, and only then is its receipt sent.
    chat.scrolling.onScrolled(true);
    await eventually(() => expect(isReadOnServer(id)).toBe(true));
  });
});
