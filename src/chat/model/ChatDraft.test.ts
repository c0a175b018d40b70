import { describe, expect, it, vi } from 'vitest';
import { ImUser } from '@/api/client/im';
import { ChannelType } from '@/im/client/store/records';
import { systemAccounts } from '@/im/client/systemAccounts';
import { eventually, PhoneStorage, type TestApp } from '@/im/service/testWorld';
import { personChat, supportChat } from './chatKinds';
import { ann, ben, openChat, startWorldForEachTest, world } from './testChat';

startWorldForEachTest();

const UNFINISHED_TEXT = 'half a sent';

const channelOfBen = () => ({ channelId: ben.uid, channelType: ChannelType.person });
const storedDraft = async ({ im }: TestApp) => (await im.channels.getChannel(channelOfBen()))?.extra;

describe('ChatDraft', () => {
  it.each([
    ['a person', () => ben.uid, personChat],
    ['customer service', () => systemAccounts.support, supportChat],
  ])('of a message to %s is saved when the app is hidden', async (_, receiver, kind) => {
    const app = await world.startApp(ann);
    const chat = openChat(app, receiver(), kind);
    await eventually(() => expect(chat.history.noMore).toBe(true));
    chat.composer.draft.reset(UNFINISHED_TEXT);
    app.enterState('hidden');
    const later = openChat(app, receiver(), kind);
    await eventually(() => expect(later.composer.draft.text).toBe(UNFINISHED_TEXT));
  });

  it('is saved when the login ends', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.channel).toBeDefined());
    chat.composer.draft.reset(UNFINISHED_TEXT);
    await app.im.end();
    const phoneStorage = new PhoneStorage();
    phoneStorage.tables = app.tables;
    const later = openChat(await world.startApp(ann, { phoneStorage }));
    await eventually(() => expect(later.composer.draft.text).toBe(UNFINISHED_TEXT));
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
    first.composer.draft.reset(UNFINISHED_TEXT);
    first.end();
    connect();
    await eventually(() => expect(app.im.isStoreOpen()).toBe(true));
    await eventually(async () => expect(await storedDraft(app)).toEqual({ draftText: UNFINISHED_TEXT }));
  });

  it('is deleted if only spaces are left', async () => {
    const app = await world.startApp(ann);
    const { composer } = openChat(app);
    composer.draft.reset('half ');
    await composer.chatDraft.save();
    expect((await storedDraft(app))?.draftText).toBe('half ');
    composer.draft.reset(' ');
    await composer.chatDraft.save();
    expect((await storedDraft(app))?.draftText).toBeUndefined();
  });

  it('is put before text that was typed while the draft was loading', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    await before.im.channels.saveChannel({
      ...channelOfBen(),
      extra: { draftText: UNFINISHED_TEXT, draftQuote: '1' },
    });
    const app = await world.openApp(ann, { phoneStorage });
    let finishLoading = () => {};
    vi.spyOn(app.im.messages, 'getWithClientMsgNo').mockReturnValue(
      new Promise((resolve) => {
        finishLoading = () => resolve(undefined);
      }),
    );
    const chat = openChat(app);
    chat.composer.draft.startComposing();
    chat.composer.draft.applyInput('ence', 4);
    await eventually(() => expect(chat.channel).toBeDefined());
    expect(chat.composer.draft.text).toBe('ence');
    // The app is hidden before the quoted message has loaded.
    await chat.saveDraft();
    finishLoading();
    chat.composer.draft.endComposing('ence', 4);
    await eventually(() => expect(chat.composer.draft.text).toBe('half a sentence'));
    await eventually(async () => expect(await storedDraft(app)).toEqual({ draftText: 'half a sentence' }));
  });

  it('keeps its quote and new text if the user leaves before the draft has loaded', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'question');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    const channel = channelOfBen();
    const { lastClientMsgNo: draftQuote } = (await app.im.conversations.getConversation(channel))!;
    await app.im.channels.saveChannel({ ...channel, extra: { draftText: UNFINISHED_TEXT, draftQuote } });
    const never = new Promise<undefined>(() => {});
    const getChannel = vi.spyOn(app.im.channels, 'getChannel').mockReturnValueOnce(never);
    vi.spyOn(app.im.messages, 'getWithClientMsgNo').mockReturnValueOnce(never);
    const chat = openChat(app);
    chat.composer.draft.reset('ence');
    await eventually(() => expect(getChannel).toHaveBeenCalled());
    chat.end();
    const draft = { draftText: 'half a sentence', draftQuote };
    await eventually(async () => expect(await storedDraft(app)).toEqual(draft));
  });

  it('restores its quote, even if the quoted message is not on the first page', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'question');
    const first = openChat(app);
    await eventually(() => expect(first.messages.newest).toBeDefined());
    first.composer.draft.reset(UNFINISHED_TEXT);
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
    await eventually(() => expect(later.composer.draft.text).toBe(UNFINISHED_TEXT));
    expect(later.composer.quote).toBeUndefined();
  });
});
