import type { Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { conversationsOf } from '@/messages/conversations/ConversationList';
import { blockListOf } from '@/people/BlockList';
import { peopleOf } from '@/people/People';
import { banners } from '@/ui_kit/feedback/banners';
import { AppWorld, eventually, type Person, PhoneStorage, type TestApp } from './testWorld';

let world: AppWorld;
let ann: Person;
let ben: Person;
let app: TestApp;

vi.setConfig({ testTimeout: 30_000 });

beforeEach(async () => {
  const load = async () => ({ default: () => null });
  navigator.pages.register([
    { name: '/', load },
    { name: '/convo_convo_person', load },
    { name: '/convo_message_admin', load },
  ]);
  await navigator.replaceAll('/');
  world = await AppWorld.start();
  ann = world.person('安');
  ben = world.person('本');
  app = await world.startApp(ann);
});
afterEach(async () => {
  banners.dismiss('message');
  await world.end();
});

type Shown = { name: string; preview: { props: { text: string } }; onTap(): void };
const banner = () => (banners.message?.content as { props: Shown } | undefined)?.props;
const setAppState = (state: string) => Object.assign(app.services.device.lifecycle, { state });
/** Waits until all messages were counted, and had time to be announced. */
async function settled(unread: number) {
  await eventually(() => expect(app.im.totalUnread).toBe(unread));
  await new Promise((resolve) => setTimeout(resolve, 50));
}

it('a banner shows the sender’s alias and the text, and a tap replaces the open chat by the sender’s', async () => {
  world.backend.relations.setRemark(ann.id, ben.id, '房东');
  navigator.openPage('/convo_convo_person', { channelID: 'quon-9' });
  world.say(ben, ann, '[微笑] 在吗？');
  await eventually(() => expect(banner()?.preview.props.text).toBe('[微笑] 在吗？'));
  world.say(ben, ann, 'second');
  await settled(2);
  expect(banner()?.name).toBe('房东');
  expect(banner()?.preview.props.text).toBe('[微笑] 在吗？');
  banner()!.onTap();
  expect(banners.message).toBeUndefined();
  expect(navigator.openLayers.map(({ props }) => props.channelID)).toEqual([undefined, ben.uid]);
});

it('the banner for the first message of a group shows the group’s name', async () => {
  const group = { id: 'group-1', name: '周末爬山', logo: '', members: [ann.uid, ben.uid] };
  world.backend.messenger.chats.groups.put(group);
  world.backend.messenger.sendAs(ben.uid, group.id, { type: 11, text: { content: '几点出发' } });
  await eventually(() => expect(banner()?.name).toBe(group.name));
});

it('group messages of blocked users are not announced, neither live nor after a reconnect', async () => {
  const carl = world.person('卡尔');
  const members = [ann.uid, ben.uid, carl.uid];
  world.backend.messenger.chats.groups.put({ id: 'group-1', name: '周末爬山', logo: '', members });
  world.backend.relations.blocks.add(ann.id, ben.id);
  const write = ({ uid }: Person, content: string) =>
    world.backend.messenger.sendAs(uid, 'group-1', { type: 11, text: { content } });
  write(ben, 'here');
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(banner()).toBeUndefined();
  await app.im.connection.disconnect(false);
  write(carl, 'from Carl');
  write(ben, 'and there');
  // Not `app.im`: the block list observes the syncs of `services.im`.
  await app.services.im.ensureStarted();
  await eventually(() => expect(banner()?.preview.props.text).toBe('from Carl'));
  await settled(1);
  await eventually(() => expect(blockListOf(app.services).includes(ben.uid)).toBe(true));
});

it('after a restart, a banner appears without waiting for the conversation sync', async () => {
  const phoneStorage = new PhoneStorage();
  const first = await world.startApp(ann, { phoneStorage });
  await eventually(() => expect(first.im.syncCount).toBe(1));
  await first.im.connection.disconnect(false);
  const neverSync: Interceptor = (next) => (call) =>
    call.method.name === 'Sync' ? new Promise(() => {}) : next(call);
  await world.startApp(ann, { phoneStorage, interceptors: [neverSync] });
  world.say(ben, ann, 'hi');
  await eventually(() => expect(banner()?.preview.props.text).toBe('hi'));
});

it('in the background, a message causes a notification instead of a banner, and a tap opens its chat', async () => {
  setAppState('hidden');
  world.say(ben, ann, '晚上见[1003]');
  await eventually(() => expect(app.notifications).toHaveLength(1));
  expect(app.notifications[0]).toMatchObject({ title: '本', body: '晚上见[微笑]' });
  expect(banner()).toBeUndefined();
  app.services.links.onRootOpened();
  app.services.links.handleNotificationTap(app.notifications[0]!.payload);
  expect(navigator.top?.props).toMatchObject({ channelID: ben.uid });

  world.backend.messenger.sendSystemMessage('QUON_ADMIN', ann.id, { zh: '欢迎', en: 'Welcome' });
  await eventually(() => expect(app.notifications).toHaveLength(2));
  expect(app.notifications[1]).toMatchObject({ title: 'Quon通知', body: '欢迎' });
  app.services.links.handleNotificationTap(app.notifications[1]!.payload);
  expect(navigator.currentRouteName).toBe('/convo_message_admin');
});

it('a recall removes the banner or replaces the notification of its message, but is not announced in teen mode', async () => {
  const recall = ({ message }: ReturnType<typeof world.say>) =>
    world.backend.messenger.actions.revoke(ben.uid, ann.uid, String(message!.id));
  const slip = world.say(ben, ann, 'a slip');
  await eventually(() => expect(banner()).toBeDefined());
  recall(slip);
  await vi.waitFor(() => expect(banner()).toBeUndefined(), 2500);
  setAppState('hidden');
  const oops = world.say(ben, ann, 'oops');
  await eventually(() => expect(app.notifications).toHaveLength(1));
  recall(oops);
  await eventually(() => expect(app.notifications).toHaveLength(2));
  expect(app.notifications[1]).toMatchObject({
    id: app.notifications[0]!.id,
    title: '本',
    body: '[消息已撤回]',
  });

  await app.services.store.setBool('teenage_mode', true);
  const again = world.say(ben, ann, 'oops again');
  const chat = { channelId: ben.uid, channelType: 1 };
  const newest = async () => (await app.im.conversations.getConversation(chat))?.lastMessage;
  await eventually(async () => expect(await newest()).toMatchObject({ body: { text: 'oops again' } }));
  recall(again);
  await eventually(async () => expect(await newest()).toMatchObject({ extra: { revoke: true } }));
  await settled(0);
  expect(app.notifications).toHaveLength(2);
});

it('notifications are removed when their message is recalled or their chat is read or deleted', async () => {
  const carl = world.person('卡尔');
  setAppState('hidden');
  const notify = async (person: Person) => {
    const { length } = app.notifications;
    const { message } = world.say(person, ann, 'hello');
    await eventually(() => expect(app.notifications).toHaveLength(length + 1));
    return String(message!.id);
  };
  const [, oops] = [await notify(ben), await notify(carl), await notify(carl), await notify(ben)];
  setAppState('resumed');
  await app.im.markRead({ channelId: ben.uid, channelType: 1 });
  expect(app.notifications).toMatchObject([{ title: '卡尔' }, { title: '卡尔' }]);
  world.backend.messenger.actions.revoke(carl.uid, ann.uid, oops);
  await eventually(() => expect(app.notifications).toHaveLength(1));
  await conversationsOf(app.services).delete({ channelId: carl.uid, channelType: 1 });
  expect(app.notifications).toEqual([]);
});

it('a recall by a blocked user causes no notification', async () => {
  const { message } = world.say(ben, ann, 'you will hear from me');
  await eventually(() => expect(app.im.totalUnread).toBe(1));
  await app.im.users.load([ben.uid]);
  const people = peopleOf(app.services);
  await people.block(people.getByImUid(ben.uid).userId);
  setAppState('hidden');
  world.backend.messenger.actions.revoke(ben.uid, ann.uid, String(message!.id));
  await settled(0);
  expect(app.notifications).toEqual([]);
});

const openChat = () => {
  const onNewMessages = () => {};
  app.im.openChats.add({ channelId: ben.uid, channelType: 1 }, { onNewMessages } as never);
};

it('a message for an open chat causes a notification while the app is in the background', async () => {
  openChat();
  setAppState('hidden');
  world.say(ben, ann, 'are you there?');
  await eventually(() => expect(app.notifications).toMatchObject([{ body: 'are you there?' }]));
});

const mute = async () => {
  // The server doesn't know that the chat is muted, so an outstanding sync would change it back.
  await eventually(() => expect(app.im.syncCount).toBeGreaterThan(0));
  await app.im.channels.saveChannel({ channelId: ben.uid, channelType: 1, mute: true });
};

it.each<[string, () => unknown, unread: number]>([
  ['the chat is open', openChat, 1],
  ['the chat is muted', mute, 0],
  ['the chat is muted and the app is in the background', () => mute().then(() => setAppState('hidden')), 0],
  ['teen mode locks the chats', () => app.services.store.setBool('teenage_mode', true), 0],
  ['the splash ad is visible', () => Object.assign(app.services, { root: { showsSplashAd: true } }), 1],
])('nothing is announced while %s', async (_, prepare, unread) => {
  await prepare();
  const onNewMessages = vi.fn();
  app.im.events.newMessages.add('test', onNewMessages);
  world.say(ben, ann, 'hello');
  await eventually(() => expect(onNewMessages).toHaveBeenCalled());
  await settled(unread);
  expect(banner()).toBeUndefined();
  expect(app.notifications).toEqual([]);
});

it('the user’s own messages from another device and those of the customer service are not announced', async () => {
  const onNewMessages = vi.fn();
  app.im.events.newMessages.add('test', onNewMessages);
  world.say(ann, ben, 'from elsewhere');
  await eventually(() => expect(onNewMessages).toHaveBeenCalledTimes(1));
  world.backend.messenger.sendSystemMessage('quon-30', ann.id, { zh: '您好', en: 'Hello' });
  await settled(1);
  expect(banner()).toBeUndefined();
});

describe('after a phone was offline in the background', () => {
  const loseNetwork = async () => {
    setAppState('hidden');
    app.im.onAppPaused({ keepConnection: true });
    app.phone.network = ['none'];
    await eventually(() => expect(app.im.networkOffline).toBe(true));
  };

  it('only the newest message from a chat that isn’t muted is announced', async () => {
    const carl = world.person('卡尔');
    await mute();
    await loseNetwork();
    for (let count = 1; count <= 20; count++) world.say(carl, ann, `are you there? ${count}`);
    world.say(ben, ann, 'muted');
    app.phone.network = ['wifi'];
    await eventually(() => expect(app.notifications).toMatchObject([{ body: 'are you there? 20' }]));
  });

  it('notifications no longer show the text of messages that were recalled or deleted meanwhile', async () => {
    const { notices, messenger } = world.backend;
    setAppState('hidden');
    const first = world.say(ben, ann, 'oops');
    await eventually(() => expect(app.notifications).toHaveLength(1));
    const second = world.say(ben, ann, 'oops again');
    await eventually(() => expect(app.notifications).toHaveLength(2));
    notices.send({ kind: 'reply', from: ben.id, to: ann.id, about: 7 }, (name) => ({
      zh: `${name} 回复了你：oops`,
      en: '',
    }));
    await eventually(() => expect(app.notifications).toHaveLength(3));
    await loseNetwork();
    for (const { message } of [first, second])
      messenger.actions.revoke(ben.uid, ann.uid, String(message!.id));
    notices.withdraw({ kind: 'reply', from: ben.id, about: 7 });
    app.phone.network = ['wifi'];
    // A notification replaces an earlier one with the same id.
    const shown = () => [...new Map(app.notifications.map(({ id, body }) => [id, body])).values()];
    await eventually(() => expect(shown()).toEqual(['[消息已撤回]']));
  });
});
