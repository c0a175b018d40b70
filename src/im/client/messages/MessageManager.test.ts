import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ImageContent, type MediaContent, type MessageContent, TextContent } from '@/im/contents';
import { Random } from '../../../../backend/seed/random';
import { ImOptions } from '../ImOptions';
import type { MessageRange } from '../store/History';
import { type MessageRecord, MessageStatus } from '../store/records';
import { ANN, conversation, info, ME, packet, range } from '../store/testRecords';
import { PacketType } from '../wire/packets';
import type { CmdRecord } from './commands';
import type { UploadResult } from './ImApi';
import { MessageManager } from './MessageManager';
import { startManagers } from './testManagers';

const chat = { channelId: ANN, channelType: 1 };
const hello = TextContent.create({ text: 'hello' });
const photo = ImageContent.create({ localPath: 'photo.jpg' });

let im: Awaited<ReturnType<typeof startManagers>>;
let refreshed: MessageRecord[];

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  im = await startManagers();
  refreshed = [];
  im.events.messageRefreshed.add('chat', (message) => refreshed.push(message));
});

afterEach(() => {
  vi.useRealTimers();
});

const queued = () => im.connection.enqueueSend.mock.calls.map(([message]) => message);
/** Resolves when the file is uploaded and the connection has the message. */
const send = async (content: MessageContent) => (await im.messages.sendMessage(content, chat)).handedOff;
const stored = async () => (await im.messages.syncChannelMessages(chat)).messages;
/** Sends a text, and waits until the connection has it. */
const sendHello = async () => {
  await im.messages.sendMessage(hello, chat);
  await vi.advanceTimersByTimeAsync(0);
};
const sendack = (reasonCode: number, messageSeq = 1) =>
  ({ type: PacketType.sendack, messageId: '1001', clientSeq: 0, messageSeq, reasonCode }) as const;

describe('sendMessage', () => {
  it('stores the message, sends the events, and then hands it to the connection', async () => {
    const shown = vi.fn();
    im.events.messageStored.add('chat', shown);
    im.events.conversationsRefreshed.add('list', shown);
    await sendHello();
    const [message] = queued();
    expect(message).toMatchObject({ clientSeq: 1, fromUid: ME, status: MessageStatus.sending });
    expect(shown.mock.calls).toMatchObject([[{ body: hello }], [[{ lastMessage: { body: hello } }]]]);

    await im.messages.onSendack(sendack(1), message!);
    expect(refreshed).toMatchObject([{ status: MessageStatus.sent, messageId: '1001', orderSeq: 1000 }]);
    expect(await stored()).toEqual(refreshed);
  });

  it('uploads files first, and does not send the paths of local files', async () => {
    const reply = { rootMid: '', messageId: '7', messageSeq: 0, fromUid: ANN, fromName: '' };
    im.api.uploadAttachment.mockResolvedValue({ content: { ...photo, url: 'https://x/photo' } });
    await send({ ...photo, reply });
    const [message] = queued();
    expect(JSON.parse(message!.content)).toMatchObject({ image: { url: 'https://x/photo' }, reply: {} });
    expect(message!.content).not.toContain('photo.jpg');
    expect((await stored())[0]!.body).toMatchObject({
      url: 'https://x/photo',
      localPath: 'photo.jpg',
      reply,
    });
  });

  it('uploads files when the phone is connected, and sends all messages in the order in which they were written', async () => {
    im.connection.isSessionReady.mockReturnValue(false);
    const finishUploads: ((url: string) => void)[] = [];
    im.api.uploadAttachment.mockImplementation(
      () => new Promise((resolve) => finishUploads.push((url) => resolve({ content: { ...photo, url } }))),
    );
    const sent = [photo, photo, hello].map(send);
    await vi.advanceTimersByTimeAsync(400_000);
    expect(finishUploads).toEqual([]);
    im.connection.isSessionReady.mockReturnValue(true);
    await vi.advanceTimersByTimeAsync(500);
    finishUploads[1]!('second');
    await vi.advanceTimersByTimeAsync(0);
    expect(queued()).toEqual([]);
    finishUploads[0]!('first');
    await Promise.all(sent);
    await vi.advanceTimersByTimeAsync(0);
    expect(queued().map(({ body }) => 'url' in body && body.url)).toEqual(['first', 'second', false]);
  });

  it('sends a text before an earlier file if its upload takes more than 5 s, but no other file', async () => {
    const finishUploads: (() => void)[] = [];
    im.api.uploadAttachment.mockImplementation(
      () =>
        new Promise((resolve) =>
          finishUploads.push(() => resolve({ content: { ...photo, url: 'https://x/photo' } })),
        ),
    );
    const sent = [photo, photo, hello].map(send);
    await vi.advanceTimersByTimeAsync(4000);
    finishUploads[1]!();
    await vi.advanceTimersByTimeAsync(900);
    expect(queued()).toEqual([]);
    await vi.advanceTimersByTimeAsync(200);
    expect(queued().map(({ type }) => type)).toEqual([hello.type]);
    finishUploads[0]!();
    await Promise.all(sent);
    expect(queued().map(({ type }) => type)).toEqual([hello.type, photo.type, photo.type]);
  });

  it('never sends a photo that is deleted during its upload, and sends the next message immediately', async () => {
    im.api.uploadAttachment.mockImplementation(
      (_, signal) =>
        new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
    );
    const sending = send(photo);
    await sendHello();
    const [{ clientMsgNo }] = (await stored()) as [MessageRecord];
    expect([im.api.uploadAttachment.mock.calls.length, queued()]).toEqual([1, []]);
    await im.messages.deleteWithClientMsgNo(clientMsgNo);
    await sending;
    await vi.advanceTimersByTimeAsync(0);
    expect(queued().map(({ body }) => body)).toEqual([hello]);
    expect(im.connection.cancelSends).toHaveBeenCalled();
    expect(await stored()).toMatchObject([{ body: hello, status: MessageStatus.sending }]);
  });

  it('sends a message after a restart if the app was killed before the database had stored it', async () => {
    vi.spyOn(im.database.currentDb!, 'call').mockReturnValueOnce(new Promise(() => {}));
    void im.messages.sendMessage(hello, chat);
    expect(await stored()).toEqual([]);
    for (const _ of [1, 2]) await new MessageManager(im.context).resumeSending();
    expect(await stored()).toMatchObject([{ body: hello, status: MessageStatus.sending }]);
  });

  it('keeps messages that are sent before the database opens, and delivers each once, in order', async () => {
    const sendFrom = async (manager: MessageManager, first: number, last: number) => {
      for (const n of range(first, last))
        await manager.sendMessage(TextContent.create({ text: `${n}` }), chat);
    };
    await im.database.closeImDatabase();
    await sendFrom(im.messages, 1, 3);
    // The app is killed here, and once more before its database opens.
    await sendFrom(new MessageManager(im.context), 4, 5);
    const next = new MessageManager(im.context);
    await sendFrom(next, 6, 7);
    await im.database.openImDatabase();
    const resuming = next.resumeSending();
    await sendFrom(next, 8, 9);
    await resuming;
    await sendFrom(next, 10, 10);
    await vi.waitFor(() => expect(queued().length).toBeGreaterThanOrEqual(10));
    const texts = range(1, 10).map(String);
    expect(queued().map(({ body }) => 'text' in body && body.text)).toEqual(texts);
    expect((await stored()).map(({ body }) => 'text' in body && body.text)).toEqual(texts);
  });

  it('never sends a message that is deleted before the database opens', async () => {
    const deleted = vi.fn();
    im.events.messageDeleted.add('test', deleted);
    const messages: MessageRecord[] = [];
    im.events.messageStored.add('test', (message) => messages.push(message));
    await im.database.closeImDatabase();
    await im.messages.sendMessage(hello, chat);
    await im.messages.deleteWithClientMsgNo(messages[0]!.clientMsgNo);
    expect(deleted.mock.calls).toEqual([[messages[0]!.clientMsgNo]]);
    await im.database.openImDatabase();
    await im.messages.resumeSending();
    expect(await stored()).toEqual([]);
  });

  it('sends unsent messages after a restart of the app', async () => {
    im.connection.isSessionReady.mockReturnValue(false);
    void send(photo);
    await sendHello();
    const next = new MessageManager(im.context);
    im.connection.isSessionReady.mockReturnValue(true);
    im.api.uploadAttachment.mockResolvedValue({ content: { ...photo, url: 'u' } });
    await next.resumeSending();
    await vi.waitFor(() => expect(queued().map(({ type }) => type)).toEqual([photo.type, hello.type]));
  });

  it.each([
    ['it fails once', 1, 2000],
    ['the phone is offline for a minute', 4, 60_000],
  ])('repeats an upload if %s', async (_, failures, connectedAfter) => {
    for (let n = 1; n <= failures; n++)
      im.api.uploadAttachment.mockImplementationOnce(async () => {
        im.connection.isSessionReady.mockReturnValue(failures === 1);
        throw new Error('no network');
      });
    im.api.uploadAttachment.mockResolvedValue({ content: { ...photo, url: 'u' } });
    const sending = send(photo);
    await vi.advanceTimersByTimeAsync(connectedAfter);
    im.connection.isSessionReady.mockReturnValue(true);
    await vi.advanceTimersByTimeAsync(3000);
    await sending;
    expect(queued()).toHaveLength(1);
  });

  it('repeats an upload if the phone was asleep for hours in the meantime', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    im.api.uploadAttachment.mockReturnValueOnce(new Promise(() => {}));
    im.api.uploadAttachment.mockResolvedValue({ content: { ...photo, url: 'u' } });
    const sending = send(photo);
    await vi.advanceTimersByTimeAsync(1000);
    vi.setSystemTime(Date.now() + 8 * 60 * 60_000);
    await vi.advanceTimersByTimeAsync(300_000);
    await sending;
    expect(queued()).toHaveLength(1);
    // The first upload is cancelled, so that the file isn't uploaded twice at the same time.
    expect(im.api.uploadAttachment.mock.calls[0]![1]?.aborted).toBe(true);
  });

  it.each<[string, () => Promise<UploadResult>, number]>([
    ['Attachment upload failed (3)', async () => ({ failedWith: 3 }), 3],
    ['broken', () => Promise.reject(new Error('broken')), MessageStatus.failed],
    ['Attachment upload timed out', () => new Promise(() => {}), MessageStatus.failed],
  ])('marks the message as failed when its upload ends with "%s"', async (text, upload, status) => {
    im.api.uploadAttachment.mockImplementation(upload);
    const sending = send(photo);
    const outcome = expect(sending).rejects.toThrow(text);
    await vi.advanceTimersByTimeAsync(300_000);
    await outcome;
    expect(await stored()).toMatchObject([{ status }]);
    expect(refreshed).toMatchObject([{ status }]);
    expect(queued()).toEqual([]);
  });

  it('does not send a message if another account signs in during its upload', async () => {
    let finishUpload = (_: UploadResult) => {};
    im.api.uploadAttachment.mockReturnValue(new Promise((resolve) => (finishUpload = resolve)));
    const sending = send(photo);
    const outcome = expect(sending).rejects.toThrow('IM account changed during message preparation');
    await vi.waitFor(() => expect(im.api.uploadAttachment).toHaveBeenCalled());
    im.account.options = new ImOptions('quon-7', 'token');
    await im.database.openImDatabase();
    finishUpload({ content: { ...photo, url: 'u' } as MediaContent });
    await outcome;
    expect(queued()).toEqual([]);
    expect(await stored()).toEqual([]);
  });

  it('fails if nobody is signed in', async () => {
    im.account.options = new ImOptions();
    await expect(im.messages.sendMessage(hello, chat)).rejects.toThrow('IM account is not ready');
  });
});

describe('the result of sending a message', () => {
  it('contains the time at which the server accepted the message', async () => {
    await sendHello();
    const [message] = queued();
    const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 600_000);
    await im.messages.onSendack(sendack(1), message!);
    later.mockRestore();
    const [shown] = refreshed;
    expect(shown!.timestamp - message!.timestamp).toBeGreaterThanOrEqual(600);
    expect(await im.conversations.getAll()).toMatchObject([{ lastMsgTimestamp: shown!.timestamp }]);
  });

  it('is saved again after a database error, and reported once', async () => {
    await sendHello();
    const call = vi.spyOn(im.database.currentDb!, 'call');
    call.mockRejectedValueOnce(new Error('busy')).mockRejectedValueOnce(new Error('busy'));
    const saving = im.messages.onSendack(sendack(1), queued()[0]!);
    await vi.advanceTimersByTimeAsync(1199);
    expect(refreshed).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    await saving;
    expect(refreshed).toMatchObject([{ status: MessageStatus.sent }]);
  });

  it('is reported even if it cannot be saved, and saved after the next reconnect', async () => {
    await sendHello();
    const [message] = queued();
    const call = vi.spyOn(im.database.currentDb!, 'call').mockRejectedValue(new Error('full'));
    const saving = im.messages.onSendack(sendack(1), message!);
    await vi.advanceTimersByTimeAsync(1200);
    await saving;
    expect(refreshed).toMatchObject([{ status: MessageStatus.sent }]);
    await im.messages.resend(message!);
    call.mockRestore();
    expect(await stored()).toMatchObject([{ status: MessageStatus.sending }]);
    await im.messages.flushResultUpdates();
    expect(await stored()).toMatchObject([{ status: MessageStatus.sent }]);
    expect(queued()).toHaveLength(1);
  });
});

describe('resend', () => {
  const sendAndFail = async () => {
    await sendHello();
    const message = queued()[0]!;
    await im.messages.onSendFailed(message);
    im.connection.enqueueSend.mockClear();
    return message;
  };

  it('sends the same message once if the user taps twice', async () => {
    const message = await sendAndFail();
    const listed = vi.fn();
    im.events.conversationsRefreshed.add('list', ([chat]) => listed(chat!.lastMessage?.status));
    await Promise.all([im.messages.resend(message), im.messages.resend(message)]);
    expect(listed.mock.calls).toEqual([[MessageStatus.sending]]);
    expect(queued()).toMatchObject([{ clientMsgNo: message.clientMsgNo, clientSeq: message.clientSeq }]);
    expect(refreshed.map((one) => one.status)).toEqual([MessageStatus.failed, MessageStatus.sending]);
  });

  it('uploads a photo again if its upload is a week old, because servers delete old files', async () => {
    const upload = (url: string) =>
      im.api.uploadAttachment.mockResolvedValueOnce({ content: { ...photo, url } });
    upload('https://x/first');
    await send(photo);
    const resend = async () => {
      const message = queued().at(-1)!;
      await im.messages.onSendFailed(message);
      await im.messages.resend(message);
      return queued().at(-1)!.content;
    };
    expect(await resend()).toContain('https://x/first');
    const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * 24 * 60 * 60 * 1000);
    upload('https://x/second');
    expect(await resend()).toContain('https://x/second');
    later.mockRestore();
    expect(im.api.uploadAttachment).toHaveBeenCalledTimes(2);
  });

  it('does nothing if the server already has the message, and rejects deleted messages and those of others', async () => {
    const message = await sendAndFail();
    await im.messages.onSendack(sendack(1), message);
    await im.messages.resend(message);
    expect(queued()).toEqual([]);
    const missing = im.messages.resend({ ...message, clientMsgNo: 'x' });
    await expect(missing).rejects.toThrow('Original retry message is missing');
    const foreign = im.messages.resend({ ...message, fromUid: ANN });
    await expect(foreign).rejects.toThrow('Cannot retry a message from another/closed account');
  });
});

describe('onRecv', () => {
  it('notifies listeners once per batch, and ignores commands that don’t come from the server', async () => {
    const listener = vi.fn();
    im.events.newMessages.add('chat', (messages) => listener(messages.map((message) => message.messageSeq)));
    im.events.conversationsRefreshed.add('list', (items) => listener(items[0]!.unreadCount));
    im.events.command.add('sys_im', listener);
    const command = JSON.stringify({ type: 99, cmd: 'NewVisitor', param: { id: 1 } });
    const fromServer = { flags: 1, payload: command, fromUID: 'QUON_ADMIN', channelId: 'quon-5' };
    const forged = { flags: 1, payload: command };
    await im.messages.onRecv([packet(1), packet(0, forged), packet(2), packet(0, fromServer)]);
    const param = { id: 1, channel_id: 'quon-5', channel_type: 1 };
    expect(listener.mock.calls).toEqual([[[1, 2]], [2], [{ cmd: 'NewVisitor', param, newestRow: 2 }]]);
  });

  it('keeps messages unread that arrived after a command that marks their chat as read', async () => {
    const listener = vi.fn<(command: CmdRecord) => void>();
    im.events.command.add('sys_im', listener);
    const command = JSON.stringify({ type: 99, cmd: 'UnreadClear' });
    const read = packet(0, { flags: 1, payload: command, fromUID: 'QUON_ADMIN' });
    await im.messages.onRecv([packet(1), packet(3), read, packet(4)]);
    // Message 2 was written before message 3, but is stored later.
    await im.database.call('saveHistory', [info(2)]);
    await im.conversations.updateRedDot(chat, listener.mock.calls[0]![0].newestRow);
    expect(await im.conversations.getConversation(chat)).toMatchObject({ lastMsgSeq: 4, unreadCount: 1 });
  });

  it('rejects messages while no database is open, so that the server delivers them again', async () => {
    await im.database.closeImDatabase();
    await expect(im.messages.onRecv([packet(1)])).rejects.toThrow('IM database is not open');
  });
});

it('messages that are missing before a live message arrive with the next successful sync, and are announced', async () => {
  im.api.syncConversations.mockResolvedValueOnce([conversation([1])]);
  await im.conversations.syncConversations(() => {});
  await im.messages.onRecv([packet(4)]);
  im.api.syncConversations.mockResolvedValueOnce(undefined);
  await expect(im.conversations.syncConversations(() => {})).rejects.toThrow('No answer');
  const announced = vi.fn();
  im.events.newMessages.add('test', (messages) => announced(messages.map(({ messageSeq }) => messageSeq)));
  im.api.syncConversations.mockResolvedValueOnce([conversation([2, 3, 4], { unread: 3 })]);
  await im.conversations.syncConversations(() => {});
  expect(im.api.syncConversations.mock.calls).toEqual([[''], [`${ANN}:1:1`], [`${ANN}:1:1`]]);
  expect(announced.mock.calls).toEqual([[[2, 3]]]);
  expect(await im.conversations.getAllUnreadCount()).toBe(3);
});

describe('syncChannelMessages', () => {
  /** Lets the server return the messages 1 to `count`, some of them deleted. */
  function serve(count: number, deleted: number[] = []) {
    im.api.syncChannelMessages.mockImplementation(async ({ start, end, limit }: MessageRange) =>
      range(1, count)
        .filter((seq) => (start === 0 || seq <= start) && seq > end)
        .slice(-limit)
        .map((seq) => info(seq, { isDeleted: deleted.includes(seq) })),
    );
  }
  const numbers = (page: { messages: MessageRecord[] }) => page.messages.map((message) => message.messageSeq);

  it('loads each page from the server once, and then from the database', async () => {
    serve(50);
    const first = await im.messages.syncChannelMessages(chat);
    expect(numbers(first)).toEqual(range(31, 50));
    const second = await im.messages.syncChannelMessages(chat, { orderSeq: 31_000 });
    expect(numbers(second)).toEqual(range(11, 30));
    const last = await im.messages.syncChannelMessages(chat, { orderSeq: 11_000 });
    expect([numbers(last), last.hasMore]).toEqual([range(1, 10), false]);
    im.api.syncChannelMessages.mockClear();
    expect(await im.messages.syncChannelMessages(chat, { orderSeq: 31_000 })).toEqual(second);
    expect(im.api.syncChannelMessages).not.toHaveBeenCalled();
  });

  it('loads the messages in a gap after a long time offline', async () => {
    serve(300);
    await im.messages.onRecv([...range(1, 30), 300].map((seq) => packet(seq)));
    expect(numbers(await im.messages.syncChannelMessages(chat))).toEqual(range(281, 300));
  });

  it('loads further messages if some of the page are deleted', async () => {
    serve(60, range(25, 45));
    const page = await im.messages.syncChannelMessages(chat);
    expect(numbers(page)).toEqual([...range(20, 24), ...range(46, 60)]);
    expect(page.hasMore).toBe(true);
  });

  it('returns each message of a chat once, whichever parts of it are stored', async () => {
    for (let seed = 1; seed <= 40; seed++) {
      const random = new Random(seed);
      const deleted = range(1, 99).filter(() => random.below(3) === 0);
      const kept = range(1, 100).filter((seq) => !deleted.includes(seq));
      im = await startManagers();
      serve(100, deleted);
      for (let first = 1; first <= 100; first += 10) {
        const isHere = first === 91 || random.below(2) === 0;
        const piece = kept.filter((seq) => isHere && seq >= first && seq < first + 10);
        await im.messages.onRecv(piece.map((seq) => packet(seq)));
        if (random.below(3) === 0) await im.messages.sendMessage(hello, chat);
      }
      const seen: number[] = [];
      for (let [hasMore, orderSeq] = [true, 0]; hasMore; ) {
        const page = await im.messages.syncChannelMessages(chat, { orderSeq });
        seen.unshift(...numbers(page));
        hasMore = page.hasMore;
        orderSeq = page.messages[0]?.orderSeq ?? 1;
      }
      expect(seen.filter(Boolean), `seed ${seed}`).toEqual(kept);
    }
  });

  it('ignores a reply if the user has cleared the chat since the request', async () => {
    await im.messages.onRecv([packet(30)]);
    let reply = () => {};
    im.api.syncChannelMessages.mockImplementationOnce(
      () => new Promise((resolve) => (reply = () => resolve(range(10, 29).map((seq) => info(seq))))),
    );
    const request = im.messages.syncChannelMessages(chat);
    await vi.waitFor(() => expect(im.api.syncChannelMessages).toHaveBeenCalled());
    im.api.syncChannelMessages.mockResolvedValue([]);
    await im.messages.clearChannelMessages(chat, 30);
    reply();
    expect(numbers(await request)).toEqual([]);
    expect(await stored()).toEqual([]);
  });

  it('returns the stored messages if the server can’t be reached', async () => {
    await im.messages.onRecv([packet(8), packet(9)]);
    im.api.syncChannelMessages.mockResolvedValue(undefined);
    const page = await im.messages.syncChannelMessages(chat);
    expect([numbers(page), page.hasMore]).toEqual([[8, 9], true]);
  });

  it('returns the stored messages if the server’s reply can’t be stored', async () => {
    await im.messages.onRecv([packet(8), packet(9)]);
    im.api.syncChannelMessages.mockResolvedValue([null as never]);
    const page = await im.messages.syncChannelMessages(chat);
    expect([numbers(page), page.hasMore]).toEqual([[8, 9], true]);
  });

  it('makes at most five requests if the server does not return the missing messages', async () => {
    im.api.syncChannelMessages.mockImplementation(async () => range(71, 90).map((seq) => info(seq)));
    await im.messages.onRecv([packet(60), packet(100)]);
    expect((await im.messages.syncChannelMessages(chat)).hasMore).toBe(true);
    expect(im.api.syncChannelMessages).toHaveBeenCalledTimes(5);
  });
});
