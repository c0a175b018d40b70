/*
 * Checks how messages travel from `sendMessage` through storage, file upload and ordering to the
 * connection, and how results, deletions and resends change them afterwards. The tests drive a
 * `MessageManager` from `startManagers`, whose connection and upload API are mocks, and compare
 * what reached the connection with what the database holds and what the chat was told. `im` and
 * `refreshed` are shared by the tests and rebuilt before each one. A restart of the app is played
 * by creating another `MessageManager` on the same context, so that only the database and the
 * preferences carry messages over. Time passes mostly by advancing fake timers, so the order of
 * the advances and the mocked answers matters.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ImageContent, type MediaContent, type MessageContent, TextContent } from '@/im/contents';
import { ImOptions } from '../ImOptions';
import { type MessageRecord, MessageStatus, orderSeqOf } from '../store/records';
import { ANN, ME, range } from '../store/testRecords';
import { ACCEPTED, PacketType, type SendackPacket } from '../wire/packets';
import type { UploadResult } from './ImApi';
import { MessageManager } from './MessageManager';
import { startManagers } from './testManagers';

const chat = { channelId: ANN, channelType: 1 };
const hello = TextContent.create({ text: 'hello' });
/**
 * Has a local path but is given no URL, so sending it needs an upload first.
 */
const photo = ImageContent.create({ localPath: 'photo.jpg' });

let im: Awaited<ReturnType<typeof startManagers>>;
let refreshed: MessageRecord[];

beforeEach(async () => {
  // Fakes only the timers. `Date` stays real here, so advancing the timers doesn't move the clock.
  // Tests that need another time mock `Date.now` or fake `Date` too.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  im = await startManagers();
  refreshed = [];
  // This event reports changes to messages that the chat already shows. A message that is sent for
  // the first time arrives through `messageStored` instead, so `refreshed` stays empty until a
  // result or a resend.
  im.events.messageRefreshed.add('chat', (message) => refreshed.push(message));
});

afterEach(() => {
  // Spies on `Date.now` and on the database's `call` would otherwise leak into the next test.
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Lists the messages in the order in which the connection received them. The list grows during a
 * test until `mockClear` empties it, so a message that is handed over twice appears twice.
 */
const queued = () => im.connection.enqueueSend.mock.calls.map(([message]) => message);
/** Resolves when the file is uploaded and the connection has the message. */
const send = async (content: MessageContent) => (await im.messages.sendMessage(content, chat)).handedOff;
const stored = async () => (await im.messages.syncChannelMessages(chat)).messages;
/** Sends a text message, and waits until the connection has it. */
const sendHello = async () => {
  // This resolves when the message is stored, not when it is handed over. The helper doesn't wait
  // for `handedOff`, so tests can also call it while an earlier upload still blocks the text.
  await im.messages.sendMessage(hello, chat);
  // Advancing by 0 ms lets pending promise callbacks run, which is enough for a hand-over that
  // waits for nothing else.
  await vi.advanceTimersByTimeAsync(0);
};
/**
 * The tests pass the message that this answer belongs to as a separate argument of `onSendack`.
 * The `messageSeq` of 1 is what later gives the message its final `orderSeq`.
 */
const accepted: SendackPacket = {
  type: PacketType.sendack,
  messageId: '1001',
  clientSeq: 0,
  messageSeq: 1,
  reasonCode: ACCEPTED,
};
/** Keeps uploads pending. The returned functions finish them, in the order in which they have started. */
function holdUploads(): ((url?: string) => void)[] {
  const finishUploads: ((url?: string) => void)[] = [];
  im.api.uploadAttachment.mockImplementation(
    () =>
      new Promise((resolve) =>
        finishUploads.push((url = 'https://x/photo') => resolve({ content: { ...photo, url } })),
      ),
  );
  // The array is returned while it is still empty and grows with each upload that starts, so its
  // length tells how many uploads have begun.
  return finishUploads;
}

describe('sendMessage', () => {
  it('passes the message to the connection', async () => {
    await sendHello();
    expect(queued()).toMatchObject([{ clientSeq: 1, fromUid: ME, status: MessageStatus.sending }]);
  });

  it('shows the message in the chat, and then in the chat list', async () => {
    const shown = vi.fn();
    // The same mock listens to both events, so its list of calls also proves their order: the
    // message comes first, then the refreshed chat list.
    im.events.messageStored.add('chat', shown);
    im.events.conversationsRefreshed.add('list', shown);
    await sendHello();
    expect(shown.mock.calls).toMatchObject([[{ body: hello }], [[{ lastMessage: { body: hello } }]]]);
  });

  it('sends the URLs of uploaded files, but not their local paths', async () => {
    const reply = { rootMid: '', messageId: '7', messageSeq: 0, fromUid: ANN, fromName: '' };
    // The mocked result has no `reply`. The checks below therefore show that the reply is kept
    // from the original message and isn't lost when the uploaded content replaces the old one.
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

  it('uploads files only while the phone is connected', async () => {
    im.connection.isSessionReady.mockReturnValue(false);
    im.api.uploadAttachment.mockResolvedValue({ content: { ...photo, url: 'https://x/photo' } });
    const sent = send(photo);
    // This is longer than the 300 seconds after which a hanging upload has failed in a later test,
    // so time spent waiting for the connection must not count as upload time.
    await vi.advanceTimersByTimeAsync(400_000);
    expect(im.api.uploadAttachment).not.toHaveBeenCalled();
    im.connection.isSessionReady.mockReturnValue(true);
    // The mock sends no event when its answer changes, so the waiting upload has to notice the
    // connection by itself within this half second.
    await vi.advanceTimersByTimeAsync(500);
    await sent;
    expect(queued()).toHaveLength(1);
  });

  it('sends messages in the order they were written, even if a later photo uploads faster', async () => {
    const finishUploads = holdUploads();
    const sent = [photo, photo, hello].map(send);
    await vi.waitFor(() => expect(finishUploads).toHaveLength(2));
    // The second photo is now uploaded, but its hand-over waits for the first photo, and the text
    // waits for both. Nothing may reach the connection yet.
    finishUploads[1]!('second');
    await vi.advanceTimersByTimeAsync(0);
    expect(queued()).toEqual([]);
    finishUploads[0]!('first');
    await Promise.all(sent);
    await vi.advanceTimersByTimeAsync(0);
    expect(queued().map(({ body }) => ('url' in body ? body.url : 'text'))).toEqual([
      'first',
      'second',
      'text',
    ]);
  });

  it('uploads at most two photos of a chat at the same time', async () => {
    const finishUploads = holdUploads();
    const sent = [photo, photo, photo].map(send);
    await vi.advanceTimersByTimeAsync(1000);
    expect(finishUploads).toHaveLength(2);
    // The third upload waits until the first photo is handed over, not until any upload ends.
    // Finishing the second photo instead would not start it.
    finishUploads[0]!();
    await vi.waitFor(() => expect(finishUploads).toHaveLength(3));
    // This calls the first function again, which has no effect because its promise is already
    // resolved.
    for (const finish of finishUploads) finish();
    await Promise.all(sent);
    expect(queued()).toHaveLength(3);
  });

  it('waits at most 5 seconds for an earlier photo’s upload before sending a text message', async () => {
    const finishUploads = holdUploads();
    const sent = [photo, photo, hello].map(send);
    await vi.advanceTimersByTimeAsync(4000);
    // The second photo still can't be handed over before the first, so finishing it doesn't
    // release the text. The text has to wait for the time limit: at 4900 ms nothing is queued, at
    // 5100 ms the text is.
    finishUploads[1]!();
    await vi.advanceTimersByTimeAsync(900);
    expect(queued()).toEqual([]);
    await vi.advanceTimersByTimeAsync(200);
    expect(queued().map(({ type }) => type)).toEqual([hello.type]);
    // Only the text may overtake. The second photo has been ready since 4000 ms, but still follows
    // the first.
    finishUploads[0]!();
    await Promise.all(sent);
    expect(queued().map(({ type }) => type)).toEqual([hello.type, photo.type, photo.type]);
  });

  it('cancels the upload of a deleted photo, and sends the next message immediately', async () => {
    // Behaves like a real request that is cancelled: it stays pending until the signal aborts, and
    // then rejects with the signal's reason.
    im.api.uploadAttachment.mockImplementation(
      (_, signal) =>
        new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
    );
    const sending = send(photo);
    await sendHello();
    const [{ clientMsgNo }] = (await stored()) as [MessageRecord];
    expect(im.api.uploadAttachment).toHaveBeenCalledOnce();
    expect(queued()).toEqual([]);
    await im.messages.deleteWithClientMsgNo(clientMsgNo);
    // A cancelled message resolves its `handedOff` promise. If it rejected, deleting a photo would
    // look like a failed upload.
    await sending;
    await vi.advanceTimersByTimeAsync(0);
    expect(queued().map(({ body }) => body)).toEqual([hello]);
    expect(im.connection.cancelSends).toHaveBeenCalled();
    expect(await stored()).toMatchObject([{ body: hello, status: MessageStatus.sending }]);
  });

  it('doesn’t lose a message if the app closes before the database has saved the message', async () => {
    // Only the next database call hangs, which is the one that stores the message. Later calls
    // reach the real database again, so `stored` works.
    vi.spyOn(im.database.currentDb!, 'call').mockReturnValueOnce(new Promise(() => {}));
    void im.messages.sendMessage(hello, chat);
    expect(await stored()).toEqual([]);
    await new MessageManager(im.context).resumeSending();
    // The second restart shows that the first one removed the message from the unstored list.
    // Otherwise it would be stored or sent again.
    await new MessageManager(im.context).resumeSending();
    expect(await stored()).toMatchObject([{ body: hello, status: MessageStatus.sending }]);
  });

  it('sends messages exactly once and in order, even if the database opens late', async () => {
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
    // Not awaited, so that messages 8 and 9 are written while older ones are still being moved.
    // They must neither overtake those nor be picked up twice, once by `resume` and once by their
    // own `sendMessage`.
    const resuming = next.resumeSending();
    await sendFrom(next, 8, 9);
    await resuming;
    await sendFrom(next, 10, 10);
    // Waits for at least ten instead of exactly ten, so that a duplicate reaches the exact
    // comparison below and shows up there.
    await vi.waitFor(() => expect(queued().length).toBeGreaterThanOrEqual(10));
    const texts = range(1, 10).map(String);
    expect(queued().map(({ body }) => 'text' in body && body.text)).toEqual(texts);
    expect((await stored()).map(({ body }) => 'text' in body && body.text)).toEqual(texts);
  });

  it('doesn’t send a message that the user deletes before the database opens', async () => {
    const deleted = vi.fn();
    im.events.messageDeleted.add('test', deleted);
    const messages: MessageRecord[] = [];
    // The event fires even while the database is closed, which is how the test learns the
    // `clientMsgNo` of a message that isn't stored yet.
    im.events.messageStored.add('test', (message) => messages.push(message));
    await im.database.closeImDatabase();
    await im.messages.sendMessage(hello, chat);
    await im.messages.deleteWithClientMsgNo(messages[0]!.clientMsgNo);
    expect(deleted.mock.calls).toEqual([[messages[0]!.clientMsgNo]]);
    await im.database.openImDatabase();
    await im.messages.resumeSending();
    expect(await stored()).toEqual([]);
  });

  it('doesn’t send a message that the user deletes before the message is saved', async () => {
    const messages: MessageRecord[] = [];
    im.events.messageStored.add('test', (message) => messages.push(message));
    await im.database.closeImDatabase();
    for (const _ of [1, 2]) await im.messages.sendMessage(hello, chat);
    await im.database.openImDatabase();
    const resuming = im.messages.resumeSending();
    // `resume` is still busy with the first message here. Since it reads the unstored list again
    // before each step, the deleted second message is no longer found.
    await im.messages.deleteWithClientMsgNo(messages[1]!.clientMsgNo);
    await resuming;
    expect(await stored()).toMatchObject([{ clientMsgNo: messages[0]!.clientMsgNo }]);
  });

  it('keeps a saved draft that the user couldn’t see because the database was still closed', async () => {
    await im.channels.saveChannel(chat);
    await im.channels.updateChannelExtra(chat, { draftText: 'half a sent' });
    await im.database.closeImDatabase();
    // The last argument says that the text was the chat's draft. While the database is closed,
    // this is ignored for the later save, so the stored draft survives. The same call with an open
    // database clears it.
    await im.messages.sendMessage(hello, chat, true);
    await im.database.openImDatabase();
    await im.messages.resumeSending();
    expect(await im.channels.getChannel(chat)).toMatchObject({ extra: { draftText: 'half a sent' } });
    await im.messages.sendMessage(hello, chat, true);
    expect(await im.channels.getChannel(chat)).toMatchObject({ extra: null });
  });

  it('sends unsent messages after a restart of the app', async () => {
    im.connection.isSessionReady.mockReturnValue(false);
    // Not awaited, because it can't finish while the session isn't ready. The text stored next has
    // to queue behind this photo, so both are unsent when the second manager starts.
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
        // With one failure the session stays ready, since `1 === 1`. With four, each failed
        // attempt also takes the session down, and it stays down until the test restores it after
        // the minute.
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

  it('restarts an upload that was interrupted while the phone was asleep', async () => {
    // Fakes `Date` as well, so that the clock can jump without any timer firing, as it does on a
    // phone that was asleep.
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

  // The last value is the expected status. A code in `failedWith` becomes the message's status
  // unchanged, while an exception or a timeout gives the general `failed`.
  it.each<[string, () => Promise<UploadResult>, number]>([
    ['Attachment upload failed (3)', async () => ({ failedWith: 3 }), 3],
    ['broken', () => Promise.reject(new Error('broken')), MessageStatus.failed],
    ['Attachment upload timed out', () => new Promise(() => {}), MessageStatus.failed],
  ])('marks the message as failed when its upload ends with "%s"', async (text, upload, status) => {
    im.api.uploadAttachment.mockImplementation(upload);
    const sending = send(photo);
    // The expectation is attached before time advances. Otherwise the promise would reject while
    // nobody handles it, and the test run would report an unhandled rejection.
    const outcome = expect(sending).rejects.toThrow(text);
    await vi.advanceTimersByTimeAsync(300_000);
    await outcome;
    expect(await stored()).toMatchObject([{ status }]);
    expect(refreshed).toMatchObject([{ status }]);
    expect(queued()).toEqual([]);
  });

  it('cancels a photo message if the user switches accounts during the upload', async () => {
    let finishUpload = (_: UploadResult) => {};
    im.api.uploadAttachment.mockReturnValue(new Promise((resolve) => (finishUpload = resolve)));
    const sending = send(photo);
    const outcome = expect(sending).rejects.toThrow('IM account changed during message preparation');
    await vi.waitFor(() => expect(im.api.uploadAttachment).toHaveBeenCalled());
    im.account.options = new ImOptions('quon-7', 'token');
    // This opens the database of the new account, so the store in which the photo was saved is no
    // longer current when its upload ends. `stored` below reads the new database, which must not
    // contain the photo.
    await im.database.openImDatabase();
    finishUpload({ content: { ...photo, url: 'u' } as MediaContent });
    await outcome;
    expect(queued()).toEqual([]);
    expect(await stored()).toEqual([]);
  });

  it('doesn’t repeat a failed upload after a logout', async () => {
    im.api.uploadAttachment.mockRejectedValue(new Error('connection lost'));
    const sending = send(photo);
    await vi.waitFor(() => expect(im.api.uploadAttachment).toHaveBeenCalled());
    im.messages.stopSending();
    // Long enough for a repetition, because the tests above expect a failed upload to be repeated
    // within a few seconds.
    await vi.advanceTimersByTimeAsync(10_000);
    await sending;
    expect(im.api.uploadAttachment).toHaveBeenCalledOnce();
  });

  it('fails if nobody is signed in', async () => {
    im.account.options = new ImOptions();
    await expect(im.messages.sendMessage(hello, chat)).rejects.toThrow('IM account is not ready');
  });
});

describe('the result of sending a message', () => {
  it('is saved in the database and reported to the chat', async () => {
    await sendHello();
    await im.messages.onSendack(accepted, queued()[0]!);
    expect(refreshed).toMatchObject([
      { status: MessageStatus.sent, messageId: accepted.messageId, orderSeq: orderSeqOf(1) },
    ]);
    expect(await stored()).toEqual(refreshed);
  });

  it('contains the time at which the server accepted the message', async () => {
    await sendHello();
    const [message] = queued();
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 600_000);
    await im.messages.onSendack(accepted, message!);
    const [shown] = refreshed;
    // Timestamps are in seconds, so 600,000 ms become 600. If a second boundary passes between the
    // two readings, the difference is 601, hence only a lower limit.
    expect(shown!.timestamp - message!.timestamp).toBeGreaterThanOrEqual(600);
    expect(await im.conversations.getAll()).toMatchObject([{ lastMsgTimestamp: shown!.timestamp }]);
  });

  it('is reported to the chat once, even if saving the result takes several attempts', async () => {
    await sendHello();
    const call = vi.spyOn(im.database.currentDb!, 'call');
    call.mockRejectedValueOnce(new Error('busy')).mockRejectedValueOnce(new Error('busy'));
    const saving = im.messages.onSendack(accepted, queued()[0]!);
    // Two failed attempts and the waits after them take 1200 ms in total. Until saving succeeds,
    // the chat isn't told anything, so one millisecond earlier `refreshed` is still empty.
    await vi.advanceTimersByTimeAsync(1199);
    expect(refreshed).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    await saving;
    expect(refreshed).toMatchObject([{ status: MessageStatus.sent }]);
  });

  it('is saved at the next reconnect if the phone’s storage was full', async () => {
    await sendHello();
    const [message] = queued();
    // Each call fails now, so the attempts run out after 1200 ms. The chat is then told about the
    // result although the database still says `sending`.
    const call = vi.spyOn(im.database.currentDb!, 'call').mockRejectedValue(new Error('full'));
    const saving = im.messages.onSendack(accepted, message!);
    await vi.advanceTimersByTimeAsync(1200);
    await saving;
    expect(refreshed).toMatchObject([{ status: MessageStatus.sent }]);
    // The database still fails here. The call succeeds only because the unsaved result is
    // remembered and `resend` returns before it uses the database, so the message isn't sent
    // twice.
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
    // Forgets the first attempt, so that `queued` afterwards contains only what `resend` hands
    // over.
    im.connection.enqueueSend.mockClear();
    return message;
  };

  it('sends the message only once if the user taps twice', async () => {
    const message = await sendAndFail();
    const listed = vi.fn();
    im.events.conversationsRefreshed.add('list', ([chat]) => listed(chat!.lastMessage?.status));
    // Both calls start before either finishes. The second finds the running promise under the same
    // `clientMsgNo` and returns it, so there is one hand-over and one refresh of the chat list.
    await Promise.all([im.messages.resend(message), im.messages.resend(message)]);
    expect(listed.mock.calls).toEqual([[MessageStatus.sending]]);
    expect(queued()).toMatchObject([{ clientMsgNo: message.clientMsgNo, clientSeq: message.clientSeq }]);
    expect(refreshed.map((one) => one.status)).toEqual([MessageStatus.failed, MessageStatus.sending]);
  });

  it('uploads a photo again if the first upload is more than a day old', async () => {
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
    // Eight days are 691,200 seconds, more than the limit of 86,400, so the old URL is dropped and
    // the file uploaded again. The resend before this was only moments old and reused the first
    // URL.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * 24 * 60 * 60 * 1000);
    upload('https://x/second');
    expect(await resend()).toContain('https://x/second');
    expect(im.api.uploadAttachment).toHaveBeenCalledTimes(2);
  });

  it('continues even if the first attempt’s upload fails because the database was reopened', async () => {
    const finishUploads = holdUploads();
    const firstSending = expect(send(photo)).rejects.toThrow('IM account changed');
    await vi.waitFor(() => expect(finishUploads).toHaveLength(1));
    const [message] = (await stored()) as [MessageRecord];
    await im.messages.onSendFailed(message);
    await im.database.closeImDatabase();
    await im.database.openImDatabase();
    const resending = im.messages.resend(message);
    await vi.waitFor(() => expect(finishUploads).toHaveLength(2));
    // The first attempt ends only now, after the database was reopened, and fails because its
    // store is no longer current. It must not mark the message as failed, since the second attempt
    // is still uploading.
    finishUploads[0]!();
    await firstSending;
    expect(await stored()).toMatchObject([{ status: MessageStatus.sending }]);
    finishUploads[1]!();
    await resending;
    expect(queued()).toHaveLength(1);
  });

  it('does nothing if the server already has the message', async () => {
    const message = await sendAndFail();
    // The server's answer arrives after the failure and takes precedence over it, so the message
    // counts as sent and there is nothing left to resend.
    await im.messages.onSendack(accepted, message);
    await im.messages.resend(message);
    expect(queued()).toEqual([]);
  });

  // The first case is found out by the database, which has no such message. The second is rejected
  // before the database is asked, because the sender isn't the signed-in user.
  it.each([
    ['isn’t stored', { clientMsgNo: 'unknown' }, 'Original retry message is missing'],
    ['is from another user', { fromUid: ANN }, 'Cannot retry a message from another/closed account'],
  ])('rejects a message that %s', async (_, changes, error) => {
    const message = await sendAndFail();
    await expect(im.messages.resend({ ...message, ...changes })).rejects.toThrow(error);
  });
});
