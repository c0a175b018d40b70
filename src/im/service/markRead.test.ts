/*
 * Checks that reading a chat covers exactly the messages that the user has seen, on the phone and
 * on the server. The hard cases are messages that arrive in between: while the phone is offline,
 * while a request is running, or before the first sync has finished. Most expectations compare two
 * counts, the app's own unread count and the one that the test backend keeps, and these may differ
 * on purpose. Interceptors and spies hold back, fail or replace single requests to force a certain
 * order of events.
 */
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { ImChannel, ImConversation } from '@/api/client/im';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { ChannelType } from '@/im/client/store/records';
import { peopleOf } from '@/people/People';
import {
  ann,
  ben,
  chatListOf,
  chatWith,
  eventually,
  loseNetwork,
  restoreNetwork,
  setAppState,
  startWorldForEachTest,
  type TestApp,
  waitForUnwantedEffects,
  world,
} from '@/test/testWorld';

startWorldForEachTest();

describe('a chat that the user reads offline', () => {
  let app: TestApp;

  beforeEach(async () => {
    app = await world.startApp(ann);
    world.say(ben, ann, 'hello');
    world.say(ben, ann, 'hello?');
    await eventually(() => expect(app.im.totalUnread).toBe(2));
  });

  // Reads the count straight from the test backend, so it shows what the server has recorded,
  // whatever the phone believes.
  const unreadOnServer = () =>
    world.backend.messenger.history.conversations(ann.uid, new Map(), 1)[0]?.unread;

  /** Reads the chat up to `newestSeq`. `meanwhile` runs before the phone is online again. */
  async function readOffline(newestSeq?: number, meanwhile = () => {}): Promise<void> {
    await loseNetwork(app);
    // Without a reply from `syncMsg`, the app can't learn about newer messages on the server while
    // it marks the chat as read.
    const gateway = vi.spyOn(ImChannel, 'syncMsg').mockResolvedValue(undefined);
    await app.im.markRead(chatWith(ben), newestSeq);
    // The phone's own count must drop while it is still offline, before the server knows anything.
    await eventually(() => expect(app.im.totalUnread).toBe(0));
    meanwhile();
    // Bring back the real request before the network, so that the reconnected app can load what it
    // missed.
    gateway.mockRestore();
    await restoreNetwork(app);
  }

  it('is marked as read on the server when the phone is online again', async () => {
    await readOffline();
    await eventually(() => expect(unreadOnServer()).toBe(0));
  });

  it('stays read when the chat list later loads a message that the user has already seen', async () => {
    // The phone has received two messages, and the third is sent only while it's offline. Reading
    // up to 3 therefore covers a message that the phone doesn't have yet, and it must count as
    // read when it arrives.
    const newestSeq = 3;
    await readOffline(newestSeq, () => world.say(ben, ann, 'and another one'));
    await eventually(() => expect(unreadOnServer()).toBe(0));
    expect(await chatListOf(app)).toMatchObject([{ text: 'and another one', unreadCount: 0 }]);
  });

  it('afterwards counts only new messages as unread', async () => {
    // Without a sequence number, only the two messages on the phone are read. Of the three on the
    // server, one stays unread.
    await readOffline(undefined, () => world.say(ben, ann, 'are you there?'));
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    // The server can mark only whole chats as read. The app doesn't ask for that, because the third message
    // is unread. So the server still counts all three.
    expect(unreadOnServer()).toBe(3);
  });
});

it('marking a chat without new messages as read sends no request', async () => {
  const app = await world.startApp(ann);
  // The spy only counts: the real request still runs, so the server's count is cleared in each
  // round.
  const clearUnread = vi.spyOn(ImConversation, 'clearUnread');
  // The number is also the expected total so far. Each round makes three calls to `markRead`, but
  // only one of them may send a request: two run at the same time, and the third finds nothing
  // unread.
  for (const requestCount of [1, 2]) {
    world.say(ben, ann, 'hello');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    await Promise.all([app.im.markRead(chatWith(ben)), app.im.markRead(chatWith(ben))]);
    await app.im.markRead(chatWith(ben));
    expect(clearUnread).toHaveBeenCalledTimes(requestCount);
  }
});

it.each<[string, unreadOnServer: number, (app: TestApp, channelId: string) => Promise<unknown>]>([
  // The server can mark only whole chats as read. The app doesn't ask for that, because the new message is
  // unread. So the server still counts both messages.
  ['read', 2, ({ im }, channelId) => im.markRead({ channelId, channelType: ChannelType.person })],
  // The first message is deleted together with the chat, so only the new one counts.
  [
    'deleted',
    1,
    ({ services }, channelId) => mutationQueueOf(services).mutate('deletion', channelId, { to: 1 }),
  ],
])('a message that arrives after its chat was %s stays unread', async (_, unreadOnServer, change) => {
  const app = await world.startApp(ann);
  world.say(ben, ann, 'good night');
  await eventually(() => expect(app.im.totalUnread).toBe(1));
  // Keep the real function before it's replaced, because the mock calls it to get a genuine reply.
  const { syncMsg } = ImChannel;
  // The new message reaches the server after the reply was made, so the reply can't mention it.
  // The clock then jumps ahead, so the current time can't tell which messages the user has seen:
  // only the first one may be treated as read or deleted.
  vi.spyOn(ImChannel, 'syncMsg').mockImplementationOnce(async (...range) => {
    const reply = await syncMsg(...range);
    world.say(ben, ann, 'good morning');
    // The phone sleeps for eight hours before the app gets the reply.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * 60 * 60_000);
    return reply;
  });
  await change(app, ben.uid);
  const [chat] = world.backend.messenger.history.conversations(ann.uid, new Map(), 1);
  expect(chat?.unread).toBe(unreadOnServer);
});

it('blocking a person marks their chat as read, also for phones that log in after an unblock', async () => {
  const app = await world.startApp(ann);
  world.say(ben, ann, 'hello');
  await eventually(() => expect(app.im.totalUnread).toBe(1));
  const people = peopleOf(app.services);
  // Blocking uses the user id, but the chat is stored under the IM uid. Wait until the app knows
  // both for Ben.
  await eventually(() => expect(people.get(ben.id).imUid).toBe(ben.uid));
  await people.block(ben.id);
  await eventually(() => expect(app.im.totalUnread).toBe(0));

  // Send the pending changes to the server before unblocking. The new phone has only the server's
  // data, so the read state must have arrived there.
  await mutationQueueOf(app.services).flush();
  await people.unblock(ben.id);
  const newPhone = await world.startApp(ann);
  expect(await chatListOf(newPhone)).toEqual([{ channelId: ben.uid, text: 'hello', unreadCount: 0 }]);
});

it('a message that the phone hasn’t received stays unread when all chats are marked as read', async () => {
  const app = await world.startApp(ann);
  world.say(ben, ann, 'hello');
  await eventually(() => expect(app.im.totalUnread).toBe(1));
  await app.im.connection.disconnect();
  world.say(ben, ann, 'are you there?');
  await app.im.markAllRead(await app.im.conversations.getAll());
  await eventually(() => expect(app.im.totalUnread).toBe(0));
  // Remember the count before reconnecting. A higher count proves that another sync has finished,
  // so the chat list below includes the message that was missed.
  const { syncCount } = app.im;
  await app.im.ensureStarted();
  await eventually(() => expect(app.im.syncCount).toBeGreaterThan(syncCount));
  expect(await chatListOf(app)).toEqual([{ channelId: ben.uid, text: 'are you there?', unreadCount: 1 }]);
});

it('messages that were read before the first sync after a login stay read', async () => {
  // While this is true, each `Sync` request fails, but other requests go through. New messages can
  // therefore still arrive over the chat connection although the first sync has failed.
  let isSyncFailing = true;
  const failSync: Interceptor = (next) => (call) => {
    if (isSyncFailing && call.method.name === 'Sync') throw new ConnectError('', Code.Unavailable);
    return next(call);
  };
  const app = await world.startApp(ann, { interceptors: [failSync] });
  await eventually(() => expect(app.im.firstSync).toBe('failed'));
  world.say(ben, ann, 'hello');
  world.say(ben, ann, 'hello?');
  await eventually(() => expect(app.im.totalUnread).toBe(2));
  await app.im.connection.disconnect();
  // The server can mark only whole chats as read. The app won't ask for that, because it hasn't received this
  // message. So the server will still count all three messages as unread.
  world.say(ben, ann, 'are you there?');
  await app.im.markRead(chatWith(ben));
  // Let syncs succeed before the app starts again. The sync then brings three messages, of which
  // the first two were read, so one is left.
  isSyncFailing = false;
  await app.im.ensureStarted();
  await eventually(() => expect(app.im.firstSync).toBe('done'));
  expect(await chatListOf(app)).toEqual([{ channelId: ben.uid, text: 'are you there?', unreadCount: 1 }]);
});

it('opening an empty chat offline doesn’t mark later messages as read', async () => {
  const app = await world.startApp(ann);
  app.network.fault = 'offline';
  await loseNetwork(app);
  await app.im.markRead(chatWith(ben));
  world.say(ben, ann, 'hello');
  app.network.repair();
  await restoreNetwork(app);
  // Send whatever the app has queued before checking. If opening the empty chat had queued a read
  // without an upper limit, it would now wrongly cover the new message.
  await mutationQueueOf(app.services).flush();
  expect(await chatListOf(app)).toEqual([{ channelId: ben.uid, text: 'hello', unreadCount: 1 }]);
});

it('reading a chat on another device clears the chat’s unread count and notifications', async () => {
  const app = await world.startApp(ann);
  // With the app hidden, new messages cause notifications, which the test needs in order to see
  // them removed.
  setAppState(app.services, 'hidden');
  world.say(ben, ann, 'one');
  world.say(ben, ann, 'two');
  await eventually(() => expect(app.im.totalUnread).toBe(2));
  await eventually(() => expect(app.notifications).not.toEqual([]));
  // This calls the server directly instead of `markRead`, as another device would. The phone can
  // learn about it only from what the server sends back.
  await ImConversation.clearUnread(ben.uid, ChannelType.person);
  await eventually(() => expect(app.im.totalUnread).toBe(0));
  await eventually(() => expect(app.shown.badge).toBe(0));
  await eventually(() => expect(app.notifications).toEqual([]));
});

it('a new message stays unread if it arrives while older messages are being marked as read', async () => {
  let sendClearing = () => {};
  const clearing = new Promise<void>((resolve) => {
    sendClearing = resolve;
  });
  const onClearUnread = vi.fn();
  // Holds the request on the phone until `sendClearing` is called. The second message can then
  // reach the server before the chat is cleared there.
  const delayClearUnread: Interceptor = (next) => async (call) => {
    if (call.method.name !== 'ClearUnread') return next(call);
    onClearUnread();
    await clearing;
    return next(call);
  };
  const app = await world.startApp(ann, { interceptors: [delayClearUnread] });
  setAppState(app.services, 'hidden');
  const onCommand = vi.fn();
  app.im.events.command.add('test', onCommand);
  const counts = () => ({ unread: app.im.totalUnread, notifications: app.notifications.length });
  world.say(ben, ann, 'one');
  await eventually(() => expect(counts()).toEqual({ unread: 1, notifications: 1 }));

  // Not awaited, because the request behind it is being held back. Only message 1 is read.
  const reading = app.im.markRead(chatWith(ben), 1);
  await eventually(() => expect(counts()).toEqual({ unread: 0, notifications: 0 }));
  await eventually(() => expect(onClearUnread).toHaveBeenCalled());
  world.say(ben, ann, 'two');
  await eventually(() => expect(counts()).toEqual({ unread: 1, notifications: 1 }));
  // The server now clears the whole chat, although the second message arrived in the meantime.
  sendClearing();
  await reading;

  // The server notifies all of the user's devices that the chat was read, including this one.
  const report = expect.objectContaining({ cmd: 'UnreadClear' });
  await eventually(() => expect(onCommand).toHaveBeenCalledWith(report));
  // The handler for `UnreadClear` skips the echo of the phone's own reading. Give it time to act
  // wrongly, because a lost unread count or notification would show only after the command has
  // been handled.
  await waitForUnwantedEffects();
  expect(counts()).toEqual({ unread: 1, notifications: 1 });
});
