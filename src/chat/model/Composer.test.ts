import { create } from '@bufbuild/protobuf';
import { describe, expect, it, vi } from 'vitest';
import { ImUser } from '@/api/client/im';
import { User } from '@/api/client/user';
import { type BanInfoItem, BanInfoItemSchema } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { MessageStatus } from '@/im/client/store/records';
import { ImageContent } from '@/im/contents';
import { eventually, PhoneStorage } from '@/im/service/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import type { ChatModel } from './ChatModel';
import {
  ann,
  ben,
  messagesOf,
  openChat,
  send,
  startWorldForEachTest,
  textOf,
  textsOf,
  world,
} from './testChat';

startWorldForEachTest();

const photo = ImageContent.create({ localPath: 'local:photo' });

describe('Composer', () => {
  it('sends a text without waiting for the result of the ban check', async () => {
    const app = await world.startApp(ann);
    vi.spyOn(User, 'getBanInfoList').mockReturnValue(new Promise(() => {}));
    const chat = openChat(app);
    void send(chat, 'hello');
    await eventually(() => expect([textsOf(chat), chat.composer.draft.text]).toEqual([['hello'], '']));
    await eventually(() => expect(chat.messages.newest!.status).toBe(MessageStatus.sent));
    // The server itself refuses messages from banned users.
    world.backend.bans.set(ann.id, 'im', { reason: 'spam' });
    await send(chat, 'buy now');
    await eventually(() => expect(chat.messages.newest!.status).toBe(MessageStatus.againstRules));
  });

  it('sends a text once if the user leaves and reopens the chat during the ban check', async () => {
    const app = await world.startApp(ann);
    let answer = (_: BanInfoItem) => {};
    vi.spyOn(app.services.bans, 'checkImBan').mockReturnValue(new Promise((resolve) => (answer = resolve)));
    const first = openChat(app);
    // The user taps the button twice.
    const sent = [send(first, 'hello'), first.composer.sendText()];
    first.end();
    const chat = openChat(app);
    await eventually(() => expect([chat.history.noMore, chat.channel]).toEqual([true, expect.anything()]));
    answer(create(BanInfoItemSchema));
    await Promise.all(sent);
    expect([textsOf(chat), chat.composer.draft.text]).toEqual([['hello'], '']);
  });

  it('sends texts that were written right after a login, even if the app is killed', async () => {
    const phoneStorage = new PhoneStorage();
    vi.spyOn(ImUser, 'getConnInfoNew').mockReturnValue(new Promise(() => {}));
    const app = await world.openApp(ann, { phoneStorage });
    void app.im.ensureStarted();
    const chat = openChat(app);
    const written = Array.from({ length: 10 }, (_, n) => `text ${n}`);
    for (const text of written) void send(chat, text);
    await eventually(() => expect(textsOf(chat)).toEqual(written));
    expect(app.im.isStoreOpen()).toBe(false);
    chat.end();

    vi.mocked(ImUser.getConnInfoNew).mockRestore();
    const next = openChat(await world.startApp(ann, { phoneStorage }));
    const sent = written.map((text, index) => [text, index + 1]);
    await eventually(() =>
      expect(messagesOf(next).map(({ body, messageSeq }) => [textOf(body), messageSeq])).toEqual(sent),
    );
  });

  it('sends a text that was written offline when the network returns', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, 'hello');
    await eventually(() => expect(before.im.totalUnread).toBe(1));
    await before.im.connection.disconnect(false);

    const app = await world.openApp(ann, { phoneStorage, offline: true });
    await app.im.ensureStarted();
    const chat = openChat(app);
    await eventually(() => expect(textsOf(chat)).toEqual(['hello']));
    await send(chat, 'on my way');
    expect(chat.messages.newest?.status).toBe(MessageStatus.sending);
    app.phone.network = ['wifi'];
    await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
  });

  it('returns the text and its quote to the field if the user is banned', async () => {
    const app = await world.startApp(ann);
    const first = openChat(app);
    first.composer.draft.reset('half a sent');
    first.end();
    const chat = openChat(app);
    await eventually(() => expect(chat.composer.draft.text).toBe('half a sent'));

    world.say(ben, ann, 'question');
    await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
    chat.composer.quoteMessage(chat.messages.newest!);
    const ban = create(BanInfoItemSchema, { isBan: true, reason: 'spam' });
    vi.spyOn(app.services.bans, 'checkImBan').mockResolvedValueOnce(ban);
    await chat.composer.sendText();
    expect(navigator.top?.props.message).toContain('spam');
    expect(chat.composer.draft.text).toBe('half a sent');
    // The name may still be loading.
    await eventually(() => expect(chat.composer.quote).toEqual({ title: '本', line: 'question' }));

    await chat.composer.sendText();
    expect(chat.composer.quote).toBeUndefined();
    expect(chat.messages.newest?.body.reply).toMatchObject({ payload: { text: 'question' } });
    chat.end();
    await eventually(async () => {
      const stored = await app.im.channels.getChannel({ channelId: ben.uid, channelType: 1 });
      expect(stored?.extra).toBeNull();
    });
  });

  it('removes the quote when the quoted message is recalled or deleted', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    const { message } = world.say(ben, ann, 'sorry');
    await eventually(() => expect(textsOf(chat)).toEqual(['sorry']));
    chat.composer.quoteMessage(chat.messages.newest!);
    expect(chat.composer.quote?.line).toBe('sorry');
    world.backend.messenger.actions.revoke(ben.uid, ann.uid, String(message!.id));
    await eventually(() => expect(chat.composer.quote).toBeUndefined());

    world.say(ben, ann, 'really');
    await eventually(() => expect(textsOf(chat)).toContain('really'));
    chat.composer.quoteMessage(chat.messages.newest!);
    await app.im.messages.deleteWithClientMsgNo(chat.messages.newest!.clientMsgNo);
    await eventually(() => expect(chat.composer.quote).toBeUndefined());
  });

  it('shows an error if a photo cannot be stored', async () => {
    const chat = openChat(await world.openApp(ann, { offline: true }));
    expect(await chat.composer.sendContent(photo)).toBe(false);
    expect(overlay.toast?.text).toBe(t('errorOccurred'));
  });

  it('shows no error if the login ends before a stored photo is sent', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    app.phone.network = ['none'];
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    const sending = chat.composer.sendContent(photo);
    await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sending));
    await app.im.end();
    expect(await sending).toBe(true);
    expect(overlay.toast?.text).not.toBe(t('errorOccurred'));
  });

  describe('when the user sends two texts and goes on writing', () => {
    const sendTwoAndGoOn = async (chat: ChatModel) => {
      const sending = [send(chat, 'hello'), send(chat, 'are you there')];
      chat.composer.draft.applyInput('half a sent', 11);
      await Promise.all(sending);
    };

    it('sends two messages and keeps the new text', async () => {
      const chat = openChat(await world.startApp(ann));
      await eventually(() => expect(chat.history.noMore).toBe(true));
      await sendTwoAndGoOn(chat);
      expect(textsOf(chat)).toEqual(['hello', 'are you there']);
      expect(chat.composer.draft.text).toBe('half a sent');
    });

    it('returns both texts to the field if the database cannot store them', async () => {
      const app = await world.startApp(ann);
      const chat = openChat(app);
      await eventually(() => expect(chat.history.noMore).toBe(true));
      vi.spyOn(app.im.messages, 'sendMessage').mockRejectedValue(new Error('damaged'));
      await sendTwoAndGoOn(chat);
      expect(textsOf(chat)).toEqual([]);
      expect(chat.composer.draft.text).toBe('hello\nare you there\nhalf a sent');
    });
  });
});
