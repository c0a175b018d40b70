/*
 * Runs the chat client in whole test apps against a simulated back end, and checks how it starts,
 * reconnects, reads stored chats and syncs. `ensureStarted` resolves once the message database is
 * open, while the connection is still being made, so tests wait with `untilConnected` before they
 * judge it. Spies on `ImUser` and an interceptor count or change the replies that the login and
 * the first sync get.
 */
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { ImUser } from '@/api/client/im';
import type { SyncConversationReq } from '@/api/schema/gen/im/v1/im_pb';
import type { TextContent } from '@/im/contents';
import {
  ann,
  ben,
  chatListOf,
  chatWith,
  eventually,
  PhoneStorage,
  startWorldForEachTest,
  type TestApp,
  untilConnected,
  world,
} from '@/test/testWorld';

startWorldForEachTest();

const tokenOf = ({ services }: TestApp) => services.store.getString(`${ann.id}_im_token`);

describe('ensureStarted of the chat client', () => {
  it('opens only one connection when it is called twice at the same time', async () => {
    const getConnInfo = vi.spyOn(ImUser, 'getConnInfoNew');
    const app = await world.openApp(ann);
    expect(await Promise.all([app.im.ensureStarted(), app.im.ensureStarted()])).toEqual([true, true]);
    await untilConnected(app);
    expect(getConnInfo).toHaveBeenCalledTimes(1);
  });

  it('keeps an existing connection', async () => {
    const { im } = await world.startApp(ann);
    const { generation } = im.connection;
    // The login still asks the gateway for a token and an address here. Only its last step,
    // `ImLogin.connect`, does nothing, because the session is ready.
    expect(await im.ensureStarted()).toBe(true);
    expect(im.connection.isSessionReady()).toBe(true);
    expect(im.connection.generation).toBe(generation);
  });

  it('returns false if the phone is offline and has never connected before', async () => {
    const { im } = await world.openApp(ann, { offline: true });
    expect(await im.ensureStarted()).toBe(false);
    expect(im.isStoreOpen()).toBe(false);
  });

  it('fetches a new token when the server refuses the current token', async () => {
    const app = await world.startApp(ann);
    const refusedToken = tokenOf(app);
    world.backend.messenger.disconnect(ann.id);
    // Wait for the loss first. Otherwise, `untilConnected` could still see the old session, and
    // the token would be compared too early.
    await eventually(() => expect(app.im.connection.isSessionReady()).toBe(false));
    await untilConnected(app);
    expect(tokenOf(app)).not.toBe(refusedToken);
  });

  it('reconnects with the same token when the server’s address has changed', async () => {
    const app = await world.openApp(ann);
    const unreachable = { ...(await ImUser.getConnInfoNew())!, tcpAddr: '127.0.0.1:1' };
    vi.spyOn(ImUser, 'getConnInfoNew').mockResolvedValueOnce(unreachable);
    await app.im.ensureStarted();
    await untilConnected(app);
    // The address is fetched again after a reconnect has failed, too. `ImLogin.onLost` saves only
    // the address from that reply and ignores its token.
    expect(tokenOf(app)).toBe(unreachable.token);
  });
});

describe('a phone that starts offline', () => {
  let app: TestApp;

  beforeEach(async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, 'hello');
    await eventually(() => expect(before.im.totalUnread).toBe(1));
    // Don't use `im.end()` here: it removes the stored token, and without a token the next app
    // couldn't open the database.
    await before.im.connection.disconnect();
    app = await world.openApp(ann, { phoneStorage, offline: true });
  });

  it('shows the stored chats and their unread count', async () => {
    expect(await app.im.openLocalStore()).toBe(true);
    expect(await chatListOf(app)).toEqual([{ channelId: ben.uid, text: 'hello', unreadCount: 1 }]);
    // Opening the database starts the count without waiting for it, so the total may arrive a
    // little later.
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    expect(app.shown.badge).toBe(1);
  });

  it('connects when the network returns', async () => {
    // True although the phone is offline: the token from the earlier run is enough to open the
    // database.
    expect(await app.im.ensureStarted()).toBe(true);
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    app.phone.network = ['wifi'];
    await untilConnected(app);
    expect(app.im.networkOffline).toBe(false);
  });
});

it('a first sync that times out is repeated with one message per chat, and an opened chat loads the others', async () => {
  // Fails at once with the code of a timeout instead of really waiting. The first request asks for
  // 200 messages per chat and fails, the repeat asks for 1 and passes.
  const slow: Interceptor = (next) => (call) => {
    const isLong = call.method.name === 'Sync' && (call.message as SyncConversationReq).msgCount > 1;
    if (isLong) throw new ConnectError('Deadline exceeded', Code.DeadlineExceeded);
    return next(call);
  };
  // With 15 messages, the repeated sync brings only 'text 15', so the other 14 must come from
  // `syncChannelMessages`.
  const texts = Array.from({ length: 15 }, (_, index) => `text ${index + 1}`);
  for (const text of texts) world.say(ben, ann, text);
  const app = await world.startApp(ann, { interceptors: [slow] });
  expect(app.im.firstSync).toBe('done');
  expect(await chatListOf(app)).toEqual([{ channelId: ben.uid, text: 'text 15', unreadCount: 15 }]);
  const { messages } = await app.im.messages.syncChannelMessages(chatWith(ben));
  expect(messages.map(({ body }) => (body as TextContent).text)).toEqual(texts);
});
