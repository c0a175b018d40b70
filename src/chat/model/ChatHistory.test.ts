/*
 * Checks that the list of a chat ends up complete and in order when pages load one by one, the
 * connection drops, or a response comes late. The messages are mostly numbered texts, so a gap, a
 * duplicate or a wrong order shows up when the whole list is compared. Tests replace
 * ImChannel.syncMsg to delay a single request or to withhold history for longer. Some then call
 * loadMore themselves, while others expect the chat to fill the gap without being asked.
 */
import { describe, expect, it, vi } from 'vitest';
import { ImChannel } from '@/api/client/im';
import { createDeferred } from '@/app/createDeferred';
import { ChannelType } from '@/im/client/store/records';
import { TextContent } from '@/im/contents';
import { eventually, PhoneStorage } from '@/test/testWorld';
import {
  ann,
  ben,
  openChat,
  receive,
  startWorldForEachTest,
  stubNetworkEvents,
  textsOf,
  world,
} from './testChat';

startWorldForEachTest();

/**
 * This must equal the number of messages that a chat loads first, because openLongChat waits for
 * exactly this many.
 */
const PAGE_SIZE = 20;

/** The strings "1", "2", … */
const numbers = (count: number) => Array.from({ length: count }, (_, index) => String(index + 1));

/** Opens a chat between Ann and Ben with more messages than the first sync returns. */
async function openLongChat() {
  const texts = numbers(250);
  for (const [index, text] of texts.entries()) {
    // Ben sends the odd numbers and Ann the even ones, so the history contains messages from both
    // sides.
    const [sender, receiver] = index % 2 === 0 ? [ben, ann] : [ann, ben];
    world.say(sender, receiver, text);
  }
  const app = await world.startApp(ann);
  await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
  const chat = openChat(app);
  // Tests start from a known state: the list holds "231" to "250", and 230 older messages are
  // still to be loaded.
  await eventually(() => expect(textsOf(chat)).toHaveLength(PAGE_SIZE));
  return { app, chat, texts };
}

describe('ChatHistory', () => {
  it('loads all messages in order, page by page', async () => {
    const { chat, texts } = await openLongChat();
    while (!chat.history.hasLoadedAll) await chat.history.loadMore();
    expect(textsOf(chat)).toEqual(texts);
  });

  it('loads another page if all messages of the loaded page are already in the list', async () => {
    const { app, chat } = await openLongChat();
    const { messages } = app.im;
    // Keep the real method before the spy replaces it, so that the mock can still call it.
    const sync = messages.syncChannelMessages.bind(messages);
    vi.spyOn(messages, 'syncChannelMessages').mockImplementationOnce(async (...from) => {
      const page = await sync(...from);
      // The page enters the list before loadMore receives it, so loadMore finds nothing new in it.
      chat.messages.addHistory(page.messages);
      return page;
    });
    await chat.history.loadMore();
    // The list had 20 messages, the mock added 20, and loadMore went on to the next page for
    // another 20.
    expect(textsOf(chat)).toHaveLength(3 * PAGE_SIZE);
  });

  it('loads messages that arrived while the app was in the background', async () => {
    const app = await world.startApp(ann);
    await eventually(() => expect(app.im.firstSync).toBe('done'));
    const chat = openChat(app);
    await receive(chat, 'before');
    app.im.onAppPaused({ keepConnection: false });
    // The server queues messages for a disconnected phone for one minute. Simulate that this time has passed.
    for (const device of world.backend.messenger.chats.devices.of(ann.uid)) device.close();
    const missed = numbers(230);
    for (const text of missed) world.say(ben, ann, text);
    app.im.onAppResumed();
    // The test doesn't call loadMore, so the chat must close the gap by itself after it resumes.
    await eventually(() => expect(textsOf(chat)).toEqual(['before', ...missed]));
  });

  it('loads all messages since one that arrived while the newest page was loading', async () => {
    const app = await world.startApp(ann);
    const request = ImChannel.syncMsg;
    const isOnline = createDeferred();
    // Only the first request is held back. It asks the server when isOnline resolves, so its
    // answer includes messages sent in the meantime.
    const delayed = vi.spyOn(ImChannel, 'syncMsg').mockImplementationOnce(async (...range) => {
      await isOnline.promise;
      return request(...range);
    });
    const chat = openChat(app);
    await eventually(() => expect(delayed).toHaveBeenCalled());
    // This message arrives while the page is still pending, so the list already has an entry that
    // is older than the coming page.
    await receive(chat, 'before');
    app.im.onAppPaused({ keepConnection: false });
    const missed = numbers(50);
    for (const text of missed) world.say(ben, ann, text);
    isOnline.resolve();
    // The 50 missed messages don't fit on one page of 20, so the chat also has to load those
    // between "before" and the newest page.
    await eventually(() => expect(textsOf(chat)).toEqual(['before', ...missed]));
  });

  it('doesn’t bring back messages that the user clears while older ones are loading', async () => {
    const { chat } = await openLongChat();
    const response = createDeferred<undefined>();
    const request = vi.spyOn(ImChannel, 'syncMsg').mockReturnValueOnce(response.promise);
    const loading = chat.history.loadMore(250);
    // The request must be pending when the user clears the chat. Otherwise, loading and clearing
    // wouldn't overlap.
    await eventually(() => expect(request).toHaveBeenCalled());
    await chat.actions.clearAll();
    response.resolve(undefined);
    await loading;
    await eventually(() => expect(chat.history.hasLoadedAll).toBe(true));
    expect(textsOf(chat)).toEqual([]);
  });

  it('loads missing messages after a reconnect', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, 'before');
    await eventually(() => expect(before.im.totalUnread).toBe(1));
    await before.im.connection.disconnect();
    const missed = numbers(230);
    for (const text of missed) world.say(ben, ann, text);

    // After a long absence, the server no longer knows what this phone has received.
    const { stores } = phoneStorage;
    const app = await world.startApp(ann, { phoneStorage: Object.assign(new PhoneStorage(), { stores }) });
    // The unread count covers all 231 messages, although the first sync delivers only the newest
    // 200 of the missed ones.
    await eventually(() => expect(app.im.totalUnread).toBe(1 + missed.length));
    // Until the mock is removed, requests for history return nothing, so the chat can show only
    // what the phone already has.
    const syncMsg = vi.spyOn(ImChannel, 'syncMsg').mockResolvedValue(undefined);
    const chat = openChat(app);
    while (!chat.history.hasLoadedAll) await chat.history.loadMore();
    // These are "31" to "230". The list therefore has a gap between "before" and "31".
    const newestFromFirstSync = missed.slice(-200);
    expect(textsOf(chat)).toEqual(['before', ...newestFromFirstSync]);
    syncMsg.mockRestore();
    // Requests work again, and the chat must load "1" to "30" into the gap without another call to
    // loadMore.
    await eventually(() => expect(textsOf(chat)).toEqual(['before', ...missed]));
  });
});

it('a chat loads the quoted message of a reply when the network returns', async () => {
  const reportOnline = stubNetworkEvents();
  const question = 'who brings the tent?';
  // The question is sent before the 250 messages of the long chat, so it isn't on the first page
  // and has to be loaded separately.
  const { id } = world.say(ben, ann, question).message!;
  const { app, chat } = await openLongChat();
  app.network.fault = 'offline';
  const reply = { rootMid: '', messageId: `${id}`, messageSeq: 1, fromUid: ben.uid, fromName: '' };
  const answer = { ...TextContent.create({ text: 'I do' }), reply };
  await app.im.messages.sendMessage(answer, { channelId: ben.uid, channelType: ChannelType.person });
  await chat.quotedMessages.loadFor(chat.messages.newest!);
  // The request failed offline, and the reply stays in the list without its quoted message.
  expect(chat.messages.newest!.quoted).toBeUndefined();
  // Repair the network before reporting the event, so that a retry started by the event can
  // succeed.
  app.network.repair();
  reportOnline();
  await eventually(() => expect(chat.messages.newest!.quoted?.body).toMatchObject({ text: question }));
});
