import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ImChannel, ImConversation, ImUser } from '@/api/client/im';
import type { SyncConversationReq } from '@/api/schema/gen/im/v1/im_pb';
import { navigator } from '@/app/navigation/Navigator';
import { sessionScoped } from '@/app/session/sessionScoped';
import { referencedFiles } from '@/app/stores/referencedFiles';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { ChannelType, MessageStatus } from '@/im/client/store/records';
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

const text = (words: string) => TextContent.create({ text: words });
const chatWith = ({ uid }: Person) => ({ channelId: uid, channelType: ChannelType.person });

/** Returns the stored chats, each with its last text and its unread count. */
async function listOf({ im }: TestApp) {
  const conversations = await im.conversations.getAll();
  return conversations.map(({ channelId, unreadCount, lastMessage }) => ({
    channelId,
    text: (lastMessage?.body as TextContent | undefined)?.text,
    unreadCount,
  }));
}

const untilConnected = ({ im }: TestApp) =>
  eventually(() => expect(im.connection.isSessionReady()).toBe(true));

async function loseNetwork({ im, phone }: TestApp): Promise<void> {
  phone.network = ['none'];
  await eventually(() => expect(im.networkOffline).toBe(true));
}

/** Reconnects the phone, and waits for the conversation sync. */
async function restoreNetwork({ im, phone }: TestApp): Promise<void> {
  const { syncCount } = im;
  phone.network = ['wifi'];
  await eventually(() => expect(im.syncCount).toBeGreaterThan(syncCount));
}

describe('ensureStarted', () => {
  it('connects only once if it is called several times', async () => {
    const getConnInfo = vi.spyOn(ImUser, 'getConnInfoNew');
    const app = await world.openApp(ann);
    expect(await Promise.all([app.im.ensureStarted(), app.im.ensureStarted()])).toEqual([true, true]);
    await untilConnected(app);
    expect(getConnInfo).toHaveBeenCalledTimes(1);
  });

  it('keeps an existing connection', async () => {
    const { im } = await world.startApp(ann);
    const { generation } = im.connection;
    expect(await im.ensureStarted()).toBe(true);
    expect(im.connection.isSessionReady()).toBe(true);
    expect(im.connection.generation).toBe(generation);
  });

  it('returns false if the phone is offline and has never connected before', async () => {
    const { im } = await world.openApp(ann, { offline: true });
    expect(await im.ensureStarted()).toBe(false);
    expect(im.isStoreOpen()).toBe(false);
  });

  it('fetches a new token when the server refuses the old one', async () => {
    const app = await world.startApp(ann);
    world.backend.messenger.disconnect(ann.id);
    await eventually(() => expect(app.im.connection.isSessionReady()).toBe(false));
    await untilConnected(app);
  });

  it('fetches the server’s new address when it has changed, and keeps the token', async () => {
    const app = await world.openApp(ann);
    const unreachable = { ...(await ImUser.getConnInfoNew())!, tcpAddr: '127.0.0.1:1' };
    vi.spyOn(ImUser, 'getConnInfoNew').mockResolvedValueOnce(unreachable);
    await app.im.ensureStarted();
    await untilConnected(app);
    expect(app.services.store.getString(`${ann.id}_im_token`)).toBe(unreachable.token);
  });
});

describe('a phone that starts offline', () => {
  let app: TestApp;

  beforeEach(async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, 'hello');
    await eventually(() => expect(before.im.totalUnread).toBe(1));
    await before.im.connection.disconnect(false);
    app = await world.openApp(ann, { phoneStorage, offline: true });
  });

  it('shows the stored chats and their unread count', async () => {
    expect(await app.im.openLocalStore()).toBe(true);
    expect(await listOf(app)).toEqual([{ channelId: ben.uid, text: 'hello', unreadCount: 1 }]);
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    expect(app.shown.badge).toBe(1);
  });

  it('connects when the network returns', async () => {
    expect(await app.im.ensureStarted()).toBe(true);
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    app.phone.network = ['wifi'];
    await untilConnected(app);
    expect(app.im.networkOffline).toBe(false);
  });
});

it('after a timeout, the first sync is retried with fewer messages per chat', async () => {
  const slow: Interceptor = (next) => (call) => {
    const isLong = call.method.name === 'Sync' && (call.message as SyncConversationReq).msgCount > 20;
    if (isLong) throw new ConnectError('Deadline exceeded', Code.DeadlineExceeded);
    return next(call);
  };
  for (let n = 1; n <= 30; n++) world.say(ben, ann, `${n}`);
  const app = await world.startApp(ann, { interceptors: [slow] });
  await eventually(() => expect(app.im.firstSync).toBe('failed'));
  await app.im.tryAgain();
  const expected = [{ channelId: ben.uid, text: '30', unreadCount: 30 }];
  await eventually(async () => expect(await listOf(app)).toEqual(expected));
});

describe('after a login on another device', () => {
  let app: TestApp;
  let other: Awaited<ReturnType<AppWorld['connectOtherDevice']>>;

  beforeEach(async () => {
    app = await world.startApp(ann);
    world.say(ben, ann, 'before the login');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    other = await world.connectOtherDevice(ann);
    await eventually(() => expect(navigator.top?.props.title).toBe(t('loggedInElsewhere')));
    await eventually(() => expect(app.im.isStoreOpen()).toBe(true));
  });

  async function takeAccountBack(): Promise<void> {
    (navigator.top!.props.onConfirm as () => void)();
    await eventually(() => expect(navigator.top).toBeUndefined());
    await untilConnected(app);
  }

  it('the phone stays disconnected, even if the user sends a message', async () => {
    navigator.close(navigator.top!);
    app.im.onAppPaused({ keepConnection: true });
    app.im.onAppResumed();
    expect(await app.im.ensureStarted()).toBe(true);
    await app.im.messages.sendMessage(text('hi'), chatWith(ben));
    expect(app.im.isUsedOnOtherDevice).toBe(true);
    expect(app.im.connection.isSessionReady()).toBe(false);
    expect(other.isClosed).toBe(false);
  });

  it('the user can reclaim the session, even after dismissing the dialog', async () => {
    navigator.close(navigator.top!);
    void app.im.offerToReclaimSession();
    await takeAccountBack();
    expect(app.im.isUsedOnOtherDevice).toBe(false);
    await other.closed();
  });

  it('the phone loads all changes when the user reclaims the session', async () => {
    const refreshPages = vi.fn();
    app.services.device.lifecycle.refreshWhenOutdated(refreshPages);
    world.say(ben, ann, 'after the login');
    world.backend.users.patchProfile(ann.id, { nickname: 'Anna' });
    expect(refreshPages).not.toHaveBeenCalled();
    await takeAccountBack();
    await eventually(() => expect(app.im.totalUnread).toBe(2));
    await eventually(() => expect(app.services.currentUser.profile.nickname).toBe('Anna'));
    expect(refreshPages).toHaveBeenCalledOnce();
  });

  it('an open chat becomes empty if the user has cleared it on the other device', async () => {
    const chat = { onNewMessages: vi.fn(), onHistoryCleared: vi.fn() };
    app.im.openChats.add(chatWith(ben), chat);
    world.backend.messenger.actions.clearHistory(ann.uid, ben.uid, 1);
    await takeAccountBack();
    await eventually(() => expect(chat.onHistoryCleared).toHaveBeenCalledOnce());
  });
});

it('a phone that comes online again does not log out another device', async () => {
  const app = await world.startApp(ann);
  await loseNetwork(app);
  const other = await world.connectOtherDevice(ann);
  app.phone.network = ['wifi'];
  await eventually(() => expect(app.im.isUsedOnOtherDevice).toBe(true));
  expect(other.isClosed).toBe(false);
});

it('an unsent message is sent at the next start, even after a login on another device', async () => {
  const phoneStorage = new PhoneStorage();
  const before = await world.startApp(ann, { phoneStorage });
  await loseNetwork(before);
  await before.im.messages.sendMessage(text('hi'), chatWith(ben));
  await before.im.connection.disconnect(false);
  const other = await world.startApp(ann);
  await other.im.connection.disconnect(false);

  const { im } = await world.startApp(ann, { phoneStorage });
  const status = async () => (await im.conversations.getConversation(chatWith(ben)))?.lastMessage?.status;
  await eventually(async () => expect(await status()).toBe(MessageStatus.sent));
  expect(navigator.top).toBeUndefined();
});

describe('a chat that the user reads offline', () => {
  let app: TestApp;

  beforeEach(async () => {
    app = await world.startApp(ann);
    world.say(ben, ann, 'hello');
    world.say(ben, ann, 'hello?');
    await eventually(() => expect(app.im.totalUnread).toBe(2));
  });

  const unreadOnServer = () =>
    world.backend.messenger.history.conversations(ann.uid, new Map(), 1)[0]?.unread;

  /** Reads the chat up to `newestSeq`. `meanwhile` runs before the phone is online again. */
  async function readOffline(newestSeq?: number, meanwhile = () => {}): Promise<void> {
    await loseNetwork(app);
    const gateway = vi.spyOn(ImChannel, 'syncMsg').mockResolvedValue(undefined);
    await app.im.markRead(chatWith(ben), newestSeq);
    await eventually(() => expect(app.im.totalUnread).toBe(0));
    meanwhile();
    gateway.mockRestore();
    await restoreNetwork(app);
  }

  it('is marked as read on the server when the phone is online again', async () => {
    await readOffline();
    await eventually(() => expect(unreadOnServer()).toBe(0));
  });

  it('stays read if the user has also read a message that is not in the chat list yet', async () => {
    const newestSeq = 3;
    await readOffline(newestSeq, () => world.say(ben, ann, 'and another one'));
    await eventually(() => expect(unreadOnServer()).toBe(0));
    await eventually(() => expect(app.im.totalUnread).toBe(0));
  });

  it('has one unread message if another one arrives before the phone is online again', async () => {
    await readOffline(undefined, () => world.say(ben, ann, 'are you there?'));
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    // The server can mark only whole chats as read, so it still counts all three.
    expect(unreadOnServer()).toBe(3);
  });
});

it('marking a chat as read again sends no request unless there are new messages', async () => {
  const app = await world.startApp(ann);
  const clearUnread = vi.spyOn(ImConversation, 'clearUnread');
  for (const requestCount of [1, 2]) {
    world.say(ben, ann, 'hello');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    await Promise.all([app.im.markRead(chatWith(ben)), app.im.markRead(chatWith(ben))]);
    await app.im.markRead(chatWith(ben));
    expect(clearUnread).toHaveBeenCalledTimes(requestCount);
  }
});

it.each<[string, number, (app: TestApp, channelId: string) => Promise<unknown>]>([
  ['read', 2, ({ im }, channelId) => im.markRead({ channelId, channelType: ChannelType.person })],
  [
    'deleted',
    1,
    ({ services }, channelId) => mutationQueueOf(services).mutate('deletion', channelId, 1, undefined),
  ],
])(
  'a message stays unread if it arrives while the phone sleeps, after its chat was %s',
  async (_, unreadCount, change) => {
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
    expect(chat?.unread).toBe(unreadCount);
  },
);

it('marking all chats as read offline leaves messages unread that the phone does not have yet', async () => {
  const app = await world.startApp(ann);
  world.say(ben, ann, 'hello');
  await eventually(() => expect(app.im.totalUnread).toBe(1));
  await app.im.connection.disconnect(false);
  world.say(ben, ann, 'are you there?');
  await app.im.markAllRead(await app.im.conversations.getAll());
  await eventually(() => expect(app.im.totalUnread).toBe(0));
  const { syncCount } = app.im;
  await app.im.ensureStarted();
  await eventually(() => expect(app.im.syncCount).toBeGreaterThan(syncCount));
  expect(await listOf(app)).toEqual([{ channelId: ben.uid, text: 'are you there?', unreadCount: 1 }]);
});

it('opening an empty chat offline does not mark later messages as read', async () => {
  const app = await world.startApp(ann);
  app.network.fault = 'offline';
  await loseNetwork(app);
  await app.im.markRead(chatWith(ben));
  world.say(ben, ann, 'hello');
  app.network.repair();
  await restoreNetwork(app);
  await mutationQueueOf(app.services).flush();
  expect(await listOf(app)).toEqual([{ channelId: ben.uid, text: 'hello', unreadCount: 1 }]);
});

it('the file of a photo that could not be sent is kept, even after a logout', async () => {
  const app = await world.startApp(ann);
  const { store, cache, currentUser } = app.services;
  await loseNetwork(app);
  const photo = ImageContent.create({ localPath: 'local:photo' });
  app.im.messages.sendMessage(photo, chatWith(ben)).catch(() => {});
  const last = async () => (await app.im.conversations.getConversation(chatWith(ben)))?.lastMessage;
  await eventually(async () => expect(await referencedFiles(app.services)).toContain('local:photo'));
  await app.im.messages.onSendFailed((await last())!);
  expect((await last())!.status).toBe(MessageStatus.failed);
  expect(await referencedFiles(app.services)).toContain('local:photo');
  await currentUser.logout();
  expect(await referencedFiles({ store, cache })).toContain('local:photo');
});

describe('after a logout', () => {
  it('the phone has neither messages nor a token of the account', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'for Ann');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    await app.services.currentUser.logout({ isAccountDeleted: true });
    expect(app.im.totalUnread).toBe(0);
    expect(app.shown.badge).toBe(0);
    expect(app.im.isStoreOpen()).toBe(false);
    expect(app.services.store.getString(`${ann.id}_im_token`)).toBe('');
  });

  it('the phone does not connect, even if it was about to connect', async () => {
    const app = await world.startApp(ann);
    const start = app.im.ensureStarted();
    await app.services.currentUser.logout({ isAccountDeleted: true });
    expect(await start).toBe(false);
    expect(await app.im.ensureStarted()).toBe(false);
  });

  it('the next account sees only its own messages', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'for Ann');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    await app.im.users.load([ben.uid]);
    await app.services.currentUser.logout({ isAccountDeleted: true });
    await app.logIn(ben);
    expect(await app.im.ensureStarted()).toBe(true);
    world.say(ann, ben, 'for Ben');
    const expected = [{ channelId: ann.uid, text: 'for Ben', unreadCount: 1 }];
    await eventually(async () => expect(await listOf(app)).toEqual(expected));
  });

  it.each(['completes', 'is interrupted'])(
    'a text from before the first connection is sent at the next login if the logout %s',
    async (logout) => {
      const phoneStorage = new PhoneStorage();
      const connInfo = vi.spyOn(ImUser, 'getConnInfoNew').mockReturnValue(new Promise(() => {}));
      const { im, services, tables } = await world.openApp(ann, { phoneStorage });
      void im.ensureStarted();
      await im.openLocalStore();
      await im.messages.sendMessage(text('on my way'), chatWith(ben));
      expect(im.isStoreOpen()).toBe(false);
      if (logout === 'completes') await services.currentUser.logout();
      else await services.store.setInt('leaving_user', ann.id);
      connInfo.mockRestore();

      const withoutDatabase = new PhoneStorage();
      withoutDatabase.tables = tables;
      const later = await world.openApp(ann, { phoneStorage: withoutDatabase });
      await later.logIn(ann);
      await later.im.ensureStarted();
      const bensApp = await world.startApp(ben);
      const expected = [{ channelId: ann.uid, text: 'on my way', unreadCount: 1 }];
      await eventually(async () => expect(await listOf(bensApp)).toEqual(expected));
    },
  );

  it.each(['completes', 'is interrupted'])(
    'a text that was written before the database opened is sent at the next login if the logout %s',
    async (outcome) => {
      const getConnInfo = vi.spyOn(ImUser, 'getConnInfoNew').mockReturnValue(new Promise(() => {}));
      const { im, services, tables } = await world.openApp(ann);
      void services.im.ensureStarted();
      await im.openLocalStore();
      await im.messages.sendMessage(text('on my way'), chatWith(ben));
      expect(im.isStoreOpen()).toBe(false);
      if (outcome === 'completes') await services.currentUser.logout();
      else await services.store.setInt('leaving_user', ann.id);
      getConnInfo.mockRestore();

      const phoneStorage = Object.assign(new PhoneStorage(), { tables });
      const later = await world.openApp(ann, { phoneStorage });
      await later.logIn(ann);
      await later.im.ensureStarted();
      await eventually(() => expect(later.im.connection.isSessionReady()).toBe(true));
      const bensApp = await world.startApp(ben);
      const expected = [{ channelId: ann.uid, text: 'on my way', unreadCount: 1 }];
      await eventually(async () => expect(await listOf(bensApp)).toEqual(expected));
    },
  );

  describe('with unsent messages and drafts', () => {
    const draft = { draftText: 'I bring' };
    let app: TestApp;

    beforeEach(async () => {
      app = await world.startApp(ann);
      await app.im.channels.saveChannel({ ...chatWith(ben), extra: { ...draft, hide: 'a' } });
    });

    /** The data of the phone without its message database, which the logout has deleted. */
    function storageAfterLogout(): PhoneStorage {
      const phoneStorage = new PhoneStorage();
      phoneStorage.tables = app.tables;
      return phoneStorage;
    }

    async function sendOffline(): Promise<void> {
      await loseNetwork(app);
      await app.im.messages.sendMessage(text('on my way'), chatWith(ben));
    }

    async function expectRestored({ im }: TestApp): Promise<void> {
      expect((await im.channels.getChannel(chatWith(ben)))?.extra).toEqual(draft);
      const bensApp = await world.startApp(ben);
      const expected = [{ channelId: ann.uid, text: 'on my way', unreadCount: 1 }];
      await eventually(async () => expect(await listOf(bensApp)).toEqual(expected));
    }

    it('unsent messages and drafts are restored at the next login', async () => {
      await sendOffline();
      await app.services.currentUser.logout();
      await expectRestored(await world.startApp(ann, { phoneStorage: storageAfterLogout() }));
    });

    it('unsent messages and drafts are restored even if the app was closed during the logout', async () => {
      const { currentUser, store } = app.services;
      await sendOffline();
      const neverEnds = sessionScoped(() => ({ end: () => new Promise(() => {}) }));
      neverEnds(app.services);
      void currentUser.logout();
      const backupKey = currentUser.unsentKey('unfinished_chats');
      await eventually(() => expect(store.getString(backupKey)).toContain('on my way'));

      const later = await world.openApp(ann, { phoneStorage: storageAfterLogout() });
      expect(later.services.currentUser.token).toBe('');
      await later.logIn(ann);
      await later.im.ensureStarted();
      await expectRestored(later);
    });

    it('drafts are restored even if another device was using the account at the logout', async () => {
      const other = await world.startApp(ann);
      await eventually(() => expect(app.im.isUsedOnOtherDevice).toBe(true));
      await other.services.currentUser.logout();
      await app.services.currentUser.logout();
      const later = await world.startApp(ann, { phoneStorage: storageAfterLogout() });
      expect((await later.im.channels.getChannel(chatWith(ben)))?.extra).toEqual(draft);
    });
  });
});
