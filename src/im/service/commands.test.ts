import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { cachedReply } from '@/api/client/cachedReply';
import { ImConversation, ImMessage } from '@/api/client/im';
import { User } from '@/api/client/user';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { Wechat } from '@/api/schema/gen/pay/v1/pay_pb';
import { ChannelType, type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { TextContent } from '@/im/contents';
import { purchasesOf } from '@/paid/Purchases';
import { peopleOf } from '@/people/People';
import { banners } from '@/ui_kit/feedback/banners';
import { follow } from '../../../backend/people/follow';
import {
  AppWorld,
  chatWith,
  eventually,
  type Person,
  PhoneStorage,
  resetNavigator,
  type TestApp,
  waitForUnwantedEffects,
} from './testWorld';

let world: AppWorld;
let ann: Person;
let ben: Person;

vi.setConfig({ testTimeout: 30_000 });

beforeEach(async () => {
  resetNavigator();
  world = await AppWorld.start();
  ann = world.person('安');
  ben = world.person('本');
});
afterEach(async () => {
  banners.dismiss('fresher');
  vi.restoreAllMocks();
  await world.end();
});

/** Sends a text message to Ann, and returns its id. */
const say = (from: Person, text: string) => String(world.say(from, ann, text).message!.id);
/** Sends a command to Ann's phone. */
const command = (cmd: CmdType, param = {}) => world.backend.messenger.command(ann.id, cmd, param);

/** The moderators confirm that Ann's profile picture shows her face. */
function approveFace(): void {
  const { users, reviews } = world.backend;
  users.patch(ann.id, { checkedAvatar: users.get(ann.id)!.profile.avatar });
  reviews.decide('face', ann.id, true);
}

/** Opens a fake chat page, which stores the messages that it gets. */
function openChat({ im }: TestApp, partner: Person) {
  const messages = new Map<string, MessageRecord>();
  const put = (message: MessageRecord) => messages.set(message.clientMsgNo, message);
  const chat = {
    oldest: () => [...messages.values()][0],
    onNewMessages: (arrived: readonly MessageRecord[]) => arrived.forEach(put),
    onMessageRefreshed: put,
    onMessageDeleted: (clientMsgNo: string) => messages.delete(clientMsgNo),
    onHistoryCleared: () => messages.clear(),
  };
  im.openChats.add(chatWith(partner), chat);
  return chat;
}

describe('an open chat', () => {
  let app: TestApp;
  let chat: ReturnType<typeof openChat>;

  beforeEach(async () => {
    app = await world.startApp(ann);
    chat = openChat(app, ben);
  });

  const sendHi = () => app.im.messages.sendMessage(TextContent.create({ text: 'hi' }), chatWith(ben));

  it('shows whether a message was sent and read', async () => {
    await sendHi();
    await eventually(() => expect(chat.oldest()?.status).toBe(MessageStatus.sent));
    world.backend.messenger.actions.markRead(ben.uid, ann.uid, chat.oldest()!.messageId);
    await eventually(() => expect(chat.oldest()?.extra.readed).toBe(true));
  });

  it('receives no messages of other chats', async () => {
    const other = openChat(app, world.person());
    await sendHi();
    await eventually(() => expect(chat.oldest()).toBeDefined());
    expect(other.oldest()).toBeUndefined();
  });

  it('shows that a received message was recalled', async () => {
    const id = say(ben, 'oops');
    await eventually(() => expect(chat.oldest()?.messageId).toBe(id));
    world.backend.messenger.actions.revoke(ben.uid, ann.uid, id);
    await eventually(() => expect(chat.oldest()?.extra.revoke).toBe(true));
  });

  it('removes a message that the user deletes on another device', async () => {
    const id = say(ben, 'hello');
    await eventually(() => expect(chat.oldest()?.messageId).toBe(id));
    world.backend.messenger.actions.deleteMessages(ann.uid, ben.uid, [id]);
    await eventually(() => expect(chat.oldest()).toBeUndefined());
    expect((await app.im.conversations.getAll())[0]?.lastMessage).toBeUndefined();
  });
});

it('the cached photo of a snap (a view-once photo) is deleted when the snap is opened', async () => {
  const app = await world.startApp(ann);
  const removed: string[] = [];
  app.services.device.mediaCache.remove = async (key) => void removed.push(key);
  const { messenger } = world.backend;
  const content = { type: 17, flame: { url: 'https://media.quon.test/flame/20260514/snap.jpg' } };
  const { message } = messenger.sendAs(ben.uid, ann.uid, content);
  await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
  messenger.actions.openSnap(ann.uid, ben.uid, String(message!.id));
  await eventually(() => expect(removed).toEqual(['chat/flame/20260514/snap.jpg']));
});

it('recalling a photo deletes the cached file, but recalling a reply to the photo doesn’t', async () => {
  const app = await world.startApp(ann);
  const removed: string[] = [];
  app.services.device.mediaCache.remove = async (key) => void removed.push(key);
  const { messenger } = world.backend;
  const photo = { type: 13, image: { url: 'https://media.quon.test/image/20260514/lake.jpg' } };
  const { message: shown } = messenger.sendAs(ann.uid, ben.uid, photo);
  const { message: reply } = messenger.sendAs(ben.uid, ann.uid, {
    type: 11,
    text: { content: 'wher is that' },
    reply: { message_id: String(shown!.id), message_seq: 1, from_uid: ann.uid, payload: photo },
  });
  const last = async () => (await app.im.conversations.getAll())[0]?.lastMessage;
  await eventually(async () => expect((await last())?.body.reply?.payload).toMatchObject({ type: 13 }));
  messenger.actions.revoke(ben.uid, ann.uid, String(reply!.id));
  await eventually(async () => expect((await last())?.extra.revoke).toBe(true));
  expect(removed).toEqual([]);
  messenger.actions.revoke(ann.uid, ben.uid, String(shown!.id));
  await eventually(() => expect(removed).toEqual(['chat/image/20260514/lake.jpg']));
});

it('the app immediately shows who starts or stops following the user', async () => {
  const { services } = await world.startApp(ann);
  const people = peopleOf(services);
  const userId = ben.id;
  people.merge({ userId, nickname: '本', isFollower: false });
  const isFollower = () => ({
    byUserId: people.get(userId).isFollower,
    byImUid: people.getByImUid(ben.uid).isFollower,
  });
  command(CmdType.SyncFollow, { imUid: ben.uid });
  await eventually(() => expect(isFollower()).toEqual({ byUserId: true, byImUid: true }));
  command(CmdType.SyncUnFollow, { imUid: ben.uid });
  await eventually(() => expect(isFollower()).toEqual({ byUserId: false, byImUid: false }));
});

it('reading a chat on another device clears the chat’s unread count and notifications', async () => {
  const app = await world.startApp(ann);
  Object.assign(app.services.device.lifecycle, { state: 'hidden' });
  say(ben, 'one');
  say(ben, 'two');
  await eventually(() => expect(app.im.totalUnread).toBe(2));
  await eventually(() => expect(app.notifications).not.toEqual([]));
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
  const delayClearUnread: Interceptor = (next) => async (call) => {
    if (call.method.name !== 'ClearUnread') return next(call);
    onClearUnread();
    await clearing;
    return next(call);
  };
  const app = await world.startApp(ann, { interceptors: [delayClearUnread] });
  Object.assign(app.services.device.lifecycle, { state: 'hidden' });
  const onCommand = vi.fn();
  app.im.events.command.add('test', onCommand);
  const counts = () => ({ unread: app.im.totalUnread, notifications: app.notifications.length });
  say(ben, 'one');
  await eventually(() => expect(counts()).toEqual({ unread: 1, notifications: 1 }));

  const reading = app.im.markRead(chatWith(ben), 1);
  await eventually(() => expect(counts()).toEqual({ unread: 0, notifications: 0 }));
  await eventually(() => expect(onClearUnread).toHaveBeenCalled());
  say(ben, 'two');
  await eventually(() => expect(counts()).toEqual({ unread: 1, notifications: 1 }));
  sendClearing();
  await reading;

  // The server notifies all of the user's devices that the chat was read, including this one.
  const report = expect.objectContaining({ cmd: 'UnreadClear' });
  await eventually(() => expect(onCommand).toHaveBeenCalledWith(report));
  await waitForUnwantedEffects();
  expect(counts()).toEqual({ unread: 1, notifications: 1 });
});

it('a user becomes verified when the moderators approve the user’s profile picture', async () => {
  const { services } = await world.startApp(ann);
  approveFace();
  await eventually(async () =>
    expect(await cachedReply(User.getProfile)).toMatchObject({ isVerified: true }),
  );
  expect(services.currentUser.profile.isVerified).toBe(true);
});

it('a newly paid membership immediately appears in the user’s profile', async () => {
  const { services } = await world.startApp(ann);
  world.backend.memberships.extend(ann.id, 1, 1, 'month');
  command(CmdType.PayMember);
  await eventually(async () => expect(await cachedReply(User.getProfile)).toMatchObject({ vipLevel: 1 }));
  expect(services.currentUser.membership.vipLevel).toBe(1);
});

describe('when the phone has missed commands from the server, the app', () => {
  it('executes the missed commands even if the first request for them fails', async () => {
    const failingCalls = new Set(['SyncCmd', 'SyncExtra']);
    const failOnce: Interceptor = (next) => async (call) => {
      if (!failingCalls.delete(call.method.name)) return next(call);
      throw new ConnectError('no network', Code.Unavailable);
    };
    const { im } = await world.startApp(ann, { interceptors: [failOnce] });
    const { message } = world.say(ben, ann, 'oops');
    await eventually(() => expect(im.totalUnread).toBe(1));
    await im.connection.disconnect();
    world.backend.messenger.actions.revoke(ben.uid, ann.uid, String(message!.id));
    await im.ensureStarted();
    await eventually(async () =>
      expect((await im.conversations.getAll())[0]!.lastMessage!.extra.revoke).toBe(true),
    );
  });

  it('loads the profiles of all new followers with a single request', async () => {
    const phoneStorage = new PhoneStorage();
    const first = await world.startApp(ann, { phoneStorage });
    await eventually(() => expect(first.im.syncCount).toBe(1));
    await first.im.connection.disconnect();
    const fans = Array.from({ length: 9 }, () => world.person('粉丝'));
    for (const fan of fans) follow(world.backend, fan.id, ann.id);
    const requests: string[] = [];
    const recordRequests: Interceptor = (next) => (call) => {
      requests.push(call.method.name);
      return next(call);
    };
    const { services } = await world.startApp(ann, { phoneStorage, interceptors: [recordRequests] });
    const people = peopleOf(services);
    await eventually(() => expect(fans.every(({ uid }) => people.getByImUid(uid).isFollower)).toBe(true));
    expect(requests.filter((name) => name === 'GetMetaByImUids')).toHaveLength(1);
  });

  it('shows no notifications about recalled messages at the first login on a new phone', async () => {
    const { message } = world.say(ben, ann, 'oops');
    world.backend.messenger.actions.revoke(ben.uid, ann.uid, String(message!.id));
    const { im, services, notifications } = await world.openApp(ann);
    Object.assign(services.device.lifecycle, { state: 'hidden' });
    await im.ensureStarted();
    await eventually(() => expect(im.syncCount).toBe(1));
    await eventually(() => expect(services.store.getInt(`${ann.id}_sync_cmd_version`)).toBeGreaterThan(0));
    expect(notifications).toEqual([]);
    expect((await im.conversations.getAll())[0]!.lastMessage!.extra.revoke).toBe(true);
  });

  it('skips the commands on a new phone, and loads the current profile and purchases instead', async () => {
    const { im, services } = await world.openApp(ann);
    const { store, currentUser } = services;
    world.backend.memberships.extend(ann.id, 1, 1, 'month');
    command(CmdType.PayMember);
    const { orderNum: number } = await world.call(Wechat, ann).appPay({ productIdentity: 'quon_coin_1' });
    const order = { way: 'wechat', product: 'quon_coin_1', number, at: Date.now() };
    await store.setString(currentUser.unsentKey('open_order'), JSON.stringify([order]));
    world.backend.orders.confirmPayment(number);
    await im.ensureStarted();
    await eventually(() => expect(currentUser.isVip).toBe(true));
    await eventually(() => expect(purchasesOf(services).lastPaidOrder.get()).toMatchObject(order));
  });

  it('ignores an approval of a profile picture that the user has since replaced', async () => {
    const { im, services } = await world.startApp(ann);
    const { store, currentUser } = services;
    const version = () => store.getInt(`${ann.id}_sync_cmd_version`);
    await eventually(() => expect(version()).not.toBe(0));
    approveFace();
    await eventually(() => expect(currentUser.profile.isVerified).toBe(true));
    world.backend.users.patchProfile(ann.id, { avatar: 'another' });
    await im.connection.disconnect();
    await im.ensureStarted();
    await eventually(() => expect(version()).toBeGreaterThan(0));
    await eventually(() => expect(currentUser.profile.isVerified).toBe(false));
  });

  it('executes each command only once', async () => {
    const phoneStorage = new PhoneStorage();
    // Ann's previous phone has already executed this command.
    command(CmdType.NewVisitor);
    const fetchCommands = vi.spyOn(ImMessage, 'syncCmd');
    const first = await world.startApp(ann, { phoneStorage });
    await eventually(() => expect(first.im.syncCount).toBe(1));
    // A new phone skips all commands until the server has no more of them.
    await eventually(async () => expect((await fetchCommands.mock.results.at(-1)?.value)?.list).toEqual([]));
    command(CmdType.NewVisitor);
    await eventually(() => expect(first.im.visits.count).toBe(1));
    await first.im.connection.disconnect();

    const second = await world.startApp(ann, { phoneStorage });
    command(CmdType.NewVisitor);
    await eventually(() => expect(second.im.visits.count).toBe(2));
  });
});

it('the count of new profile visitors starts at 0 when another user logs in', async () => {
  const { im, services, logIn } = await world.startApp(ann);
  await eventually(() => expect(im.syncCount).toBe(1));
  command(CmdType.NewVisitor);
  await eventually(() => expect(im.visits.count).toBe(1));
  await services.currentUser.logout({ isAccountDeleted: true });
  await logIn(ben);
  expect(im.visits.count).toBe(0);
  await im.ensureStarted();
  await eventually(() => expect(im.syncCount).toBe(2));
  world.backend.messenger.command(ben.id, CmdType.NewVisitor);
  await eventually(() => expect(im.visits.count).toBe(1));
});

it('a banner about a new user isn’t replaced when a new place is announced', async () => {
  const { im } = await world.startApp(ann);
  const onCommand = vi.fn();
  im.events.command.add('test', onCommand);
  command(CmdType.NewUser, { id: 5, avatar: '', nickname: '林' });
  command(CmdType.NewClub, { quonId: 6, logo: '', name: '湖边' });
  const title = () => (banners.fresher?.content as { props: { title: string } } | undefined)?.props.title;
  await eventually(() => expect(onCommand).toHaveBeenCalledWith(expect.objectContaining({ cmd: 'NewClub' })));
  await eventually(() => expect(title()).toBe('林'));
});

it('a banned user is logged out and sees the reason for the ban', async () => {
  const { services } = await world.startApp(ann);
  const logout = vi.spyOn(services.currentUser, 'logout');
  command(CmdType.Block, { reason: '骚扰' });
  await eventually(() => expect(logout).toHaveBeenCalledWith({ message: '由于骚扰，您的账号已被封禁' }));
});
