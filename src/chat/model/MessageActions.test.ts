/*
 * Drives the chat's resend, recall, delete and clear actions through a started app and a test
 * backend. The tests start the app as ann, open a chat, usually put messages into it by sending or
 * receiving, and then compare the list, the toast or the server calls. Failures come from
 * replacing a single request or from switching the network off. Since results reach the list
 * asynchronously, checks that depend on them are polled with `eventually`.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import { ImMessage } from '@/api/client/im';
import { navigator } from '@/app/navigation/Navigator';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { MessageStatus } from '@/im/client/store/records';
import { peopleOf } from '@/people/People';
import { eventually } from '@/test/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { failedPrecondition } from '../../../backend/gateway/errors';
import {
  ann,
  ben,
  openChat,
  receive,
  reopenAndReadTexts,
  send,
  startWorldForEachTest,
  textsOf,
  untilNewestHasStatus,
  world,
} from './testChat';

startWorldForEachTest();

const MAX_RECALL_AGE_MS = 120_000;

describe('resending a message', () => {
  it('succeeds once the user has unblocked the receiver', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    const people = peopleOf(app.services);
    await eventually(() => expect(people.get(ben.id).imUid).toBe(ben.uid));
    await people.block(ben.id);
    await send(chat, 'still there?');
    await untilNewestHasStatus(chat, MessageStatus.refusedByReceiver);
    await people.unblock(ben.id);
    // Unblocking alone moves the message from `refusedByReceiver` to `failed`. That matters
    // because `MessageActions.resend` accepts only `failed` messages. The next call goes to the
    // message service directly, so neither the dialog nor the access check takes part here.
    await untilNewestHasStatus(chat, MessageStatus.failed);
    await app.im.messages.resend(chat.messages.newest!);
    await untilNewestHasStatus(chat, MessageStatus.sent);
  });

  it('asks for confirmation and then sends the message', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    app.phone.network = ['none'];
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    await send(chat, 'lost');
    // Otherwise, the queue would send the message when the phone is online again.
    app.im.connection.cancelSends(() => true);
    // `chat.actions.resend` returns without a dialog unless the status is `failed`, so the failure
    // is recorded by hand before the network returns.
    await app.im.messages.onSendFailed(chat.messages.newest!);
    expect(chat.messages.newest?.status).toBe(MessageStatus.failed);
    app.phone.network = ['wifi'];
    await eventually(() => expect(app.im.connection.isSessionReady()).toBe(true));
    // Not awaited yet, because the promise stays pending until the dialog is answered, and
    // awaiting it here would block the test.
    const sent = chat.actions.resend(chat.messages.newest!);
    expect(navigator.top?.props.title).toBe(t('resendMessage'));
    expect(chat.messages.newest?.status).toBe(MessageStatus.failed);
    navigator.close(navigator.top, true);
    await sent;
    await untilNewestHasStatus(chat, MessageStatus.sent);
  });
});

describe('recalling a message', () => {
  // Waits for `sent` because `recall` returns at once for a message without a `messageId`.
  async function openChatWithSentMessage() {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await send(chat, 'oops');
    await untilNewestHasStatus(chat, MessageStatus.sent);
    return { app, chat };
  }

  it('marks the message as recalled only once the server has confirmed this', async () => {
    const { app, chat } = await openChatWithSentMessage();
    app.network.fault = 'offline';
    await chat.actions.recall(chat.messages.newest!);
    expect(overlay.toast?.text).toBe(t('notRecalledYet'));
    expect(chat.messages.newest?.extra.revoke).toBe(false);
    app.network.repair();
    await mutationQueueOf(app.services).flush();
    await eventually(() => expect(chat.messages.newest?.extra.revoke).toBe(true));
  });

  it('keeps the message and shows the server’s reason if the server refuses', async () => {
    const { chat } = await openChatWithSentMessage();
    // Moves only the backend's clock, to 120,000 + 1,000 ms ahead, so the message looks at least
    // 121 seconds old there and exceeds the two-minute limit.
    vi.spyOn(world.backend, 'now').mockReturnValue(Date.now() + MAX_RECALL_AGE_MS + 1000);
    await chat.actions.recall(chat.messages.newest!);
    expect(chat.messages.newest?.extra.revoke).toBe(false);
    expect(overlay.toast?.text).toBe('发送超过2分钟的消息不能撤回');
  });
});

describe('deleting a message', () => {
  async function openChatWithTwoMessages() {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await receive(chat, 'first');
    const second = await receive(chat, 'second');
    // A spy without its own implementation still calls the real method, so deletions take effect
    // while being counted.
    const deleteOnServer = vi.spyOn(world.backend.messenger.actions, 'deleteMessages');
    return { app, chat, second, deleteOnServer };
  }

  it('deletes the message from the phone and the server', async () => {
    const { app, chat, second, deleteOnServer } = await openChatWithTwoMessages();
    // The menu may have been opened before the message had an id.
    await chat.actions.delete({ ...second, messageId: '' });
    await eventually(() => expect(textsOf(chat)).toEqual(['first']));
    // `delete` was given an empty `messageId`. The server call proves that it looked up the
    // current record by `clientMsgNo`; relying on the argument would have led to the phone-only
    // deletion.
    expect(deleteOnServer).toHaveBeenCalledOnce();
    expect(await reopenAndReadTexts(app)).toEqual(['first']);
  });

  it('restores the message and shows the server’s reason if the server refuses', async () => {
    const { chat, second, deleteOnServer } = await openChatWithTwoMessages();
    deleteOnServer.mockImplementationOnce(() => {
      throw failedPrecondition('稍后再试', 'Try again later');
    });
    await chat.actions.delete(second);
    await eventually(() => expect(overlay.toast?.text).toBe('稍后再试'));
    await eventually(() => expect(textsOf(chat)).toEqual(['first', 'second']));
  });
});

describe('clearing a chat', () => {
  /** `ImMessage.offset` is the request that clears a chat on the server. */
  const spyOnClearRequest = () => vi.spyOn(ImMessage, 'offset');

  it('deletes all messages from the phone and the server', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await receive(chat, 'hello');
    await chat.actions.clearAll();
    expect(overlay.toast?.text).toBe('已清空');
    await eventually(() => expect(textsOf(chat)).toEqual([]));
    expect(await reopenAndReadTexts(app)).toEqual([]);
  });

  it('keeps all messages if the server refuses', async () => {
    const chat = openChat(await world.startApp(ann));
    await receive(chat, 'hello');
    spyOnClearRequest().mockResolvedValueOnce(false);
    await chat.actions.clearAll();
    expect(textsOf(chat)).toEqual(['hello']);
  });

  it('shows an error if the messages can’t be deleted from the phone', async () => {
    const app = await world.startApp(ann);
    vi.spyOn(app.im.messages, 'clearChannelMessages').mockRejectedValueOnce(new Error('damaged'));
    await openChat(app).actions.clearAll();
    expect(overlay.toast?.text).toBe(t('errorOccurred'));
  });

  it('keeps messages that arrive while the chat is being cleared', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await receive(chat, 'hello');
    const clear = ImMessage.offset;
    // `clearAll` reads the newest sequence number before this request. If 'hello' has number 1,
    // the server and the phone clear up to 1, and 'new', with a higher number, must stay. Waiting
    // until 'new' is listed ensures that it has already arrived when the local deletion runs.
    spyOnClearRequest().mockImplementationOnce(async (...upTo) => {
      world.say(ben, ann, 'new');
      await eventually(() => expect(textsOf(chat)).toEqual(['hello', 'new']));
      return clear(...upTo);
    });
    await chat.actions.clearAll();
    await eventually(() => expect(textsOf(chat)).toEqual(['new']));
    expect(await reopenAndReadTexts(app)).toEqual(['new']);
  });

  it('deletes all messages from the phone even if the server can’t be reached', async () => {
    // All 250 messages exist before the app starts, so the chat opens with 20 of them and 230 are
    // still to be loaded from history.
    for (let n = 1; n <= 250; n++) world.say(ben, ann, String(n));
    const app = await world.startApp(ann);
    await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
    const chat = openChat(app);
    await eventually(() => expect(textsOf(chat)).toHaveLength(20));
    // Unlike the `false` of a refusal, a connection error lets `clearAll` go on to the deletion on
    // the phone.
    spyOnClearRequest().mockRejectedValueOnce(new ConnectError('No response', Code.Unavailable));
    await chat.actions.clearAll();
    // An empty list proves nothing while older messages could still be loaded, so the check waits
    // until the history is exhausted.
    await eventually(() => expect(chat.history.hasLoadedAll).toBe(true));
    expect(textsOf(chat)).toEqual([]);
  });
});
