/*
 * Sends texts, stickers and photos through a chat's composer and checks what ends up in the
 * message list, the input field, the stored draft and the database. Most tests hold one step open,
 * such as the ban check, the connection or the storing of a message, then act while the send is
 * pending and release the step afterwards. This makes races repeatable: double taps, account
 * switches, restarts and overlapping sends. The order of holding, acting and releasing therefore
 * matters in each of them.
 */
import { create } from '@bufbuild/protobuf';
import { describe, expect, it, vi } from 'vitest';
import { ImUser } from '@/api/client/im';
import { User } from '@/api/client/user';
import { type BanInfoItem, BanInfoItemSchema } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import type { ImClient } from '@/im/client/ImClient';
import { ChannelType, type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { EmojiContent, ImageContent, TextContent } from '@/im/contents';
import { chatWith, eventually, PhoneStorage, resetNavigator, type TestApp } from '@/test/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { StickerIndex } from '@/ui_kit/richtext/stickers';
import type { ChatModel } from './ChatModel';
import {
  ann,
  ben,
  openChat,
  recallAsBen,
  receive,
  send,
  startWorldForEachTest,
  textOf,
  textsOf,
  untilNewestHasStatus,
  world,
} from './testChat';

startWorldForEachTest();

const sticker = StickerIndex.get('1003')!;
const photo = ImageContent.create({ localPath: 'local:photo' });
const notBanned = create(BanInfoItemSchema);
const banned = create(BanInfoItemSchema, { isBan: true, reason: 'spam' });

/** Delays the result of the next ban check. */
function delayBanCheck({ services }: TestApp) {
  const check = createDeferred<BanInfoItem>();
  // Only the next check is held back. Later checks run the real method again, so a second send
  // isn't delayed unless the composer itself makes it wait.
  vi.spyOn(services.bans, 'checkImBan').mockReturnValueOnce(check.promise);
  return check;
}

describe('Composer', () => {
  it('sends a text even if the app can’t load the user’s bans', async () => {
    const app = await world.startApp(ann);
    // This promise never settles, so the text can only go out if sending doesn't wait for the list
    // of bans.
    vi.spyOn(User, 'getBanInfoList').mockReturnValue(new Promise(() => {}));
    const chat = openChat(app);
    void send(chat, 'hello');
    await eventually(() => expect(textsOf(chat)).toEqual(['hello']));
    expect(chat.composer.input.text).toBe('');
    await untilNewestHasStatus(chat, MessageStatus.sent);
  });

  it('marks a text as refused if the server has banned the user', async () => {
    const app = await world.startApp(ann);
    // Keeps the app from learning about the ban through this list. The text is then sent, and the
    // refusal has to come from the server.
    vi.spyOn(User, 'getBanInfoList').mockReturnValue(new Promise(() => {}));
    const chat = openChat(app);
    world.backend.bans.set(ann.id, 'im', { reason: 'spam' });
    await send(chat, 'buy now');
    await untilNewestHasStatus(chat, MessageStatus.againstRules);
  });

  it('sends a text only once, even if the user taps the button twice', async () => {
    const app = await world.startApp(ann);
    const banCheck = delayBanCheck(app);
    const first = openChat(app);
    // Both calls start before the ban check is answered. If the second tap ran a check of its own,
    // that check wouldn't be held back and the text could be sent twice.
    const taps = [send(first, 'hello'), first.composer.sendText()];
    first.end();

    const reopened = openChat(app);
    await eventually(() => expect(reopened.history.hasLoadedAll).toBe(true));
    await eventually(() => expect(reopened.channel).toBeDefined());
    banCheck.resolve(notBanned);
    await Promise.all(taps);
    expect(textsOf(reopened)).toEqual(['hello']);
    // An empty field shows that the sent text didn't also come back as a draft in the reopened
    // chat.
    expect(reopened.composer.input.text).toBe('');
  });

  it('keeps a text in the stored draft while the app checks whether the user is banned', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.channel).toBeDefined());
    const banCheck = delayBanCheck(app);
    const sending = send(chat, 'hello');
    // The check is still open, so the text isn't in the message list yet. The draft has to
    // preserve it if the app stops now.
    await chat.saveDraft();
    const storedText = async () => (await app.im.channels.getChannel(chatWith(ben)))?.extra?.draftText;
    expect(await storedText()).toBe('hello');
    banCheck.resolve(notBanned);
    await sending;
    await eventually(async () => expect(await storedText()).toBeUndefined());
  });

  it.each<[string, (chat: ChatModel) => Promise<unknown>]>([
    ['text', (chat) => send(chat, 'hello')],
    ['photo', (chat) => chat.composer.sendContent(photo)],
  ])('doesn’t send a %s from the next account if the user switches accounts at once', async (_, sendIt) => {
    const app = await world.startApp(ann);
    // The partner has to be a third person, because `ben` is the next account to log in.
    const cat = world.person('猫');
    const chat = openChat(app, cat.uid);
    await eventually(() => expect(chat.history.hasLoadedAll).toBe(true));
    const banCheck = delayBanCheck(app);
    const sending = sendIt(chat);
    resetNavigator();
    await app.services.currentUser.logout();
    await app.logIn(ben);
    await app.im.ensureStarted();
    // The spy is set only after the new account's database has started, and the check is released
    // after that. A send that continued now would therefore run in the wrong account and be
    // recorded here.
    const sendMessage = vi.spyOn(app.im.messages, 'sendMessage');
    banCheck.resolve(notBanned);
    await sending;
    expect(sendMessage).not.toHaveBeenCalled();
  });

  it('still sends waiting texts after the app was killed and restarted', async () => {
    const phoneStorage = new PhoneStorage();
    // Without connection data the start can't finish. That is why `ensureStarted` isn't awaited
    // below, and why the store is still closed when the texts are written.
    vi.spyOn(ImUser, 'getConnInfoNew').mockReturnValue(new Promise(() => {}));
    const app = await world.openApp(ann, { phoneStorage });
    void app.im.ensureStarted();
    const chat = openChat(app);
    const texts = Array.from({ length: 10 }, (_, n) => `text ${n}`);
    for (const text of texts) void send(chat, text);
    await eventually(() => expect(textsOf(chat)).toEqual(texts));
    // Proves that the texts on the screen aren't in the database yet. The second app can only get
    // them from the shared `phoneStorage`.
    expect(app.im.isStoreOpen()).toBe(false);
    chat.end();

    vi.mocked(ImUser.getConnInfoNew).mockRestore();
    const { messages } = openChat(await world.startApp(ann, { phoneStorage }));
    // The server numbers the messages from 1, so `text 0` must get 1 and `text 9` must get 10.
    // This checks the order and also that no text is sent twice.
    const sent = texts.map((text, index) => ({ text, messageSeq: index + 1 }));
    await eventually(() =>
      expect(messages.all.map(({ body, messageSeq }) => ({ text: textOf(body), messageSeq }))).toEqual(sent),
    );
  });

  it('sends a text even if another window has closed the database', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.history.hasLoadedAll).toBe(true));
    const { client } = app.im as unknown as { client: ImClient };
    // Closes the database without telling the app, which still believes it is open. Sending has to
    // recover from this by itself.
    await client.database.currentDb!.close();
    await send(chat, 'hello');
    await untilNewestHasStatus(chat, MessageStatus.sent);
  });

  it('sends texts that were written offline as soon as the network returns', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, 'hello');
    // Waits until the message has arrived, so that the offline app below finds it in the shared
    // storage.
    await eventually(() => expect(before.im.totalUnread).toBe(1));
    await before.im.connection.disconnect();

    const app = await world.openApp(ann, { phoneStorage, offline: true });
    await app.im.ensureStarted();
    const chat = openChat(app);
    await eventually(() => expect(textsOf(chat)).toEqual(['hello']));
    await send(chat, 'on my way');
    // `send` has already resolved, although the server hasn't received the text. It waits for
    // storing, not for delivery.
    expect(chat.messages.newest?.status).toBe(MessageStatus.sending);
    app.phone.network = ['wifi'];
    await untilNewestHasStatus(chat, MessageStatus.sent);
  });

  it('puts the text and its quote back into the input field if the user is banned', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    chat.composer.quoteMessage(await receive(chat, 'question'));
    delayBanCheck(app).resolve(banned);
    await send(chat, 'answer');
    expect(navigator.top?.props.message).toContain('spam');
    expect(textsOf(chat)).toEqual(['question']);
    expect(chat.composer.input.text).toBe('answer');
    // The quote may return later than the text, so only this check is repeated until it passes.
    await eventually(() => expect(chat.composer.quote).toEqual({ title: '本', line: 'question' }));
  });

  it('sends the quoted message with the text, and deletes the stored draft', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    const storedDraft = async () => {
      const channel = { channelId: ben.uid, channelType: ChannelType.person };
      return (await app.im.channels.getChannel(channel))?.extra;
    };
    chat.composer.quoteMessage(await receive(chat, 'question'));
    chat.composer.input.reset('answer');
    await chat.saveDraft();
    expect(await storedDraft()).toMatchObject({ draftText: 'answer' });

    await chat.composer.sendText();
    expect(chat.messages.newest?.body.reply).toMatchObject({ payload: { text: 'question' } });
    expect(chat.composer.quote).toBeUndefined();
    chat.end();
    // The result is null if the chat's record exists without extra data. A missing record would
    // give undefined and fail the test.
    await eventually(async () => expect(await storedDraft()).toBeNull());
  });

  it.each<[string, (message: MessageRecord, app: TestApp) => unknown]>([
    ['recalled', recallAsBen],
    ['deleted', ({ clientMsgNo }, { im }) => im.messages.deleteWithClientMsgNo(clientMsgNo)],
  ])('removes the quote when the quoted message is %s', async (_, remove) => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    const message = await receive(chat, 'sorry');
    chat.composer.quoteMessage(message);
    expect(chat.composer.quote?.line).toBe('sorry');
    await remove(message, app);
    await eventually(() => expect(chat.composer.quote).toBeUndefined());
  });

  it('shows an error if a photo can’t be stored', async () => {
    const chat = openChat(await world.openApp(ann, { offline: true }));
    // A failed send resolves to false and doesn't reject, so callers need no error handling of
    // their own.
    expect(await chat.composer.sendContent(photo)).toBe(false);
    expect(overlay.toast?.text).toBe(t('errorOccurred'));
  });

  it('asks only once whether to take back the account from another device, even for several photos', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    vi.spyOn(app.im, 'isUsedOnOtherDevice', 'get').mockReturnValue(true);
    // All three sends start before the question is answered. They have to share one dialog, and
    // closing it refuses all three.
    const sending = [photo, photo, photo].map((content) => chat.composer.sendContent(content));
    await eventually(() => expect(navigator.top?.props.title).toBe(t('loggedInElsewhere')));
    expect(navigator.openLayers.filter(({ kind }) => kind === 'dialog')).toHaveLength(1);
    navigator.close();
    expect(await Promise.all(sending)).toEqual([false, false, false]);
  });

  it('sends a sticker before a text that the user writes afterwards', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.history.hasLoadedAll).toBe(true));
    const banCheck = delayBanCheck(app);
    // Only the sticker's check is held back. The text's own check could finish first, so the order
    // is kept only if the text waits for the sticker.
    const sending = [chat.composer.sendSticker(sticker), send(chat, 'hello')];
    banCheck.resolve(notBanned);
    await Promise.all(sending);
    expect(chat.messages.all.map(({ body }) => body.type)).toEqual([EmojiContent.type, TextContent.type]);
  });

  it('shows no error if the user logs out while a photo is still being sent', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    app.phone.network = ['none'];
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    const sending = chat.composer.sendContent(photo);
    await untilNewestHasStatus(chat, MessageStatus.sending);
    await app.im.end();
    // The photo was already stored as a message when messaging ended, so the send counts as
    // successful even though it was never delivered.
    expect(await sending).toBe(true);
    expect(overlay.toast?.text).not.toBe(t('errorOccurred'));
  });
});

describe('Composer, when the user sends two texts in a row,', () => {
  async function openLoadedChat() {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.history.hasLoadedAll).toBe(true));
    return { app, chat };
  }
  async function sendTwoAndGoOn(chat: ChatModel) {
    const sending = [send(chat, 'hello'), send(chat, 'are you there')];
    // The user types on while both sends are pending. The field must not lose this text when they
    // finish, and 11 is its full length.
    chat.composer.input.applyInput('half a sent', 11);
    await Promise.all(sending);
  }

  it('sends both texts without clearing what the user types next', async () => {
    const { chat } = await openLoadedChat();
    await sendTwoAndGoOn(chat);
    expect(textsOf(chat)).toEqual(['hello', 'are you there']);
    expect(chat.composer.input.text).toBe('half a sent');
  });

  it('puts both texts back into the input field if storing them fails', async () => {
    const { app, chat } = await openLoadedChat();
    vi.spyOn(app.im.messages, 'sendMessage').mockRejectedValue(new Error('damaged'));
    await sendTwoAndGoOn(chat);
    expect(textsOf(chat)).toEqual([]);
    // The texts return in the order in which they were sent, one per line, ahead of what the user
    // has typed since.
    expect(chat.composer.input.text).toBe('hello\nare you there\nhalf a sent');
  });

  it('sends the second text even if the first text fails', async () => {
    const { app, chat } = await openLoadedChat();
    const storing = createDeferred<never>();
    const sendMessage = vi.spyOn(app.im.messages, 'sendMessage').mockReturnValueOnce(storing.promise);
    const first = send(chat, 'hello');
    // The first text must be past its ban check before the next check is delayed. Otherwise the
    // delay would hit the first text and not the second.
    await eventually(() => expect(sendMessage).toHaveBeenCalled());

    const banCheck = delayBanCheck(app);
    const second = send(chat, 'are you there');
    // The first text fails while the second still waits for its check. Putting `hello` back into
    // the field must neither stop the second text nor change what it sends.
    storing.reject(new Error('damaged'));
    await first;
    banCheck.resolve(notBanned);
    await second;
    expect(textsOf(chat)).toEqual(['are you there']);
    expect(chat.composer.input.text).toBe('hello');
  });
});
