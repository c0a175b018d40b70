import { runInAction } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ImChannel, ImConversation } from '@/api/client/im';
import { systemAccounts } from '@/im/client/systemAccounts';
import type { TextContent } from '@/im/contents';
import { AppWorld, eventually, type Person, PhoneStorage, type TestApp } from '@/im/service/testWorld';
import { peopleOf } from '@/people/People';
import { type ConversationList, conversationsOf } from './ConversationList';

let world: AppWorld;
let ann: Person;
let ben: Person;
let cat: Person;

vi.setConfig({ testTimeout: 30_000 });

beforeEach(async () => {
  world = await AppWorld.start();
  ann = world.person('安');
  ben = world.person('本');
  cat = world.person('猫');
});
afterEach(async () => {
  vi.restoreAllMocks();
  await world.end();
});

const channelOf = ({ uid }: Person) => ({ channelId: uid, channelType: 1 });
const rowOf = (list: ConversationList, person: Person) => list.get(`1:${person.uid}`);

/** The partner, newest text and unread count of each conversation, from top to bottom. */
const shown = (list: ConversationList) =>
  list.keys.map((key) => {
    const { channelId, lastMessage, unreadCount } = list.get(key)!;
    return [channelId, (lastMessage?.body as TextContent | undefined)?.text, unreadCount];
  });

async function listOf(app: TestApp): Promise<ConversationList> {
  const list = conversationsOf(app.services);
  await list.load();
  return list;
}

/** Messages are sorted by whole seconds, so wait for the next one. */
const nextSecond = () => new Promise((resolve) => setTimeout(resolve, 1000 - (Date.now() % 1000)));

describe('the conversations', () => {
  it('are sorted by pin and then by their newest message', async () => {
    const app = await world.startApp(ann);
    const list = await listOf(app);
    await eventually(() => expect([list.keys, list.isLoaded]).toEqual([[], true]));
    world.say(ben, ann, 'from Ben');
    await nextSecond();
    world.say(cat, ann, 'from Cat');
    const [fromBen, fromCat] = [
      [ben.uid, 'from Ben', 1],
      [cat.uid, 'from Cat', 1],
    ];
    await eventually(() => expect(shown(list)).toEqual([fromCat, fromBen]));
    await app.im.channels.saveChannel({ ...channelOf(ben), top: true });
    expect(shown(list)).toEqual([fromBen, fromCat]);
    await eventually(() => expect(peopleOf(app.services).getByImUid(cat.uid).nickname).toBe('猫'));
  });

  it('show current distances after the user has moved', async () => {
    const app = await world.startApp(ann);
    await listOf(app);
    const { store } = app.services;
    const goTo = (latitude: number) =>
      runInAction(() => {
        void store.setDouble('location_latitude', latitude);
        void store.setDouble('location_longtitude', 121.4);
      });
    world.backend.users.setPresence(ben.id, Date.now(), { lat: 31.2, lng: 121.4 }, 'zh');
    world.say(ben, ann, '到了吗');
    const distance = () => peopleOf(app.services).getByImUid(ben.uid).distance;
    await eventually(() => expect(peopleOf(app.services).getByImUid(ben.uid).nickname).toBe('本'));
    expect(distance()).toBe('');
    goTo(31.2);
    await eventually(() => expect(distance()).not.toBe(''));
    const near = distance();
    goTo(39.9);
    await eventually(() => expect(distance()).not.toBe(near));
    const far = distance();
    world.backend.users.setPresence(ben.id, Date.now(), { lat: 39.9, lng: 121.4 }, 'zh');
    app.services.device.lifecycle.refreshAll();
    await eventually(() => expect(distance()).not.toBe(far));
  });

  it('include changes that happen while the database is being read', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, 'old');
    world.say(cat, ann, 'to be deleted');
    await eventually(() => expect(before.im.totalUnread).toBe(2));
    await before.im.connection.disconnect(false);

    const app = await world.startApp(ann, { phoneStorage });
    const stored = await app.im.conversations.getAll();
    let answer = (_items: typeof stored) => {};
    vi.spyOn(app.im.conversations, 'getAll').mockReturnValue(
      new Promise((resolve) => {
        answer = resolve;
      }),
    );
    const list = conversationsOf(app.services);
    const loading = list.load();
    await eventually(() => expect(app.im.conversations.getAll).toHaveBeenCalled());
    world.say(ben, ann, 'new');
    await app.im.conversations.deleteConversation(channelOf(cat));
    const unread = async () => (await app.im.conversations.getConversation(channelOf(ben)))?.unreadCount;
    await eventually(async () => expect(await unread()).toBe(2));
    answer(stored);
    await loading;
    expect(shown(list)).toEqual([[ben.uid, 'new', 2]]);
  });

  it('are shown with their names when the phone is offline', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, 'hello');
    await eventually(() => expect(before.im.totalUnread).toBe(1));
    await before.im.users.load([ben.uid]);
    await before.im.connection.disconnect(false);

    const app = await world.openApp(ann, { phoneStorage, offline: true });
    const list = await listOf(app);
    expect(shown(list)).toEqual([[ben.uid, 'hello', 1]]);
    expect(rowOf(list, ben)?.channel.channelName).toBe('本');
  });
});

it('a conversation fetches its group’s name again after the request has failed', async () => {
  const group = { id: 'group-1', name: '周末爬山', logo: '', members: [ann.uid, ben.uid] };
  world.backend.messenger.chats.groups.put(group);
  const app = await world.startApp(ann);
  const list = await listOf(app);
  await eventually(() => expect(list.isLoaded).toBe(true));
  const request = vi.spyOn(ImChannel, 'getInfo');
  app.network.fault = 'offline';
  world.backend.messenger.sendAs(ben.uid, group.id, { type: 11, text: { content: '几点出发' } });
  await eventually(() => expect(request).toHaveBeenCalled());
  await Promise.allSettled([request.mock.results[0]!.value]);
  app.network.repair();
  await eventually(() => expect(list.get(`2:${group.id}`)?.channel.channelName).toBe(group.name));
});

it('ConversationList reports a failure instead of an empty list if the first sync fails', async () => {
  world.say(ben, ann, 'hello');
  const sync = vi.spyOn(ImConversation, 'sync').mockResolvedValue(undefined);
  const app = await world.startApp(ann);
  const list = await listOf(app);
  await eventually(() => expect([list.isLoaded, list.hasFailed]).toEqual([false, true]));
  sync.mockRestore();
  await app.im.tryAgain();
  await eventually(() => expect([shown(list), list.hasFailed]).toEqual([[[ben.uid, 'hello', 1]], false]));
});

it('a conversation of notices shows the previous one when the newest is withdrawn', async () => {
  const app = await world.startApp(ann);
  const list = await listOf(app);
  const { notices } = world.backend;
  const notify = (comment: number) =>
    notices.send({ kind: 'reply', from: ben.id, to: ann.id, about: comment }, () => ({
      zh: `评论${comment}`,
      en: '',
    }));
  const replies = systemAccounts.forwards;
  notify(1);
  notify(2);
  await eventually(() => expect(shown(list)).toEqual([[replies, '评论2', 2]]));
  notices.withdraw({ kind: 'reply', from: ben.id, about: 2 });
  await eventually(() => expect(shown(list)).toEqual([[replies, '评论1', 1]]));
  notices.withdrawAll(ben.id);
  await eventually(() => expect(shown(list)).toEqual([]));
  expect(app.im.totalUnread).toBe(0);
});

describe('a deleted conversation', () => {
  it('stays deleted on all devices until a new message arrives', async () => {
    const app = await world.startApp(ann);
    const list = await listOf(app);
    world.say(ben, ann, 'first');
    await eventually(() => expect(shown(list)).toHaveLength(1));
    const deleting = list.delete(channelOf(ben));
    await eventually(() => expect(list.keys).toEqual([]));
    await deleting;
    world.backend.messenger.actions.clearUnread(ann.uid, ben.uid);
    await app.im.conversations.updateRedDot(channelOf(ben));
    expect([list.keys, app.im.totalUnread]).toEqual([[], 0]);
    expect(world.backend.messenger.history.conversations(ann.uid, new Map(), 10)).toEqual([]);

    world.say(ben, ann, 'second');
    await eventually(() => expect(shown(list)).toEqual([[ben.uid, 'second', 1]]));
    const { messages } = await app.im.messages.syncChannelMessages(channelOf(ben));
    expect(messages.map(({ body }) => (body as TextContent).text)).toEqual(['second']);
  });

  it('comes back without its draft when a new message arrives', async () => {
    const app = await world.startApp(ann);
    const list = await listOf(app);
    world.say(ben, ann, 'first');
    await eventually(() => expect(list.keys).toHaveLength(1));
    await app.im.channels.updateChannelExtra(channelOf(ben), { draftText: 'half a', draftQuote: 'quoted' });
    await list.delete(channelOf(ben));
    world.say(ben, ann, 'second');
    await eventually(() => expect(shown(list)).toEqual([[ben.uid, 'second', 1]]));
    expect(rowOf(list, ben)!.channel.extra).toBeNull();
  });

  it('comes back with messages that arrived while the phone was offline', async () => {
    const app = await world.startApp(ann);
    const list = await listOf(app);
    world.say(ben, ann, 'first');
    await eventually(() => expect(list.keys).toHaveLength(1));
    app.phone.network = ['none'];
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    const gateway = vi.spyOn(ImChannel, 'syncMsg').mockResolvedValue(undefined);
    await list.delete(channelOf(ben));
    expect(list.keys).toEqual([]);
    world.say(ben, ann, 'second');
    gateway.mockRestore();
    app.phone.network = ['wifi'];
    await eventually(() => expect(shown(list)[0]?.slice(0, 2)).toEqual([ben.uid, 'second']));
    expect(world.backend.messenger.history.conversations(ann.uid, new Map(), 10)).toHaveLength(1);
  });

  it('stays deleted if the app is killed before it is online again', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, 'first');
    await eventually(() => expect(before.im.totalUnread).toBe(1));
    await before.im.connection.disconnect(false);
    const offline = await world.openApp(ann, { phoneStorage, offline: true });
    void (await listOf(offline)).delete(channelOf(ben));
    await eventually(() => expect(offline.im.totalUnread).toBe(0));

    const app = await world.startApp(ann, { phoneStorage });
    const list = await listOf(app);
    await eventually(() => expect(list.isLoaded).toBe(true));
    expect([list.keys, app.im.totalUnread]).toEqual([[], 0]);
    expect(world.backend.messenger.history.conversations(ann.uid, new Map(), 10)).toEqual([]);
  });
});

describe('a conversation with a deleted account', () => {
  it('is hidden from the list but kept on the phone and the server', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, 'goodbye');
    world.say(cat, ann, 'hello');
    await eventually(() => expect(before.im.totalUnread).toBe(2));
    await before.im.connection.disconnect(false);
    world.backend.users.patch(ben.id, { deletedAt: Date.now() });

    const app = await world.startApp(ann, { phoneStorage });
    const list = await listOf(app);
    await eventually(() => expect(shown(list)).toEqual([[cat.uid, 'hello', 1]]));
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    expect(list.hasHiddenDeletedAccounts).toBe(true);
    expect((await app.im.messages.syncChannelMessages(channelOf(ben))).messages).toHaveLength(1);
    expect(world.backend.messenger.history.conversations(ann.uid, new Map(), 10)).toHaveLength(2);
  });

  it('comes back with its history when the other user writes again', async () => {
    const app = await world.startApp(ann);
    const list = await listOf(app);
    world.say(ben, ann, 'see you in a minute');
    await eventually(() => expect(list.keys).toHaveLength(1));
    peopleOf(app.services).merge({ imUid: ben.uid, isDeleted: true });
    await eventually(() => expect(list.keys).toEqual([]));
    world.say(ben, ann, 'back again');
    await eventually(() => expect(shown(list)).toEqual([[ben.uid, 'back again', 1]]));
    expect((await app.im.messages.syncChannelMessages(channelOf(ben))).messages).toHaveLength(2);
  });
});

it('a hidden conversation is marked as read, and appears again with its next message', async () => {
  const app = await world.startApp(ann);
  const list = await listOf(app);
  world.say(ben, ann, 'first');
  await eventually(() => expect(list.keys).toHaveLength(1));
  await list.hide(rowOf(list, ben)!);
  expect(list.keys).toEqual([]);
  await eventually(() => expect(app.im.totalUnread).toBe(0));
  world.say(ben, ann, 'second');
  await eventually(() => expect(shown(list)).toEqual([[ben.uid, 'second', 1]]));
  await app.im.mutations.delete(rowOf(list, ben)!.lastMessage!);
  await eventually(() => expect(shown(list)).toEqual([[ben.uid, 'first', 1]]));
  // A message arrives while the row is still sliding out.
  const leaving = rowOf(list, ben)!;
  world.say(ben, ann, 'third');
  const isUnread = () => expect(shown(list)).toEqual([[ben.uid, 'third', 2]]);
  await eventually(isUnread);
  await list.hide(leaving);
  isUnread();
});

it('ConversationList shows no conversations of the previous account after another login', async () => {
  const app = await world.startApp(ann);
  const list = await listOf(app);
  world.say(ben, ann, 'for Ann');
  await eventually(() => expect(list.keys).toHaveLength(1));
  await app.services.currentUser.logout({ isAccountDeleted: true });
  await app.logIn(ben);
  world.say(ann, ben, 'for Ben');
  const next = await listOf(app);
  await eventually(() => expect(shown(next)).toEqual([[ann.uid, 'for Ben', 1]]));
});
