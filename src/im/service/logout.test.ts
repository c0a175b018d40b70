/*
 * Checks what a logout removes from the phone and what it keeps for the next login. Unread counts,
 * the open message store and the connection must go, while unsent messages, drafts and the files
 * they refer to must survive. To imitate a restart, several tests open a second app on the
 * database tables of the first one. Whether an unsent text was really delivered is judged from
 * Ben's app, because his chat list can show it only after it has passed through the server.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { ImUser } from '@/api/client/im';
import { sessionScoped } from '@/app/session/sessionScoped';
import { referencedFiles } from '@/app/stores/referencedFiles';
import { MessageStatus } from '@/im/client/store/records';
import { ImageContent, TextContent } from '@/im/contents';
import {
  ann,
  ben,
  chatListOf,
  chatWith,
  eventually,
  loseNetwork,
  PhoneStorage,
  startWorldForEachTest,
  type TestApp,
  world,
} from '@/test/testWorld';

startWorldForEachTest();

const text = (words: string) => TextContent.create({ text: words });

it('the file of an unsent photo is still among the referenced files after a logout', async () => {
  const app = await world.startApp(ann);
  const { store, cache, currentUser } = app.services;
  await loseNetwork(app);
  const photo = ImageContent.create({ localPath: 'local:photo' });
  // Not awaited, because the photo can't be sent while the network is down. The empty `catch`
  // keeps a rejected send from failing the test as an unhandled rejection.
  app.im.messages.sendMessage(photo, chatWith(ben)).catch(() => {});
  const last = async () => (await app.im.conversations.getConversation(chatWith(ben)))?.lastMessage;
  await eventually(async () => expect(await referencedFiles(app.services)).toContain('local:photo'));
  // Mark the message as failed explicitly, so that the file is checked in both states: while the
  // message is still being sent and after sending was given up.
  await app.im.messages.onSendFailed((await last())!);
  expect((await last())!.status).toBe(MessageStatus.failed);
  expect(await referencedFiles(app.services)).toContain('local:photo');
  await currentUser.logout();
  // Only the store and the cache are passed this time, without the services of a logged-in user.
  // The path must still be found after the session has ended.
  expect(await referencedFiles({ store, cache })).toContain('local:photo');
});

describe('after a logout', () => {
  it('the unread badge is cleared, and the chat token is deleted', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'for Ann');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    await app.services.currentUser.logout({ isAccountDeleted: true });
    expect(app.im.totalUnread).toBe(0);
    expect(app.shown.badge).toBe(0);
    expect(app.im.isStoreOpen()).toBe(false);
    expect(app.services.store.getString(`${ann.id}_im_token`)).toBe('');
  });

  it('the app doesn’t connect to the chat server, even if connecting had already begun', async () => {
    const app = await world.startApp(ann);
    // Deliberately not awaited: the logout has to overtake a start that is already running. That
    // start must then resolve to false instead of connecting.
    const start = app.im.ensureStarted();
    await app.services.currentUser.logout({ isAccountDeleted: true });
    expect(await start).toBe(false);
    expect(await app.im.ensureStarted()).toBe(false);
    expect(app.im.connection.isSessionReady()).toBe(false);
  });

  it('the next user of the phone sees only their own messages', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'for Ann');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    // Loading Ben's user data gives Ann's session more to leave behind than messages alone.
    await app.im.users.load([ben.uid]);
    await app.services.currentUser.logout({ isAccountDeleted: true });
    await app.logIn(ben);
    expect(await app.im.ensureStarted()).toBe(true);
    world.say(ann, ben, 'for Ben');
    // The comparison is exact, so a leftover chat from Ann's session, or an unread count that
    // includes her message, would fail the test.
    const expected = [{ channelId: ann.uid, text: 'for Ben', unreadCount: 1 }];
    await eventually(async () => expect(await chatListOf(app)).toEqual(expected));
  });

  const logoutOutcomes = ['completes', 'is interrupted'];
  it.each(logoutOutcomes)('an unsent text is sent at the next login if the logout %s', async (outcome) => {
    // This request never gets a reply, so the phone has no token for the chat server and can't
    // open its message database.
    const getConnInfo = vi.spyOn(ImUser, 'getConnInfoNew').mockReturnValue(new Promise(() => {}));
    const { im, services, tables } = await world.openApp(ann);
    void services.im.ensureStarted();
    // The database stays closed until the phone has a token for the IM server. The client logs the message.
    expect(await im.openLocalStore()).toBe(false);
    await im.messages.sendMessage(text('on my way'), chatWith(ben));
    // The record that stands for a logout that was started but not finished. In the interrupted
    // case it's written directly, and `logout` is never called, so the next start of the app finds
    // it in the store.
    const ended = { userId: ann.id, imUid: ann.uid, reason: 'requested' };
    if (outcome === 'completes') await services.currentUser.logout();
    else await services.store.setString('unfinished_logout', JSON.stringify(ended));
    // Restore the real request before the second app opens, or that app would never get a token
    // either.
    getConnInfo.mockRestore();

    // Only the tables are taken over from the first app, so the unsent text has to be found there.
    const phoneStorage = Object.assign(new PhoneStorage(), { tables });
    const later = await world.openApp(ann, { phoneStorage });
    await later.logIn(ann);
    await later.im.ensureStarted();
    await eventually(() => expect(later.im.connection.isSessionReady()).toBe(true));
    const bensApp = await world.startApp(ben);
    const expected = [{ channelId: ann.uid, text: 'on my way', unreadCount: 1 }];
    await eventually(async () => expect(await chatListOf(bensApp)).toEqual(expected));
  });

  describe('at the next login', () => {
    const draft = { draftText: 'I bring', draftQuote: 'the id of the quoted message' };
    let app: TestApp;

    beforeEach(async () => {
      app = await world.startApp(ann);
      // `hide` is stored next to the draft on purpose. `expectRestored` compares the channel's
      // extra data with `draft` alone, so the draft must come back without `hide`.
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

    // Checks the draft on Ann's phone, but the text in Ben's chat list: it's not enough that the
    // message is back in Ann's database, it must also have been sent.
    async function expectRestored({ im }: TestApp): Promise<void> {
      expect((await im.channels.getChannel(chatWith(ben)))?.extra).toEqual(draft);
      const bensApp = await world.startApp(ben);
      const expected = [{ channelId: ann.uid, text: 'on my way', unreadCount: 1 }];
      await eventually(async () => expect(await chatListOf(bensApp)).toEqual(expected));
    }

    it('unsent messages and drafts are restored', async () => {
      await sendOffline();
      await app.services.currentUser.logout();
      await expectRestored(await world.startApp(ann, { phoneStorage: storageAfterLogout() }));
    });

    it('unsent messages and drafts are restored even if the app was closed during the logout', async () => {
      const { currentUser, store } = app.services;
      await sendOffline();
      // The logout waits until everything that belongs to the session has ended, so it never finishes.
      const neverEnds = sessionScoped(() => ({ end: () => new Promise(() => {}) }));
      neverEnds(app.services);
      void currentUser.logout();
      // The backup of the unsent messages is written while the logout is still running. Once it
      // contains the text, the app may be closed at any moment, which the test imitates by opening
      // a second app.
      const backupKey = currentUser.unsentKey('unfinished_chats');
      await eventually(() => expect(store.getString(backupKey)).toContain('on my way'));

      const later = await world.openApp(ann, { phoneStorage: storageAfterLogout() });
      expect(later.services.currentUser.token).toBe('');
      await later.logIn(ann);
      await later.im.ensureStarted();
      await expectRestored(later);
    });

    it('drafts are restored even if another device was logged in to the same account', async () => {
      const other = await world.startApp(ann);
      // Wait until the first phone has noticed the second one. Otherwise its logout could run as
      // if it were still the active device.
      await eventually(() => expect(app.im.isUsedOnOtherDevice).toBe(true));
      await other.services.currentUser.logout();
      await app.services.currentUser.logout();
      const later = await world.startApp(ann, { phoneStorage: storageAfterLogout() });
      // `expectRestored` doesn't fit here, because no text was sent offline and it would wait for
      // one in Ben's app.
      expect((await later.im.channels.getChannel(chatWith(ben)))?.extra).toEqual(draft);
    });
  });
});
