/*
 * Tests the conversation list together with a simulated server, network and phone storage.
 * Messages are sent through `world`, reach the list by way of the app's own synchronization, and
 * are compared with what `shown` reads from the list. Since delivery takes time and the list
 * applies changes in batches, most checks are repeated until they hold; a plain `expect` follows
 * where an awaited call has already brought the change. Tests of a restart fill a `PhoneStorage`
 * with one app and then open a second app on it.
 */
import { runInAction } from 'mobx';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { ImChannel, ImConversation } from '@/api/client/im';
import { systemAccounts } from '@/api/client/systemAccounts';
import { createDeferred } from '@/app/createDeferred';
import { ChannelType, type ConversationItem } from '@/im/client/store/records';
import type { TextContent } from '@/im/contents';
import { peopleOf } from '@/people/People';
import {
  ann,
  ben,
  chatWith,
  eventually,
  type Person,
  PhoneStorage,
  startWorldForEachTest,
  type TestApp,
  world,
} from '@/test/testWorld';
import { type ConversationList, conversationKey, conversationsOf } from './ConversationList';

let cat: Person;

// Must stay above the `beforeEach` below, because hooks run in the order of their registration and
// `world.person` needs the world of the current test.
startWorldForEachTest();
beforeEach(() => {
  cat = world.person('猫');
});

/**
 * Also finds hidden conversations, because `get` doesn't filter as `keys` does. The conversation
 * must exist, or the result is undefined despite its type.
 */
const conversationWith = (person: Person, list: ConversationList) =>
  list.get(conversationKey(chatWith(person)))!;

interface ShownConversation {
  channelId: string;
  /**
   * Undefined if there is no last message or its content has no text.
   */
  text?: string;
  unread: number;
}

/** What the list shows, from top to bottom. */
const shown = (list: ConversationList): ShownConversation[] =>
  list.keys.map((key) => {
    const { channelId, lastMessage, unreadCount: unread } = list.get(key)!;
    return { channelId, text: (lastMessage?.body as TextContent | undefined)?.text, unread };
  });
/**
 * Compares the whole list, so a surplus row or a wrong order fails too. Without expected rows, it
 * waits until the list is empty.
 */
const listShows = (list: ConversationList, ...expected: ShownConversation[]) =>
  eventually(() => expect(shown(list)).toEqual(expected));

/** The texts of the stored chat with this person. */
const textsWith = async (person: Person, { im }: TestApp) => {
  const { messages } = await im.messages.syncChannelMessages(chatWith(person));
  return messages.map(({ body }) => (body as TextContent).text);
};

const openList = async (app: TestApp): Promise<ConversationList> => {
  // `load` returns early if the phone's database isn't open yet. The list then loads by itself
  // after the first sync, so tests that need the final state wait for it.
  const list = conversationsOf(app.services);
  await list.load();
  return list;
};

/** Starts Ann's app, in which Ben has written "first". */
async function startWithMessage() {
  // The list is opened before Ben writes, so his message arrives as a change to a loaded list and
  // not from the database.
  const app = await world.startApp(ann);
  const list = await openList(app);
  world.say(ben, ann, 'first');
  await listShows(list, { channelId: ben.uid, text: 'first', unread: 1 });
  return { app, list };
}

/** Starts the app once, so that its database contains these messages, and disconnects it. */
async function receiveBeforeRestart(messages: { from: Person; text: string }[]): Promise<PhoneStorage> {
  const phoneStorage = new PhoneStorage();
  const { im } = await world.startApp(ann, { phoneStorage });
  for (const { from, text } of messages) world.say(from, ann, text);
  // Assumes that each message counts as unread, so none of them may come from Ann herself.
  await eventually(() => expect(im.totalUnread).toBe(messages.length));
  // Stores the senders' names as well. Without this, an app that starts offline later would have
  // no name to show.
  await im.users.load(messages.map(({ from }) => from.uid));
  // Ends the first app's connection, so that only the next app on this storage receives what is
  // sent from now on.
  await im.connection.disconnect();
  return phoneStorage;
}

const conversationsOnServer = () => world.backend.messenger.history.conversations(ann.uid, new Map(), 10);

/** Messages are sorted by whole seconds, so wait for the next one. */
const nextSecond = () => new Promise((resolve) => setTimeout(resolve, 1000 - (Date.now() % 1000)));

describe('ConversationList', () => {
  it('shows pinned conversations first, and sorts the others by their newest message', async () => {
    const app = await world.startApp(ann);
    const list = await openList(app);
    world.say(ben, ann, 'from Ben');
    // Within the same second, the two timestamps would be equal and the stable sort would keep the
    // order of arrival, with Ben first. At 400 ms into a second, this waits 600 ms.
    await nextSecond();
    world.say(cat, ann, 'from Cat');
    const fromBen = { channelId: ben.uid, text: 'from Ben', unread: 1 };
    const fromCat = { channelId: cat.uid, text: 'from Cat', unread: 1 };
    await listShows(list, fromCat, fromBen);
    // The pin outweighs the time: comparing Cat with Ben gives 1 − 0 = 1 for `top`, so Cat moves
    // below Ben, although her message is newer.
    await app.im.channels.saveChannel({ ...chatWith(ben), top: true });
    expect(shown(list)).toEqual([fromBen, fromCat]);
  });

  it('loads the names of new chat partners', async () => {
    const { app } = await startWithMessage();
    await eventually(() => expect(peopleOf(app.services).getByImUid(ben.uid).nickname).toBe('本'));
  });

  it('updates the distance to a chat partner after the user or the partner has moved', async () => {
    // Only the latitude changes. The two places are 39.9 − 31.2 = 8.7 degrees apart, nearly 1000
    // km, so the displayed distance must differ.
    const [shanghai, beijing] = [31.2, 39.9];
    const longitude = 121.4;
    const { app } = await startWithMessage();
    const { store, device } = app.services;
    // Sets both coordinates in one action, so that reactions don't run between them and see a
    // mixed position.
    const moveUser = (latitude: number) =>
      runInAction(() => {
        void store.setDouble('location_latitude', latitude);
        void store.setDouble('location_longtitude', longitude);
      });
    const movePartner = (lat: number) =>
      world.backend.users.setPresence(ben.id, Date.now(), { lat, lng: longitude }, 'zh');
    const distance = () => peopleOf(app.services).getByImUid(ben.uid).distance;
    const untilDistanceDiffersFrom = async (previous: string) => {
      await eventually(() => expect(distance()).not.toBe(previous));
      return distance();
    };
    app.im.users.watch(() => [ben.uid]);
    movePartner(shanghai);
    // The nickname proves that Ben's record has arrived. The next check is therefore about the
    // user's missing position and not about a missing record.
    await eventually(() => expect(peopleOf(app.services).getByImUid(ben.uid).nickname).toBe('本'));
    expect(distance()).toBe('');

    moveUser(shanghai);
    const near = await untilDistanceDiffersFrom('');
    moveUser(beijing);
    const far = await untilDistanceDiffersFrom(near);
    movePartner(beijing);
    // Ben's move happens only on the server. The refresh makes the list request its people again,
    // as it does when the app's data is outdated.
    device.lifecycle.refreshAll();
    await untilDistanceDiffersFrom(far);
  });

  it('doesn’t miss new messages or deletions while stored conversations are loading', async () => {
    const phoneStorage = await receiveBeforeRestart([
      { from: ben, text: 'old' },
      { from: cat, text: 'to be deleted' },
    ]);
    const { im, services } = await world.startApp(ann, { phoneStorage });
    // Reads the old rows before `getAll` is replaced. They are the outdated result that the list
    // receives later.
    const storedItems = await im.conversations.getAll();
    const reading = createDeferred<ConversationItem[]>();
    vi.spyOn(im.conversations, 'getAll').mockReturnValue(reading.promise);
    const list = conversationsOf(services);
    const loading = list.load();
    // Once `getAll` has been called, the list has paused its change queue, so the message and the
    // deletion below have to wait in it.
    await eventually(() => expect(im.conversations.getAll).toHaveBeenCalled());

    world.say(ben, ann, 'new');
    await im.conversations.deleteConversation(chatWith(cat));
    const unread = async () => (await im.conversations.getConversation(chatWith(ben)))?.unreadCount;
    // The count covers "old" and "new", so the database has the new message before the outdated
    // rows are released. The list must then apply the queued changes after those rows: Ben goes
    // from 1 to 2 unread, and Cat disappears.
    await eventually(async () => expect(await unread()).toBe(2));
    reading.resolve(storedItems);
    await loading;
    expect(shown(list)).toEqual([{ channelId: ben.uid, text: 'new', unread: 2 }]);
  });

  it('shows stored conversations with their names when the phone is offline', async () => {
    const phoneStorage = await receiveBeforeRestart([{ from: ben, text: 'hello' }]);
    const app = await world.openApp(ann, { phoneStorage, offline: true });
    const list = await openList(app);
    expect(shown(list)).toEqual([{ channelId: ben.uid, text: 'hello', unread: 1 }]);
    expect(conversationWith(ben, list).channel.channelName).toBe('本');
  });

  it('retries loading a group’s name after a failed request', async () => {
    const group = { id: 'group-1', name: '周末爬山', logo: '', members: [ann.uid, ben.uid] };
    world.backend.messenger.chats.groups.put(group);
    const app = await world.startApp(ann);
    const list = await openList(app);
    await eventually(() => expect(list.state).toBe('loaded'));
    const request = vi.spyOn(ImChannel, 'getInfo');
    app.network.fault = 'offline';
    world.say(ben, { uid: group.id }, '几点出发');
    await eventually(() => expect(request).toHaveBeenCalled());
    // Lets the first request finish while the network is still down. If it were repaired earlier,
    // that request could succeed and no retry would be tested.
    await Promise.allSettled([request.mock.results[0]!.value]);
    app.network.repair();
    const key = conversationKey({ channelId: group.id, channelType: ChannelType.group });
    await eventually(() => expect(list.get(key)?.channel.channelName).toBe(group.name));
  });

  it('doesn’t appear empty while conversations are still loading', async () => {
    const app = await world.startApp(ann);
    const list = conversationsOf(app.services);
    expect(list.state).toBe('loading');
    await list.load();
    await eventually(() => expect(list.state).toBe('loaded'));
    expect(list.keys).toEqual([]);
  });

  it('reports an error instead of appearing empty if the database can’t be read', async () => {
    world.say(ben, ann, 'hello');
    const { im, services } = await world.startApp(ann);
    // The list loads by itself when the first sync finishes. Waiting for that before creating the
    // list makes the explicit `load` calls below the only ones.
    await eventually(() => expect(im.firstSync).toBe('done'));
    vi.spyOn(im.conversations, 'getAll').mockRejectedValueOnce(new Error('The disk is damaged'));
    const list = conversationsOf(services);
    await list.load();
    expect(list.state).toBe('failed');
    // Only a `loaded` list skips reading, so this call queries the database again. The mocked
    // error applies just once.
    await list.load();
    expect(list.state).toBe('loaded');
    await listShows(list, { channelId: ben.uid, text: 'hello', unread: 1 });
  });

  it('reports a failed first sync, and recovers when the user tries again', async () => {
    world.say(ben, ann, 'hello');
    const sync = vi.spyOn(ImConversation, 'sync').mockResolvedValue(undefined);
    const app = await world.startApp(ann);
    const list = await openList(app);
    // The failed sync decides the state even if the database itself was read without an error.
    await eventually(() => expect(list.state).toBe('failed'));
    sync.mockRestore();
    await app.im.tryAgain();
    await listShows(list, { channelId: ben.uid, text: 'hello', unread: 1 });
    await eventually(() => expect(list.state).toBe('loaded'));
  });

  it('shows the previous notice about a comment when the newest comment is deleted', async () => {
    const app = await world.startApp(ann);
    const list = await openList(app);
    const { notices } = world.backend;
    const sendNotice = (commentId: number) =>
      notices.send({ kind: 'reply', from: ben.id, to: ann.id, about: commentId }, () => ({
        zh: `评论${commentId}`,
        en: '',
      }));
    const channelId = systemAccounts.replies;
    sendNotice(1);
    sendNotice(2);
    await listShows(list, { channelId, text: '评论2', unread: 2 });
    // Removing the newest notice must restore the one before it and lower the unread count from 2
    // to 1.
    notices.remove({ kind: 'reply', from: ben.id, about: 2 });
    await listShows(list, { channelId, text: '评论1', unread: 1 });
    // Leaves the system channel without a last message. The list hides such a channel, whereas a
    // chat with a person would stay.
    notices.removeAll(ben.id);
    await listShows(list);
    expect(app.im.totalUnread).toBe(0);
  });

  it('shows no conversations of the previous user after another user logs in', async () => {
    const { app } = await startWithMessage();
    await app.services.currentUser.logout({ isAccountDeleted: true });
    await app.logIn(ben);
    world.say(ann, ben, 'for Ben');
    // The list belongs to a session, so Ben needs one of his own; the list from `startWithMessage`
    // is still Ann's.
    await listShows(await openList(app), { channelId: ann.uid, text: 'for Ben', unread: 1 });
  });
});

describe('a deleted conversation', () => {
  it('stays deleted on all devices', async () => {
    const { app, list } = await startWithMessage();
    const deleting = list.delete(chatWith(ben));
    await listShows(list);
    await deleting;
    // This and the next call touch the conversation after its deletion, first on the server and
    // then on the phone. Neither may bring it back.
    world.backend.messenger.conversations.clearUnread(ann.uid, ben.uid);
    await app.im.conversations.updateRedDot(chatWith(ben));
    expect(list.keys).toEqual([]);
    expect(app.im.totalUnread).toBe(0);
    expect(conversationsOnServer()).toEqual([]);
  });

  it('stays in the list, without its history, if a message arrives while it slides out', async () => {
    const { app, list } = await startWithMessage();
    const rowHasLeft = createDeferred();
    // `delete` notes the newest message number before it waits for the row. If "first" has number
    // 1 and "second" gets 2, then 2 > 1 keeps the conversation, while the messages up to 1 are
    // still cleared.
    const deleting = list.delete(chatWith(ben), rowHasLeft.promise);
    world.say(ben, ann, 'second');
    await eventually(() => expect(shown(list)).toMatchObject([{ text: 'second' }]));
    rowHasLeft.resolve();
    await deleting;
    expect(shown(list)).toMatchObject([{ text: 'second' }]);
    expect(await textsWith(ben, app)).toEqual(['second']);
  });

  it('comes back without its history and draft when a new message arrives', async () => {
    const { app, list } = await startWithMessage();
    await app.im.channels.updateChannelExtra(chatWith(ben), { draftText: 'half a', draftQuote: 'quoted' });
    await list.delete(chatWith(ben));
    world.say(ben, ann, 'second');
    await listShows(list, { channelId: ben.uid, text: 'second', unread: 1 });
    expect(await textsWith(ben, app)).toEqual(['second']);
    // Deleting clears both parts of the draft, which leaves nothing in `extra`.
    expect(conversationWith(ben, list).channel.extra).toBeNull();
  });

  it('comes back with messages that arrived while the phone was offline', async () => {
    const { app, list } = await startWithMessage();
    app.phone.network = ['none'];
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    const gateway = vi.spyOn(ImChannel, 'syncMsg').mockResolvedValue(undefined);
    // Completes although the phone is offline, so the deletion can't depend on an answer from the
    // server.
    await list.delete(chatWith(ben));
    expect(list.keys).toEqual([]);
    world.say(ben, ann, 'second');
    // Restored before the network returns, so that the reconnected app gets real answers and finds
    // "second".
    gateway.mockRestore();
    app.phone.network = ['wifi'];
    await eventually(() => expect(shown(list)).toMatchObject([{ channelId: ben.uid, text: 'second' }]));
    // The deletion names the last message that it covers. "second" is newer, so the server must
    // keep the conversation.
    expect(conversationsOnServer()).toHaveLength(1);
  });

  it('stays deleted if the app is killed while the phone is offline', async () => {
    const phoneStorage = await receiveBeforeRestart([{ from: ben, text: 'first' }]);
    const offline = await world.openApp(ann, { phoneStorage, offline: true });
    // Not awaited, as if the app were killed in between. Once the unread count is 0, the deletion
    // has taken effect on the phone.
    void (await openList(offline)).delete(chatWith(ben));
    await eventually(() => expect(offline.im.totalUnread).toBe(0));

    const app = await world.startApp(ann, { phoneStorage });
    const list = await openList(app);
    // An empty list is also what a loading list shows, so the check below means something only in
    // this state.
    await eventually(() => expect(list.state).toBe('loaded'));
    expect(list.keys).toEqual([]);
    expect(app.im.totalUnread).toBe(0);
    expect(conversationsOnServer()).toEqual([]);
  });
});

describe('a conversation with a deleted account', () => {
  it('is hidden from the list but kept on the phone and the server', async () => {
    const phoneStorage = await receiveBeforeRestart([
      { from: ben, text: 'goodbye' },
      { from: cat, text: 'hello' },
    ]);
    // The account is deleted while no app is connected, so the next start has to discover it.
    world.backend.users.patch(ben.id, { deletedAt: Date.now() });

    const app = await world.startApp(ann, { phoneStorage });
    const list = await openList(app);
    await listShows(list, { channelId: cat.uid, text: 'hello', unread: 1 });
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    expect(list.deletedAccounts.hasUnreportedCleanup).toBe(true);
    // The message is still stored on the phone, and below, the server still has both
    // conversations: only the list leaves Ben out.
    expect((await app.im.messages.syncChannelMessages(chatWith(ben))).messages).toHaveLength(1);
    expect(conversationsOnServer()).toHaveLength(2);
  });

  it('comes back with its history if the account unexpectedly sends a new message', async () => {
    const { app, list } = await startWithMessage();
    // Tells the app directly that Ben's account is deleted, without changing the account on the
    // server.
    peopleOf(app.services).merge({ imUid: ben.uid, isDeleted: true });
    await listShows(list);
    world.say(ben, ann, 'back again');
    await listShows(list, { channelId: ben.uid, text: 'back again', unread: 1 });
    // Both "first" and "back again" are there. After `list.delete`, only the new message would be
    // left.
    expect((await app.im.messages.syncChannelMessages(chatWith(ben))).messages).toHaveLength(2);
  });
});

describe('a hidden conversation', () => {
  it('is marked as read', async () => {
    const { app, list } = await startWithMessage();
    await list.hide(conversationWith(ben, list));
    // The conversation is still in the list's data, and only `keys` leaves it out.
    expect(list.keys).toEqual([]);
    await eventually(() => expect(app.im.totalUnread).toBe(0));
  });

  it('keeps a draft that was saved while the conversation slid out of the list', async () => {
    const { app, list } = await startWithMessage();
    // Taken before the draft is saved, so this copy doesn't contain it. `hide` must not write the
    // copy's old channel data back.
    const slidingOut = conversationWith(ben, list);
    await app.im.channels.saveChannel({ ...chatWith(ben), extra: { draftText: 'half a' } });
    await list.hide(slidingOut);
    expect((await app.im.channels.getChannel(chatWith(ben)))?.extra).toMatchObject({ draftText: 'half a' });
  });

  it('appears again when a new message arrives', async () => {
    const { app, list } = await startWithMessage();
    await list.hide(conversationWith(ben, list));
    world.say(ben, ann, 'second');
    await listShows(list, { channelId: ben.uid, text: 'second', unread: 1 });
    // "first" becomes the last message again, and it is the one that the hiding was tied to. The
    // conversation stays visible only because the list dropped that mark when "second" arrived.
    await app.im.mutations.delete(conversationWith(ben, list).lastMessage!);
    await listShows(list, { channelId: ben.uid, text: 'first', unread: 1 });
  });

  it('appears again if a message arrives while the conversation slides out of the list', async () => {
    const { list } = await startWithMessage();
    const slidingOut = conversationWith(ben, list);
    world.say(ben, ann, 'second');
    const both = { channelId: ben.uid, text: 'second', unread: 2 };
    await listShows(list, both);
    // Hides up to "first", but the last message is already "second". The mark therefore doesn't
    // match, and the conversation isn't marked as read, so both messages stay unread.
    await list.hide(slidingOut);
    expect(shown(list)).toEqual([both]);
  });
});
