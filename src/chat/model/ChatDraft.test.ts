import { describe, expect, it, vi } from 'vitest';
import { ImUser } from '@/api/client/im';
import { systemAccounts } from '@/im/client/systemAccounts';
import { eventually, PhoneStorage } from '@/im/service/testWorld';
import { personChat, supportChat } from './chatKinds';
import { ann, ben, openChat, startWorldForEachTest, world } from './testChat';

startWorldForEachTest();

describe('ChatDraft', () => {
  it('is saved when the app is hidden', async () => {
    const app = await world.startApp(ann);
    for (const [uid, kind] of Object.entries({
      [ben.uid]: personChat,
      [systemAccounts.support]: supportChat,
    })) {
      const chat = openChat(app, uid, kind);
      await eventually(() => expect(chat.history.noMore).toBe(true));
      chat.composer.draft.reset('half a sent');
      app.enterState('hidden');
      const later = openChat(app, uid, kind);
      await eventually(() => expect(later.composer.draft.text).toBe('half a sent'));
    }
  });

  it('is saved when the login ends', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.channel).toBeDefined());
    chat.composer.draft.reset('half a sent');
    await app.im.end();
    const phoneStorage = new PhoneStorage();
    phoneStorage.tables = app.tables;
    const later = openChat(await world.startApp(ann, { phoneStorage }));
    await eventually(() => expect(later.composer.draft.text).toBe('half a sent'));
  });

  it('is saved if the user leaves the chat before the database has opened', async () => {
    const info = await world.openApp(ann).then(() => ImUser.getConnInfoNew());
    let connect = () => {};
    vi.spyOn(ImUser, 'getConnInfoNew').mockReturnValueOnce(
      new Promise((resolve) => (connect = () => resolve(info))),
    );
    const app = await world.openApp(ann);
    void app.im.ensureStarted();
    const first = openChat(app);
    first.composer.draft.reset('half a sent');
    first.end();
    connect();
    await eventually(() => expect(app.im.isStoreOpen()).toBe(true));
    await eventually(async () => {
      const channel = await app.im.channels.getChannel({ channelId: ben.uid, channelType: 1 });
      expect(channel?.extra).toEqual({ draftText: 'half a sent' });
    });
  });

  it('is deleted if it only consists of spaces', async () => {
    const app = await world.startApp(ann);
    const { composer } = openChat(app);
    const draftAfter = async (text: string) => {
      composer.draft.reset(text);
      await composer.chatDraft.save();
      return (await app.im.channels.getChannel({ channelId: ben.uid, channelType: 1 }))?.extra?.draftText;
    };
    expect([await draftAfter('half '), await draftAfter(' ')]).toEqual(['half ', undefined]);
  });

  it('is put before text that was typed while the draft was loading', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    const channel = { channelId: ben.uid, channelType: 1 };
    await before.im.channels.saveChannel({
      ...channel,
      extra: { draftText: 'half a sent', draftQuote: '1' },
    });
    const app = await world.openApp(ann, { phoneStorage });
    let find = () => {};
    vi.spyOn(app.im.messages, 'getWithClientMsgNo').mockReturnValue(
      new Promise((resolve) => {
        find = () => resolve(undefined);
      }),
    );
    const chat = openChat(app);
    chat.composer.draft.startComposing();
    chat.composer.draft.applyInput('ence', 4);
    await eventually(() => expect(chat.channel).toBeDefined());
    expect(chat.composer.draft.text).toBe('ence');
    // The app is hidden before the quoted message has loaded.
    await chat.saveDraft();
    find();
    chat.composer.draft.endComposing('ence', 4);
    await eventually(() => expect(chat.composer.draft.text).toBe('half a sentence'));
    await eventually(async () => {
      const stored = await app.im.channels.getChannel(channel);
      expect(stored?.extra).toEqual({ draftText: 'half a sentence' });
    });
  });

  it('keeps its quote and new text if the user leaves before the draft has loaded', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'question');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    const channel = { channelId: ben.uid, channelType: 1 };
    const { lastClientMsgNo: draftQuote } = (await app.im.conversations.getConversation(channel))!;
    await app.im.channels.saveChannel({ ...channel, extra: { draftText: 'half a sent', draftQuote } });
    const never = new Promise<undefined>(() => {});
    const getChannel = vi.spyOn(app.im.channels, 'getChannel').mockReturnValueOnce(never);
    vi.spyOn(app.im.messages, 'getWithClientMsgNo').mockReturnValueOnce(never);
    const chat = openChat(app);
    chat.composer.draft.reset('ence');
    await eventually(() => expect(getChannel).toHaveBeenCalled());
    chat.end();
    await eventually(async () =>
      expect((await app.im.channels.getChannel(channel))?.extra).toEqual({
        draftText: 'half a sentence',
        draftQuote,
      }),
    );
  });

  it('restores its quote, even if the quoted message is not on the first page', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'question');
    const first = openChat(app);
    await eventually(() => expect(first.messages.newest).toBeDefined());
    first.composer.draft.reset('half a sent');
    first.composer.quoteMessage(first.messages.newest!);
    first.end();
    // Newer messages push the quoted one off the first page.
    for (let count = 1; count <= 30; count++) world.say(ben, ann, `more ${count}`);
    await eventually(() => expect(app.im.totalUnread).toBeGreaterThanOrEqual(30));
    const chat = openChat(app);
    await eventually(() => expect(chat.composer.quote?.line).toBe('question'));
    chat.composer.clearQuote();
    chat.end();
    const later = openChat(app);
    await eventually(() => expect(later.composer.draft.text).toBe('half a sent'));
    expect(later.composer.quote).toBeUndefined();
  });
});
