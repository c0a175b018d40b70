/*
 * Checks that an unfinished text and its quote survive when the chat closes, the app is hidden or
 * the user logs out, and that a stored draft merges with text typed before it has loaded. A
 * typical test types with input.reset, ends or hides the chat, and then either opens a second chat
 * or reads the stored channel. Saving and restoring are asynchronous, so results are polled with
 * eventually. Where the order of events matters, a promise controlled by the test holds back one
 * step.
 */
import { describe, expect, it, vi } from 'vitest';
import { ImUser } from '@/api/client/im';
import { systemAccounts } from '@/api/client/systemAccounts';
import { createDeferred } from '@/app/createDeferred';
import { ChannelType, type MessageRecord } from '@/im/client/store/records';
import { eventually, PhoneStorage, type TestApp, waitForUnwantedEffects } from '@/test/testWorld';
import { personChat, supportChat } from './chatKinds';
import { ann, ben, openChat, recallAsBen, receive, startWorldForEachTest, world } from './testChat';

startWorldForEachTest();

const UNFINISHED_TEXT = 'half a sent';

const channelOfBen = () => ({ channelId: ben.uid, channelType: ChannelType.person });
/**
 * Reads the database directly, so a test sees what was really written and not what an input shows.
 */
const storedDraft = async ({ im }: TestApp) => (await im.channels.getChannel(channelOfBen()))?.extra;

describe('ChatDraft', () => {
  it.each([
    ['a person', () => ben.uid, personChat],
    ['customer service', () => systemAccounts.support, supportChat],
  ])('saves a text to %s when the app is hidden', async (_, receiver, kind) => {
    const app = await world.startApp(ann);
    const chat = openChat(app, receiver(), kind);
    await eventually(() => expect(chat.history.hasLoadedAll).toBe(true));
    chat.composer.input.reset(UNFINISHED_TEXT);
    // The chat isn't ended here. The lifecycle listener saves at once, whereas the autosave waits
    // for a second after the typing.
    app.enterState('hidden');

    const reopened = openChat(app, receiver(), kind);
    await eventually(() => expect(reopened.composer.input.text).toBe(UNFINISHED_TEXT));
  });

  it('saves the text when the user logs out', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.channel).toBeDefined());
    chat.composer.input.reset(UNFINISHED_TEXT);
    await app.im.end();

    const phoneStorage = new PhoneStorage();
    // The new storage receives only the tables of the first app, so the reopened chat has to find
    // the text there.
    phoneStorage.tables = app.tables;
    const reopened = openChat(await world.startApp(ann, { phoneStorage }));
    await eventually(() => expect(reopened.composer.input.text).toBe(UNFINISHED_TEXT));
  });

  it('saves the text if the user leaves the chat before the database opens', async () => {
    await world.openApp(ann);
    // Fetch a real response before the spy replaces the function, so that the test can deliver it
    // later.
    const connectionInfo = await ImUser.getConnInfoNew();
    const response = createDeferred<typeof connectionInfo>();
    // The next request stays pending until the test resolves it, which keeps the database closed
    // while the user types and leaves.
    vi.spyOn(ImUser, 'getConnInfoNew').mockReturnValueOnce(response.promise);
    const app = await world.openApp(ann);
    void app.im.ensureStarted();

    const chat = openChat(app);
    chat.composer.input.reset(UNFINISHED_TEXT);
    chat.end();
    // The chat has already ended at this point, so the draft must be written by a save that
    // outlives it.
    response.resolve(connectionInfo);
    await eventually(() => expect(app.im.isStoreOpen()).toBe(true));
    await eventually(async () => expect(await storedDraft(app)).toEqual({ draftText: UNFINISHED_TEXT }));
  });

  it('deletes the stored draft when the text field contains only spaces', async () => {
    const app = await world.startApp(ann);
    const { composer } = openChat(app);
    composer.input.reset('half ');
    await composer.draft.save();
    // The trailing space is kept. Saving checks whether the whole text is blank, but doesn't trim
    // it.
    expect((await storedDraft(app))?.draftText).toBe('half ');
    composer.input.reset(' ');
    await composer.draft.save();
    expect((await storedDraft(app))?.draftText).toBeUndefined();
  });
});

describe('text typed before the stored draft has loaded', () => {
  /** Opens a chat whose draft "half a sent" doesn't finish loading until the test calls `finishLoading`. */
  async function openChatWithSlowDraft() {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    // The ID of a quote makes restoreQuote look up a message. Without it, that method returns
    // immediately and nothing would delay the draft.
    const extra = { draftText: UNFINISHED_TEXT, draftQuote: 'deleted message' };
    await before.im.channels.saveChannel({ ...channelOfBen(), extra });
    const app = await world.openApp(ann, { phoneStorage });
    const quotedMessage = createDeferred<MessageRecord | undefined>();
    vi.spyOn(app.im.messages, 'getWithClientMsgNo').mockReturnValue(quotedMessage.promise);
    const chat = openChat(app);
    // Resolving with undefined means that the quoted message wasn't found, so only the text of the
    // draft is restored.
    const finishLoading = () => quotedMessage.resolve(undefined);
    return { app, chat, input: chat.composer.input, finishLoading };
  }

  it('is added at the end of the draft once the user has finished composing a word', async () => {
    const { chat, input, finishLoading } = await openChatWithSlowDraft();
    input.startComposing();
    input.applyInput('ence', 4);
    await eventually(() => expect(chat.channel).toBeDefined());
    finishLoading();
    // The lookup has ended, but putBeforeInput still waits because a word is being composed. Allow
    // enough time for a wrong change to show up.
    await waitForUnwantedEffects();
    expect(input.text).toBe('ence');
    // This ends the wait in putBeforeInput, which then puts "half a sent" before "ence".
    input.endComposing('ence', 4);
    await eventually(() => expect(input.text).toBe('half a sentence'));
  });

  it('is saved together with the draft, even while the draft is still loading', async () => {
    const { app, chat, input, finishLoading } = await openChatWithSlowDraft();
    input.reset('ence');
    await eventually(() => expect(chat.channel).toBeDefined());
    await chat.saveDraft();
    // The input still shows only "ence". The stored text is complete because the current draft
    // starts with the part that is still being restored.
    expect((await storedDraft(app))?.draftText).toBe('half a sentence');
    finishLoading();
    await eventually(() => expect(input.text).toBe('half a sentence'));
    // The lookup found no message, so the save after the merge also removes the ID of the quote.
    await eventually(async () => expect(await storedDraft(app)).toEqual({ draftText: 'half a sentence' }));
  });

  it('is saved together with the draft if the user leaves the chat', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'question');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    const channel = channelOfBen();
    const { lastClientMsgNo: draftQuote } = (await app.im.conversations.getConversation(channel))!;
    await app.im.channels.saveChannel({ ...channel, extra: { draftText: UNFINISHED_TEXT, draftQuote } });
    // The chat's first channel request and the quote lookup never finish, so the draft can't reach
    // the input in the normal way. Later calls to getChannel work again, which lets save load the
    // stored draft itself.
    const never = new Promise<undefined>(() => {});
    const getChannel = vi.spyOn(app.im.channels, 'getChannel').mockReturnValueOnce(never);
    vi.spyOn(app.im.messages, 'getWithClientMsgNo').mockReturnValueOnce(never);

    const chat = openChat(app);
    chat.composer.input.reset('ence');
    await eventually(() => expect(getChannel).toHaveBeenCalled());
    chat.end();
    // The quoted message is never loaded, but its ID is kept, because the current draft falls back
    // to the ID in the draft that is being restored.
    const draft = { draftText: 'half a sentence', draftQuote };
    await eventually(async () => expect(await storedDraft(app)).toEqual(draft));
  });
});

describe('ChatDraft with a quote', () => {
  /** Leaves a chat with an unfinished reply to the message "question". */
  async function leaveWithUnfinishedReply(app: TestApp): Promise<void> {
    const chat = openChat(app);
    const question = await receive(chat, 'question');
    chat.composer.input.reset(UNFINISHED_TEXT);
    chat.composer.quoteMessage(question);
    chat.end();
  }

  it('restores the quote, even if many newer messages have arrived', async () => {
    const app = await world.startApp(ann);
    await leaveWithUnfinishedReply(app);
    // This is more than the 20 messages of the first page, so the quoted message isn't in the list
    // and has to be looked up by its ID.
    const morePerPage = 30;
    for (let count = 1; count <= morePerPage; count++) world.say(ben, ann, `more ${count}`);
    // A lower bound is enough, whether or not "question" itself still counts as unread.
    await eventually(() => expect(app.im.totalUnread).toBeGreaterThanOrEqual(morePerPage));

    const reopened = openChat(app);
    await eventually(() => expect(reopened.composer.quote?.line).toBe('question'));
  });

  it('restores only the text if the user has removed the quote', async () => {
    const app = await world.startApp(ann);
    await leaveWithUnfinishedReply(app);
    const chat = openChat(app);
    // Wait for the quote before removing it. restoreQuote fills an empty quote, so one removed
    // before the lookup ends would come back.
    await eventually(() => expect(chat.composer.quote).toBeDefined());
    chat.composer.clearQuote();
    chat.end();

    const reopened = openChat(app);
    await eventually(() => expect(reopened.composer.input.text).toBe(UNFINISHED_TEXT));
    // The text reaches the input only after the quote lookup has ended, so a quote can't appear
    // later and this check needs no waiting.
    expect(reopened.composer.quote).toBeUndefined();
  });

  it('restores only the text if the quoted message was recalled while the chat was closed', async () => {
    const app = await world.startApp(ann);
    await leaveWithUnfinishedReply(app);
    const { lastMessage } = (await app.im.conversations.getAll())[0]!;
    recallAsBen(lastMessage!);
    const isRecalled = async () =>
      (await app.im.messages.getWithClientMsgNo(lastMessage!.clientMsgNo))?.extra.revoke;
    // The recall must be in the database before the chat reopens, because restoreQuote checks the
    // message only once, when it looks it up.
    await eventually(async () => expect(await isRecalled()).toBe(true));

    const reopened = openChat(app);
    await eventually(() => expect(reopened.composer.input.text).toBe(UNFINISHED_TEXT));
    expect(reopened.composer.quote).toBeUndefined();
  });
});
