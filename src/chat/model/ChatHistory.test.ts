import { describe, expect, it, vi } from 'vitest';
import { ImChannel } from '@/api/client/im';
import { TextContent } from '@/im/contents';
import { eventually, PhoneStorage } from '@/im/service/testWorld';
import { ann, ben, openChat, startWorldForEachTest, textsOf, world } from './testChat';

startWorldForEachTest();

describe('ChatHistory', () => {
  it('loads all messages in order, page by page', async () => {
    for (let n = 1; n <= 250; n++) world.say(n % 2 ? ben : ann, n % 2 ? ann : ben, String(n));
    const app = await world.startApp(ann);
    await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
    const chat = openChat(app);
    await eventually(() => expect(textsOf(chat)).toHaveLength(20));
    while (!chat.history.noMore) await chat.history.loadMore();
    expect(textsOf(chat)).toEqual(Array.from({ length: 250 }, (_, n) => String(n + 1)));
  });

  it('loads the next page if the requested one has arrived in the meantime', async () => {
    for (let n = 1; n <= 250; n++) world.say(ben, ann, String(n));
    const app = await world.startApp(ann);
    await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
    const chat = openChat(app);
    await eventually(() => expect(textsOf(chat)).toHaveLength(20));
    const { messages } = app.im;
    const sync = messages.syncChannelMessages.bind(messages);
    vi.spyOn(messages, 'syncChannelMessages').mockImplementationOnce(async (...from) => {
      const page = await sync(...from);
      chat.messages.add(page.messages);
      return page;
    });
    await chat.history.loadMore();
    expect(textsOf(chat)).toHaveLength(60);
  });

  it('loads the messages that an open chat has missed in the background', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    world.say(ben, ann, '0');
    await eventually(() => expect(textsOf(chat)).toEqual(['0']));
    app.im.onAppPaused({ keepConnection: false });
    for (let n = 1; n <= 230; n++) world.say(ben, ann, String(n));
    app.im.onAppResumed();
    const all = Array.from({ length: 231 }, (_, n) => String(n));
    await eventually(() => expect(textsOf(chat)).toEqual(all));
  });

  it('loads missing messages once the connection works again', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, '0');
    await eventually(() => expect(before.im.totalUnread).toBe(1));
    await before.im.connection.disconnect(false);
    for (let n = 1; n <= 230; n++) world.say(ben, ann, String(n));

    // After a long absence, the server no longer knows what this phone has received.
    const { stores } = phoneStorage;
    const app = await world.startApp(ann, { phoneStorage: Object.assign(new PhoneStorage(), { stores }) });
    await eventually(() => expect(app.im.totalUnread).toBe(231));
    const syncMsg = vi.spyOn(ImChannel, 'syncMsg').mockResolvedValue(undefined);
    const chat = openChat(app);
    while (!chat.history.noMore) await chat.history.loadMore();
    expect(textsOf(chat).slice(0, 2)).toEqual(['0', '31']);
    syncMsg.mockRestore();
    const all = Array.from({ length: 231 }, (_, n) => String(n));
    await eventually(() => expect(textsOf(chat)).toEqual(all));
  });

  it('loads the quoted message of a reply when the network returns', async () => {
    const network = new EventTarget();
    vi.stubGlobal('window', network);
    const first = world.say(ben, ann, 'who brings the tent?').message!;
    // More messages than the first sync returns.
    for (let n = 1; n <= 200; n++) world.say(ben, ann, String(n));
    const app = await world.startApp(ann);
    await eventually(() => expect(app.im.syncCount).toBe(1));
    const chat = openChat(app);
    await eventually(() => expect(textsOf(chat)).toHaveLength(20));
    app.network.fault = 'offline';
    const reply = { rootMid: '', messageId: `${first.id}`, messageSeq: 1, fromUid: ben.uid, fromName: '' };
    const answer = { ...TextContent.create({ text: 'I do' }), reply };
    await app.im.messages.sendMessage(answer, { channelId: ben.uid, channelType: 1 });
    await chat.history.fetchQuoted(chat.messages.newest!);
    expect(chat.messages.newest!.quoted).toBeUndefined();
    app.network.repair();
    network.dispatchEvent(new Event('online'));
    await eventually(() =>
      expect(chat.messages.newest!.quoted?.body).toMatchObject({ text: 'who brings the tent?' }),
    );
    vi.unstubAllGlobals();
  });
});
