import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ImChannel, ImConversation, ImUser } from '@/api/client/im';
import type { SyncConversationReq } from '@/api/schema/gen/im/v1/im_pb';
import { navigator } from '@/app/navigation/Navigator';
import { sessionScoped } from '@/app/session/sessionScoped';
import { referencedFiles } from '@/app/stores/referencedFiles';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { MessageStatus } from '@/im/client/store/records';
import { ImageContent, TextContent } from '@/im/contents';
import { AppWorld, eventually, type Person, PhoneStorage, type TestApp } from './testWorld';

let world: AppWorld;
let ann: Person;
let ben: Person;

vi.setConfig({ testTimeout: 30_000 });

beforeEach(async () => {
  navigator.pages.register([{ name: '/login_login_main', load: async () => ({ default: () => null }) }]);
  for (const layer of navigator.openLayers) navigator.close(layer);
  world = await AppWorld.start();
  ann = world.person('安');
  ben = world.person('本');
});
afterEach(async () => {
  vi.restoreAllMocks();
  await world.end();
});

/** The stored chats, each with its last text and its unread count. */
async function listOf({ im }: TestApp) {
  const conversations = await im.conversations.getAll();
  return conversations.map(({ channelId, unreadCount, lastMessage }) => [
    channelId,
    (lastMessage?.body as TextContent | undefined)?.text,
    unreadCount,
  ]);
}

describe('ensureStarted', () => {
  it('connects once for several calls, and keeps the connection when it is called again', async () => {
    const getConnInfo = vi.spyOn(ImUser, 'getConnInfoNew');
    const { im } = await world.openApp(ann);
    expect(await Promise.all([im.ensureStarted(), im.ensureStarted()])).toEqual([true, true]);
    expect(getConnInfo).toHaveBeenCalledTimes(1);
    await eventually(() => expect(im.connection.isSessionReady()).toBe(true));
    const { generation } = im.connection;
    expect(await im.ensureStarted()).toBe(true);
    expect([im.connection.generation, im.connection.isSessionReady()]).toEqual([generation, true]);
  });

  it('shows the stored chats offline, and connects when the network returns', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, 'hello');
    await eventually(() => expect(before.im.totalUnread).toBe(1));
    await before.im.connection.disconnect(false);

    const app = await world.openApp(ann, { phoneStorage, offline: true });
    expect(await app.im.openLocalStore()).toBe(true);
    expect(await listOf(app)).toEqual([[ben.uid, 'hello', 1]]);
    await eventually(() => expect([app.im.totalUnread, app.shown.badge]).toEqual([1, 1]));
    expect(await app.im.ensureStarted()).toBe(true);
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    app.phone.network = ['wifi'];
    await eventually(() => expect(app.im.connection.isSessionReady()).toBe(true));
    expect(app.im.networkOffline).toBe(false);
  });

  it('loads fewer messages per chat after a timeout, so that a slow connection gets the chats, too', async () => {
    const slow: Interceptor = (next) => (call) => {
      const isLong = call.method.name === 'Sync' && (call.message as SyncConversationReq).msgCount > 20;
      if (isLong) throw new ConnectError('Deadline exceeded', Code.DeadlineExceeded);
      return next(call);
    };
    for (let n = 1; n <= 30; n++) world.say(ben, ann, `${n}`);
    const app = await world.startApp(ann, { interceptors: [slow] });
    await eventually(() => expect(app.im.firstSync).toBe('failed'));
    await app.im.tryAgain();
    await eventually(async () => expect(await listOf(app)).toEqual([[ben.uid, '30', 30]]));
  });

  it('returns false on a phone that has never connected', async () => {
    const { im } = await world.openApp(ann, { offline: true });
    expect([await im.ensureStarted(), im.isStoreOpen()]).toEqual([false, false]);
  });

  it('fetches a new token when the server refuses the old one', async () => {
    const { im } = await world.startApp(ann);
    world.backend.messenger.disconnect(ann.id);
    await eventually(() => expect(im.connection.isSessionReady()).toBe(false));
    await eventually(() => expect(im.connection.isSessionReady()).toBe(true));
  });

  it('fetches the server’s new address when it has changed, and keeps the token', async () => {
    const { im, services } = await world.openApp(ann);
    const moved = { ...(await ImUser.getConnInfoNew())!, tcpAddr: '127.0.0.1:1' };
    vi.spyOn(ImUser, 'getConnInfoNew').mockResolvedValueOnce(moved);
    await im.ensureStarted();
    await eventually(() => expect(im.connection.isSessionReady()).toBe(true));
    expect(services.store.getString(`${ann.id}_im_token`)).toBe(moved.token);
  });

  it('does not reconnect after a login on another device until the user takes the account back', async () => {
    const app = await world.startApp(ann);
    const chat = { onNewMessages: vi.fn(), onHistoryCleared: vi.fn() };
    app.im.openChats.add({ channelId: ben.uid, channelType: 1 }, chat);
    world.say(ben, ann, 'cleared on the other device');
    await eventually(() => expect(chat.onNewMessages).toHaveBeenCalled());
    const refreshPages = vi.fn();
    app.services.device.lifecycle.afterLongAbsence(refreshPages);
    const other = await world.connectOtherDevice(ann);
    await eventually(() => expect(navigator.top?.props.title).toBe('您的账号已在其他设备登录'));
    await eventually(() => expect(app.im.isStoreOpen()).toBe(true));
    // The user closes the dialog. From now on, nothing reconnects this phone, not even sending a text.
    navigator.close(navigator.top);
    app.im.onAppPaused({ keepConnection: true });
    app.im.onAppResumed();
    expect([await app.im.ensureStarted(), app.im.isUsedOnOtherDevice]).toEqual([true, true]);
    await app.im.messages.sendMessage(TextContent.create({ text: 'hi' }), {
      channelId: ben.uid,
      channelType: 1,
    });
    expect([app.im.connection.isSessionReady(), other.isClosed]).toEqual([false, false]);

    world.backend.messenger.actions.clearHistory(ann.uid, ben.uid, 1);
    world.say(ben, ann, 'hello');
    world.backend.users.patchProfile(ann.id, { nickname: 'Anna' });
    expect(refreshPages).not.toHaveBeenCalled();
    void app.im.offerToReclaimSession();
    (navigator.top!.props.onConfirm as () => void)();
    await eventually(() => expect(navigator.top).toBeUndefined());
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    await eventually(() => expect(app.services.currentUser.profile.nickname).toBe('Anna'));
    await other.closed();
    await eventually(() =>
      expect([chat.onHistoryCleared, refreshPages].map(({ mock }) => mock.calls.length)).toEqual([1, 1]),
    );
  });
});

it('a phone that was offline does not take the account back from a device that has logged in since', async () => {
  const app = await world.startApp(ann);
  app.phone.network = ['none'];
  await eventually(() => expect(app.im.networkOffline).toBe(true));
  const other = await world.connectOtherDevice(ann);
  app.phone.network = ['wifi'];
  await eventually(() => expect(app.im.isUsedOnOtherDevice).toBe(true));
  expect(other.isClosed).toBe(false);
});

it('an unsent message is sent at the next start, even if the user has used another device in between', async () => {
  const phoneStorage = new PhoneStorage();
  const before = await world.startApp(ann, { phoneStorage });
  before.phone.network = ['none'];
  await eventually(() => expect(before.im.networkOffline).toBe(true));
  const chat = { channelId: ben.uid, channelType: 1 };
  await before.im.messages.sendMessage(TextContent.create({ text: 'hi' }), chat);
  await before.im.connection.disconnect(false);
  const other = await world.startApp(ann);
  await other.im.connection.disconnect(false);

  const { im } = await world.startApp(ann, { phoneStorage });
  const status = async () => (await im.conversations.getConversation(chat))?.lastMessage?.status;
  await eventually(async () => expect(await status()).toBe(MessageStatus.sent));
  expect(navigator.top).toBeUndefined();
});

it('a chat that was read offline is marked as read on the server, unless new messages have arrived since', async () => {
  const app = await world.startApp(ann);
  const unread = () => world.backend.messenger.history.conversations(ann.uid, new Map(), 1)[0]?.unread;
  const readWhileOffline = async (written: number, meanwhile = () => {}, newestSeq?: number) => {
    for (let n = 0; n < written; n++) world.say(ben, ann, 'hello');
    await eventually(() => expect(app.im.totalUnread).toBe(written));
    app.phone.network = ['none'];
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    const gateway = vi.spyOn(ImChannel, 'syncMsg').mockResolvedValue(undefined);
    await app.im.markRead({ channelId: ben.uid, channelType: 1 }, newestSeq);
    await eventually(() => expect(app.im.totalUnread).toBe(0));
    meanwhile();
    gateway.mockRestore();
    const { syncCount } = app.im;
    app.phone.network = ['wifi'];
    await eventually(() => expect(app.im.syncCount).toBeGreaterThan(syncCount));
  };
  await readWhileOffline(2);
  expect(unread()).toBe(0);
  // An open chat may have loaded a newer message than the conversation's last one.
  await readWhileOffline(0, () => world.say(ben, ann, 'and another one'), 3);
  await eventually(() => expect([unread(), app.im.totalUnread]).toEqual([0, 0]));
  await readWhileOffline(1, () => world.say(ben, ann, 'are you there?'));
  // The server can mark only whole chats as read, so it counts two. The phone counts the new one.
  expect([unread(), app.im.totalUnread]).toEqual([2, 1]);
});

it('marking a chat as read several times sends one request until there are new messages', async () => {
  const app = await world.startApp(ann);
  const clearUnread = vi.spyOn(ImConversation, 'clearUnread');
  for (const times of [1, 2]) {
    world.say(ben, ann, 'hello');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    const chat = { channelId: ben.uid, channelType: 1 };
    await Promise.all([app.im.markRead(chat), app.im.markRead(chat)]);
    await app.im.markRead(chat);
    expect(clearUnread).toHaveBeenCalledTimes(times);
  }
});

it.each<[string, number, (app: TestApp, channelId: string) => Promise<unknown>]>([
  ['read', 2, ({ im }, channelId) => im.markRead({ channelId, channelType: 1 })],
  [
    'deleted',
    1,
    ({ services }, channelId) => mutationQueueOf(services).mutate('deletion', channelId, 1, undefined),
  ],
])(
  'after a chat was %s in the evening, messages from the night are unread in the morning',
  async (_, count, change) => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'good night');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    const { syncMsg } = ImChannel;
    vi.spyOn(ImChannel, 'syncMsg').mockImplementationOnce(async (...range) => {
      const reply = await syncMsg(...range);
      world.say(ben, ann, 'good morning');
      const morning = Date.now() + 8 * 60 * 60_000;
      vi.spyOn(Date, 'now').mockReturnValue(morning);
      return reply;
    });
    await change(app, ben.uid);
    const [chat] = world.backend.messenger.history.conversations(ann.uid, new Map(), 1);
    expect(chat?.unread).toBe(count);
  },
);

it('opening an empty chat offline does not mark messages as read that arrive in the meantime', async () => {
  const app = await world.startApp(ann);
  app.network.fault = 'offline';
  app.phone.network = ['none'];
  await eventually(() => expect(app.im.networkOffline).toBe(true));
  await app.im.markRead({ channelId: ben.uid, channelType: 1 });
  world.say(ben, ann, 'hello');
  const { syncCount } = app.im;
  app.network.repair();
  app.phone.network = ['wifi'];
  await eventually(() => expect(app.im.syncCount).toBeGreaterThan(syncCount));
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(await listOf(app)).toEqual([[ben.uid, 'hello', 1]]);
});

it('the file of a photo that could not be sent is kept, even after a logout', async () => {
  const app = await world.startApp(ann);
  const { store, cache, currentUser } = app.services;
  app.phone.network = ['none'];
  await eventually(() => expect(app.im.networkOffline).toBe(true));
  const chat = { channelId: ben.uid, channelType: 1 };
  const photo = ImageContent.create({ localPath: 'local:photo' });
  app.im.messages.sendMessage(photo, chat).catch(() => {});
  const last = async () => (await app.im.conversations.getConversation(chat))?.lastMessage;
  await eventually(async () => expect(await referencedFiles(app.services)).toContain('local:photo'));
  await app.im.messages.onSendFailed((await last())!);
  expect((await last())!.status).toBe(MessageStatus.failed);
  expect(await referencedFiles(app.services)).toContain('local:photo');
  await currentUser.logout();
  expect(await referencedFiles({ store, cache })).toContain('local:photo');
});

describe('after a logout', () => {
  it('the next account sees no messages of the last one', async () => {
    const app = await world.startApp(ann);
    const { currentUser, store } = app.services;
    world.say(ben, ann, 'for Ann');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    await app.im.users.load([ben.uid]);
    const start = app.im.ensureStarted();
    await currentUser.logout({ isAccountDeleted: true });
    expect(await start).toBe(false);
    expect([app.im.totalUnread, app.shown.badge, app.im.isStoreOpen()]).toEqual([0, 0, false]);
    expect(store.getString(`${ann.id}_im_token`)).toBe('');
    expect(await app.im.ensureStarted()).toBe(false);

    await app.logIn(ben);
    expect(await app.im.ensureStarted()).toBe(true);
    world.say(ann, ben, 'for Ben');
    await eventually(async () => expect(await listOf(app)).toContainEqual([ann.uid, 'for Ben', 1]));
    expect(await listOf(app)).toHaveLength(1);
  });

  it('unsent messages and drafts are restored at the next login', async () => {
    const app = await world.startApp(ann);
    const chat = { channelId: ben.uid, channelType: 1 };
    app.phone.network = ['none'];
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    await app.im.messages.sendMessage(TextContent.create({ text: 'on my way' }), chat);
    await app.im.channels.saveChannel({ ...chat, extra: { draftText: 'I bring', hide: 'a' } });
    await app.services.currentUser.logout();

    // The logout has deleted the message database.
    const phoneStorage = new PhoneStorage();
    phoneStorage.tables = app.tables;
    const later = await world.startApp(ann, { phoneStorage });
    expect((await later.im.channels.getChannel(chat))?.extra).toEqual({ draftText: 'I bring' });
    const benApp = await world.startApp(ben);
    await eventually(async () => expect(await listOf(benApp)).toEqual([[ann.uid, 'on my way', 1]]));
  });

  it('unsent messages and drafts are restored even if the app was closed during the logout', async () => {
    const app = await world.startApp(ann);
    const { services, tables, phone, im } = app;
    const chat = { channelId: ben.uid, channelType: 1 };
    await im.channels.saveChannel({ ...chat, extra: { draftText: 'I bring' } });
    phone.network = ['none'];
    await eventually(() => expect(im.networkOffline).toBe(true));
    await im.messages.sendMessage(TextContent.create({ text: 'on my way' }), chat);
    sessionScoped(() => ({ end: () => new Promise(() => {}) }))(services);
    void services.currentUser.logout();
    await new Promise((resolve) => setTimeout(resolve, 300));

    const phoneStorage = new PhoneStorage();
    phoneStorage.tables = tables;
    const later = await world.openApp(ann, { phoneStorage });
    expect(later.services.currentUser.token).toBe('');
    await later.logIn(ann);
    await later.im.ensureStarted();
    expect((await later.im.channels.getChannel(chat))?.extra).toEqual({ draftText: 'I bring' });
    const benApp = await world.startApp(ben);
    await eventually(async () => expect(await listOf(benApp)).toEqual([[ann.uid, 'on my way', 1]]));
  });

  it('drafts are restored even if another device was using the account at the logout', async () => {
    const app = await world.startApp(ann);
    const chat = { channelId: ben.uid, channelType: 1 };
    await app.im.channels.saveChannel({ ...chat, extra: { draftText: 'I bring' } });
    const other = await world.startApp(ann);
    await eventually(() => expect(app.im.isUsedOnOtherDevice).toBe(true));
    await other.services.currentUser.logout();
    await app.services.currentUser.logout();

    const phoneStorage = new PhoneStorage();
    phoneStorage.tables = app.tables;
    const later = await world.startApp(ann, { phoneStorage });
    expect((await later.im.channels.getChannel(chat))?.extra).toEqual({ draftText: 'I bring' });
  });
});
