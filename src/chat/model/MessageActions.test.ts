import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import { ImMessage } from '@/api/client/im';
import { navigator } from '@/app/navigation/Navigator';
import { MessageStatus } from '@/im/client/store/records';
import { eventually } from '@/im/service/testWorld';
import { peopleOf } from '@/people/People';
import { overlay } from '@/ui_kit/feedback/overlay';
import { failedPrecondition } from '../../../backend/gateway/errors';
import {
  ann,
  ben,
  openChat,
  reopenAndReadTexts,
  send,
  startWorldForEachTest,
  textsOf,
  world,
} from './testChat';

startWorldForEachTest();

describe('MessageActions', () => {
  it('resends a message that failed because the user had blocked the receiver', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    const people = peopleOf(app.services);
    const status = () => chat.messages.newest?.status;
    await eventually(() => expect(chat.partner?.person.imUid).toBe(ben.uid));
    await people.block(ben.id);
    await send(chat, 'still there?');
    await eventually(() => expect(status()).toBe(MessageStatus.refusedByReceiver));
    await people.unblock(ben.id);
    await eventually(() => expect(status()).toBe(MessageStatus.failed));
    await app.im.messages.resend(chat.messages.newest!);
    await eventually(() => expect(status()).toBe(MessageStatus.sent));
  });

  it('resends a failed text', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    app.phone.network = ['none'];
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    await send(chat, 'lost');
    await app.im.messages.onSendFailed(chat.messages.newest!);
    expect(chat.messages.newest?.status).toBe(MessageStatus.failed);
    app.phone.network = ['wifi'];
    await eventually(() => expect(app.im.connection.isSessionReady()).toBe(true));
    const sent = chat.actions.resend(chat.messages.newest!);
    navigator.close(navigator.top, true);
    await sent;
    await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
  });

  it('recalls a message only if the server agrees', async () => {
    const chat = openChat(await world.startApp(ann));
    await send(chat, 'oops');
    await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
    const late = vi.spyOn(world.backend, 'now').mockReturnValue(Date.now() + 121_000);
    await chat.actions.recall(chat.messages.newest!);
    expect(chat.messages.newest?.extra.revoke).toBe(false);
    expect(overlay.toast?.text).toBe('发送超过2分钟的消息不能撤回');
    late.mockRestore();
    await chat.actions.recall(chat.messages.newest!);
    expect(chat.messages.newest?.extra.revoke).toBe(true);
  });

  it('deletes a message for the user only if the server agrees', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    world.say(ben, ann, 'first');
    world.say(ben, ann, 'second');
    await eventually(() => expect(textsOf(chat)).toEqual(['first', 'second']));
    await eventually(() => expect(chat.authors.of(chat.messages.newest!).name).toBe('本'));
    const onServer = vi.spyOn(world.backend.messenger.actions, 'deleteMessages');
    onServer.mockImplementationOnce(() => {
      throw failedPrecondition('稍后再试', 'Try again later');
    });
    await chat.actions.delete(chat.messages.newest!);
    await eventually(() => expect(textsOf(chat)).toEqual(['first', 'second']));
    expect(overlay.toast?.text).toBe('稍后再试');
    // The menu was opened before the message had an id.
    await chat.actions.delete({ ...chat.messages.newest!, messageId: '' });
    await eventually(() => expect(textsOf(chat)).toEqual(['first']));
    expect(onServer).toHaveBeenCalledTimes(2);
    const again = openChat(app);
    await eventually(() => expect(textsOf(again)).toEqual(['first']));
  });

  it('clears a chat only if the server agrees', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    world.say(ben, ann, 'hello');
    await eventually(() => expect(textsOf(chat)).toEqual(['hello']));
    vi.spyOn(ImMessage, 'offset').mockResolvedValueOnce(false);
    await chat.actions.clearAll();
    expect(textsOf(chat)).toEqual(['hello']);
    await chat.actions.clearAll();
    expect(overlay.toast?.text).toBe('已清空');
    await eventually(() => expect(textsOf(chat)).toEqual([]));
    expect(await reopenAndReadTexts(app)).toEqual([]);
  });

  it('keeps messages that arrive while a chat is being cleared', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    world.say(ben, ann, 'hello');
    await eventually(() => expect(textsOf(chat)).toEqual(['hello']));
    const clear = ImMessage.offset;
    vi.spyOn(ImMessage, 'offset').mockImplementationOnce(async (...upTo) => {
      world.say(ben, ann, 'new');
      await eventually(() => expect(textsOf(chat)).toEqual(['hello', 'new']));
      return clear(...upTo);
    });
    await chat.actions.clearAll();
    await eventually(() => expect(textsOf(chat)).toEqual(['new']));
    expect(await reopenAndReadTexts(app)).toEqual(['new']);
  });

  it('clears a chat on the phone while the server is unreachable', async () => {
    for (let n = 1; n <= 250; n++) world.say(ben, ann, String(n));
    const app = await world.startApp(ann);
    await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
    const chat = openChat(app);
    await eventually(() => expect(textsOf(chat)).toHaveLength(20));
    vi.spyOn(ImMessage, 'offset').mockRejectedValueOnce(new ConnectError('No response', Code.Unavailable));
    await chat.actions.clearAll();
    await eventually(() => expect(chat.history.noMore).toBe(true));
    expect(textsOf(chat)).toEqual([]);
  });
});
