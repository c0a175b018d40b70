import { create } from '@bufbuild/protobuf';
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { FeedPost } from '@/api/client/feed';
import { ImChannel, ImMessage, ImUser } from '@/api/client/im';
import { User } from '@/api/client/user';
import { PrepareImageExchangeReplySchema } from '@/api/schema/gen/im/v1/im_pb';
import { AlbumPermission, type BanInfoItem, BanInfoItemSchema } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { MessageStatus } from '@/im/client/store/records';
import { systemAccounts } from '@/im/client/systemAccounts';
import {
  AlbumApplyContent,
  ExchangeContent,
  ImageContent,
  type MessageContent,
  SharePostContent,
  TextContent,
} from '@/im/contents';
import { AlbumAnswer } from '@/im/contents/AlbumAnswer';
import { refusalText } from '@/im/service/refusalText';
import { AppWorld, eventually, type Person, PhoneStorage, type TestApp } from '@/im/service/testWorld';
import { blockListOf } from '@/people/BlockList';
import { peopleOf } from '@/people/People';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import { banners } from '@/ui_kit/feedback/banners';
import { overlay } from '@/ui_kit/feedback/overlay';
import { failedPrecondition } from '../../../backend/gateway/errors';
import { choosePhotoToSwap } from '../input/chatFunctions';
import { voicePlayerOf } from '../voice/VoicePlayer';
import { ChatModel } from './ChatModel';
import { ChatPartner } from './ChatPartner';
import { type ChatKind, groupChat, personChat, supportChat } from './chatKinds';

vi.mock('../input/chatFunctions', { spy: true });

let world: AppWorld;
let ann: Person;
let ben: Person;

vi.setConfig({ testTimeout: 30_000 });

beforeEach(async () => {
  world = await AppWorld.start();
  ann = world.person('安');
  ben = world.person('本');
  world.backend.users.patch(ben.id, { phone: '13900000000', password: 'x:x' });
});
afterEach(async () => {
  for (const layer of navigator.openLayers) navigator.close(layer);
  banners.dismiss('message');
  vi.restoreAllMocks();
  await world.end();
});

/** Opens a chat as its page does. */
function openChat(
  { services }: TestApp,
  channelId = ben.uid,
  kind: ChatKind = personChat,
  clientMsgNo?: string,
) {
  const options = { channelId, clientMsgNo, leave: vi.fn() };
  const { controller: chat, end } = openController(() => new ChatModel(services, kind, options));
  chat.readReceipts.onPageShown(true);
  return Object.assign(chat, { leave: options.leave, end });
}

const say = ({ composer }: ChatModel, text: string) => {
  composer.draft.reset(text);
  return composer.sendText();
};
const textOf = (body: MessageContent) => ('text' in body ? body.text : `${body.type}`);
const shown = ({ messages }: ChatModel) =>
  messages.blocks.flatMap(({ clientMsgNos }) =>
    clientMsgNos.map((clientMsgNo) => messages.get(clientMsgNo)!),
  );
/** Opens the chat again, and returns all its texts. */
const history = async (app: TestApp) => {
  const chat = openChat(app);
  await eventually(() => expect(chat.history.noMore).toBe(true));
  return texts(chat);
};
const texts = (chat: ChatModel) => shown(chat).map(({ body }) => textOf(body));

describe('a chat between two people', () => {
  it('sends and receives messages, and shows which were read', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.title).toBe('本'));
    await say(chat, ' hello ');
    expect(chat.composer.draft.text).toBe('');
    expect(texts(chat)).toEqual(['hello']);
    await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
    const { messageId } = chat.messages.newest!;
    world.backend.messenger.actions.markRead(ben.uid, ann.uid, messageId);
    await eventually(() => expect(chat.messages.newest?.extra.readed).toBe(true));

    const { message } = world.say(ben, ann, 'hi');
    await eventually(() => expect(texts(chat)).toEqual(['hello', 'hi']));
    const { log } = world.backend.messenger.chats;
    await eventually(() => expect(log.stateOf(message!.id)?.read).toBe(true));
    expect(app.im.totalUnread).toBe(0);
  });

  it('marks messages as read only while the user can see them', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.partner?.info).toBeDefined());
    const isRead = (id: number) => world.backend.messenger.chats.log.stateOf(id)?.read ?? false;
    const hide: [string, (isShown: boolean) => void][] = [
      ['scrolled up', (isShown) => chat.readReceipts.onScrolled(isShown)],
      ['under another page', (isShown) => chat.readReceipts.onPageShown(isShown)],
      ['in the background', (isShown) => app.enterState(isShown ? 'resumed' : 'hidden')],
    ];
    for (const [where, show] of hide) {
      show(false);
      const id = world.say(ben, ann, where).message!.id;
      await eventually(() => expect(texts(chat)).toContain(where));
      await eventually(() => expect(app.im.totalUnread).toBe(1));
      expect(isRead(id)).toBe(false);
      show(true);
      await eventually(() => expect(isRead(id)).toBe(true));
      await eventually(() => expect(app.im.totalUnread).toBe(0));
    }
    // The chat is closed while another page still covers it.
    chat.readReceipts.onPageShown(false);
    world.say(ben, ann, 'and now?');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    chat.end();
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(app.im.totalUnread).toBe(1);
  });

  it('leaves messages unread that are hidden until the user is verified', async () => {
    const { privacy } = world.backend.users.get(ben.id)!;
    world.backend.users.patch(ben.id, { privacy: { ...privacy, onlyAcceptVerifiedUserMsg: true } });
    const { id } = world.say(ben, ann, 'hi').message!;
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect([texts(chat), chat.partner?.wantsVerification]).toEqual([['hi'], true]));
    const isRead = () => world.backend.messenger.chats.log.stateOf(id)?.read ?? false;
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(isRead()).toBe(false);
    app.services.currentUser.changeProfile({ isVerified: true });
    await eventually(() => expect(isRead()).toBe(true));
  });

  it('sends no read receipt if the user hides them, not even to a followed person', async () => {
    const { memberships, relations, messenger } = world.backend;
    memberships.extend(ann.id, 1, 1, '');
    relations.follows.add(ann.id, ben.id);
    const app = await world.startApp(ann);
    const mutationQueue = mutationQueueOf(app.services);
    await app.services.currentUser.refreshMemberInfo();
    switchesOf(app.services).turn('disableReadReceiptForStranger', true);
    await mutationQueue.flush();
    const chat = openChat(app);
    const { id } = world.say(ben, ann, 'hi').message!;
    await eventually(() => expect(chat.messages.newest?.extra.readed).toBe(true));
    await mutationQueue.flush();
    expect(messenger.chats.log.stateOf(id)?.read ?? false).toBe(false);
  });

  it('sends no read receipt right after the start of the app if the user hides them', async () => {
    const { memberships, relations, messenger, users } = world.backend;
    memberships.extend(ann.id, 1, 1, '');
    relations.follows.add(ann.id, ben.id);
    const { privacy } = users.get(ann.id)!;
    users.patch(ann.id, { privacy: { ...privacy, disableReadReceiptForStranger: true } });
    const { id } = world.say(ben, ann, 'hi').message!;
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.messages.newest?.extra.readed).toBe(true));
    await switchesOf(app.services).refresh();
    await mutationQueueOf(app.services).flush();
    expect(messenger.chats.log.stateOf(id)?.read ?? false).toBe(false);
  });

  it('counts new messages from others while the user is scrolled up', async () => {
    const chat = openChat(await world.startApp(ann));
    await eventually(() => expect(chat.history.noMore).toBe(true));
    chat.readReceipts.onScrolled(false);
    for (const text of ['one', 'two']) world.say(ben, ann, text);
    await eventually(() => expect(chat.readReceipts.newBelowCount).toBe(2));
    await say(chat, 'mine');
    expect(chat.readReceipts.newBelowCount).toBe(2);
    chat.readReceipts.onScrolled(true);
    expect(chat.readReceipts.newBelowCount).toBe(0);
  });

  it('keeps newer messages unread when it opens at an older message', async () => {
    const app = await world.startApp(ann);
    const before = openChat(app);
    world.say(ben, ann, 'long ago');
    await eventually(() => expect(before.messages.newest?.extra.readed).toBe(true));
    const { clientMsgNo } = before.messages.newest!;
    before.end();
    world.say(ben, ann, 'one');
    const { id } = world.say(ben, ann, 'two').message!;
    await eventually(() => expect(app.im.totalUnread).toBe(2));
    const isRead = () => world.backend.messenger.chats.log.stateOf(id)?.read ?? false;

    const chat = openChat(app, ben.uid, personChat, clientMsgNo);
    await eventually(() => expect(chat.readReceipts.newBelowCount).toBe(2));
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(isRead()).toBe(false);
    chat.readReceipts.onScrolled(true);
    await eventually(() => expect(isRead()).toBe(true));
  });

  it('removes the quote from the input when the quoted message is recalled or deleted', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    const { message } = world.say(ben, ann, 'sorry');
    await eventually(() => expect(texts(chat)).toEqual(['sorry']));
    chat.composer.quoteMessage(chat.messages.newest!);
    expect(chat.composer.quote?.line).toBe('sorry');
    world.backend.messenger.actions.revoke(ben.uid, ann.uid, String(message!.id));
    await eventually(() => expect(chat.composer.quote).toBeUndefined());

    world.say(ben, ann, 'really');
    await eventually(() => expect(texts(chat)).toContain('really'));
    chat.composer.quoteMessage(chat.messages.newest!);
    await app.im.messages.deleteWithClientMsgNo(chat.messages.newest!.clientMsgNo);
    await eventually(() => expect(chat.composer.quote).toBeUndefined());
  });

  it('can resend a message that failed because the user had blocked the receiver', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    const people = peopleOf(app.services);
    const status = () => chat.messages.newest?.status;
    await eventually(() => expect(chat.partner?.person.imUid).toBe(ben.uid));
    await people.block(ben.id);
    await say(chat, 'still there?');
    await eventually(() => expect(status()).toBe(MessageStatus.refusedByReceiver));
    await people.unblock(ben.id);
    await eventually(() => expect(status()).toBe(MessageStatus.failed));
    await app.im.messages.resend(chat.messages.newest!);
    await eventually(() => expect(status()).toBe(MessageStatus.sent));
  });

  it('shows why the server has refused a message', async () => {
    const chat = openChat(await world.startApp(ann));
    const ownStatus = () => chat.messages.newest?.status;
    world.backend.relations.blocks.add(ben.id, ann.id);
    await say(chat, 'blocked');
    await eventually(() => expect(ownStatus()).toBe(MessageStatus.refusedByReceiver));
    world.backend.relations.blocks.remove(ben.id, ann.id);
    const { privacy } = world.backend.users.get(ben.id)!;
    world.backend.users.patch(ben.id, { privacy: { ...privacy, onlyOneMsgFromStranger: true } });
    await say(chat, 'one');
    await eventually(() => expect(ownStatus()).toBe(MessageStatus.sent));
    await say(chat, 'two');
    await eventually(() => expect(ownStatus()).toBe(MessageStatus.strangerLimitReached));
    expect(texts(chat)).toEqual(['blocked', 'one', 'two']);

    // Now the receiver's account is deleted.
    world.backend.users.patch(ben.id, { deletedAt: Date.now() });
    await chat.partner!.refresh();
    await say(chat, 'still there?');
    await eventually(() => expect(ownStatus()).toBe(MessageStatus.refusedByReceiver));
    expect(refusalText(chat.messages.newest!, chat.partner!.person)).toBe('userUnavailable');
    await chat.composer.sendContent(SharePostContent.create({ id: 404 }));
    await eventually(() => expect(ownStatus()).toBe(MessageStatus.againstRules));
    expect(refusalText(chat.messages.newest!)).toBe('sharedGone');
  });

  it('shows the safety tip until the chat has really been opened once', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'hi');
    const isWarned = () => app.services.store.getBool(`safety_tip_showed_${ben.uid}`);
    const prepared = new ChatModel(app.services, personChat, { channelId: ben.uid, leave() {} });
    prepared.prepare();
    await eventually(() => expect(prepared.showsSafetyTip).toBe(true));
    await prepared.history.loadMore();
    prepared.close();
    expect(isWarned()).toBe(false);
    const chat = openChat(app);
    await eventually(() => expect(isWarned()).toBe(true));
    expect(chat.showsSafetyTip).toBe(true);
    expect(openChat(app).showsSafetyTip).toBe(false);
  });

  it('recalls a message only if the server agrees', async () => {
    const chat = openChat(await world.startApp(ann));
    await say(chat, 'oops');
    await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
    const late = vi.spyOn(world.backend, 'now').mockReturnValue(Date.now() + 121_000);
    await chat.actions.recall(chat.messages.newest!);
    expect(chat.messages.newest?.extra.revoke).toBe(false);
    expect(overlay.toast?.text).toBe('发送超过2分钟的消息不能撤回');
    late.mockRestore();
    await chat.actions.recall(chat.messages.newest!);
    expect(chat.messages.newest?.extra.revoke).toBe(true);
  });

  it('stops a voice message when it is recalled', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    const { message } = world.say(ben, ann, 'stands for a voice');
    await eventually(() => expect(texts(chat)).toHaveLength(1));
    const player = voicePlayerOf(app.services);
    player.playing = chat.messages.newest!.clientMsgNo;
    world.backend.messenger.actions.revoke(ben.uid, ann.uid, String(message!.id));
    await eventually(() => expect(player.playing).toBeUndefined());
  });

  it('deletes a message for the user only if the server agrees', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    world.say(ben, ann, 'first');
    world.say(ben, ann, 'second');
    await eventually(() => expect(texts(chat)).toEqual(['first', 'second']));
    await eventually(() => expect(chat.authors.of(chat.messages.newest!).name).toBe('本'));
    const onServer = vi.spyOn(world.backend.messenger.actions, 'deleteMessages');
    onServer.mockImplementationOnce(() => {
      throw failedPrecondition('稍后再试', 'Try again later');
    });
    await chat.actions.delete(chat.messages.newest!);
    await eventually(() => expect(texts(chat)).toEqual(['first', 'second']));
    expect(overlay.toast?.text).toBe('稍后再试');
    // The menu was opened before the message had an id.
    await chat.actions.delete({ ...chat.messages.newest!, messageId: '' });
    await eventually(() => expect(texts(chat)).toEqual(['first']));
    expect(onServer).toHaveBeenCalledTimes(2);
    const again = openChat(app);
    await eventually(() => expect(texts(again)).toEqual(['first']));
  });
});

describe('the history of a chat', () => {
  it('loads completely and in order, page by page', async () => {
    for (let n = 1; n <= 250; n++) world.say(n % 2 ? ben : ann, n % 2 ? ann : ben, String(n));
    const app = await world.startApp(ann);
    await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
    const chat = openChat(app);
    await eventually(() => expect(texts(chat)).toHaveLength(20));
    while (!chat.history.noMore) await chat.history.loadMore();
    expect(texts(chat)).toEqual(Array.from({ length: 250 }, (_, n) => String(n + 1)));
  });

  it('loads the next page if the requested one has arrived in the meantime', async () => {
    for (let n = 1; n <= 250; n++) world.say(ben, ann, String(n));
    const app = await world.startApp(ann);
    await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
    const chat = openChat(app);
    await eventually(() => expect(texts(chat)).toHaveLength(20));
    const { messages } = app.im;
    const sync = messages.syncChannelMessages.bind(messages);
    vi.spyOn(messages, 'syncChannelMessages').mockImplementationOnce(async (...from) => {
      const page = await sync(...from);
      chat.messages.add(page.messages);
      return page;
    });
    await chat.history.loadMore();
    expect(texts(chat)).toHaveLength(60);
  });

  it('is cleared only if the server agrees, and keeps messages that arrive meanwhile', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    for (const text of ['one', 'two']) world.say(ben, ann, text);
    await eventually(() => expect(texts(chat)).toEqual(['one', 'two']));
    vi.spyOn(ImMessage, 'offset').mockResolvedValueOnce(false);
    await chat.actions.clearAll();
    expect(texts(chat)).toEqual(['one', 'two']);
    const clear = ImMessage.offset;
    vi.spyOn(ImMessage, 'offset').mockImplementationOnce(async (...upTo) => {
      world.say(ben, ann, 'meanwhile');
      await eventually(() => expect(texts(chat)).toHaveLength(3));
      return clear(...upTo);
    });
    await chat.actions.clearAll();
    expect(overlay.toast?.text).toBe('已清空');
    await eventually(() => expect(texts(chat)).toEqual(['meanwhile']));
    expect(await history(app)).toEqual(['meanwhile']);
  });

  it('stays cleared on the phone while the server is unreachable', async () => {
    for (let n = 1; n <= 250; n++) world.say(ben, ann, String(n));
    const app = await world.startApp(ann);
    await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
    const chat = openChat(app);
    await eventually(() => expect(texts(chat)).toHaveLength(20));
    vi.spyOn(ImMessage, 'offset').mockRejectedValueOnce(new ConnectError('No answer', Code.Unavailable));
    await chat.actions.clearAll();
    await eventually(() => expect(chat.history.noMore).toBe(true));
    expect(texts(chat)).toEqual([]);
  });

  it('loads the messages that an open chat has missed in the background', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    world.say(ben, ann, '0');
    await eventually(() => expect(texts(chat)).toEqual(['0']));
    app.im.onAppPaused({ keepConnection: false });
    for (let n = 1; n <= 230; n++) world.say(ben, ann, String(n));
    app.im.onAppResumed();
    const all = Array.from({ length: 231 }, (_, n) => String(n));
    await eventually(() => expect(texts(chat)).toEqual(all));
  });

  it('loads missing messages once the connection works again', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, '0');
    await eventually(() => expect(before.im.totalUnread).toBe(1));
    await before.im.connection.disconnect(false);
    for (let n = 1; n <= 230; n++) world.say(ben, ann, String(n));

    // After a long absence, the server no longer knows what this phone has received.
    const { stores } = phoneStorage;
    const app = await world.startApp(ann, { phoneStorage: Object.assign(new PhoneStorage(), { stores }) });
    await eventually(() => expect(app.im.totalUnread).toBe(231));
    const syncMsg = vi.spyOn(ImChannel, 'syncMsg').mockResolvedValue(undefined);
    const chat = openChat(app);
    while (!chat.history.noMore) await chat.history.loadMore();
    expect(texts(chat).slice(0, 2)).toEqual(['0', '31']);
    syncMsg.mockRestore();
    const all = Array.from({ length: 231 }, (_, n) => String(n));
    await eventually(() => expect(texts(chat)).toEqual(all));
  });
});

describe('the chat input', () => {
  it('sends a text without waiting for the result of the ban check', async () => {
    const app = await world.startApp(ann);
    vi.spyOn(User, 'getBanInfoList').mockReturnValue(new Promise(() => {}));
    const chat = openChat(app);
    void say(chat, 'hello');
    await eventually(() => expect([texts(chat), chat.composer.draft.text]).toEqual([['hello'], '']));
    await eventually(() => expect(chat.messages.newest!.status).toBe(MessageStatus.sent));
    // The server itself refuses messages from banned users.
    world.backend.bans.set(ann.id, 'im', { reason: 'spam' });
    await say(chat, 'buy now');
    await eventually(() => expect(chat.messages.newest!.status).toBe(MessageStatus.againstRules));
  });

  it('sends a text once if the user leaves and reopens the chat during the ban check', async () => {
    const app = await world.startApp(ann);
    let answer = (_: BanInfoItem) => {};
    vi.spyOn(app.services.bans, 'checkImBan').mockReturnValue(new Promise((resolve) => (answer = resolve)));
    const first = openChat(app);
    // The user taps the button twice.
    const sent = [say(first, 'hello'), first.composer.sendText()];
    first.end();
    const chat = openChat(app);
    await eventually(() => expect([chat.history.noMore, chat.channel]).toEqual([true, expect.anything()]));
    answer(create(BanInfoItemSchema));
    await Promise.all(sent);
    expect([texts(chat), chat.composer.draft.text]).toEqual([['hello'], '']);
  });

  it('keeps a draft if the user leaves the chat before the database has opened', async () => {
    const info = await world.openApp(ann).then(() => ImUser.getConnInfoNew());
    let connect = () => {};
    vi.spyOn(ImUser, 'getConnInfoNew').mockReturnValueOnce(
      new Promise((resolve) => (connect = () => resolve(info))),
    );
    const app = await world.openApp(ann);
    void app.im.ensureStarted();
    const first = openChat(app);
    first.composer.draft.reset('half a sent');
    first.end();
    connect();
    await eventually(() => expect(app.im.isStoreOpen()).toBe(true));
    await eventually(async () => {
      const channel = await app.im.channels.getChannel({ channelId: ben.uid, channelType: 1 });
      expect(channel?.extra).toEqual({ draftText: 'half a sent' });
    });
  });

  it('sends texts from the first seconds after a login, even if the user leaves and the app is killed', async () => {
    const phoneStorage = new PhoneStorage();
    vi.spyOn(ImUser, 'getConnInfoNew').mockReturnValue(new Promise(() => {}));
    const app = await world.openApp(ann, { phoneStorage });
    void app.im.ensureStarted();
    const chat = openChat(app);
    const written = Array.from({ length: 10 }, (_, n) => `text ${n}`);
    for (const text of written) void say(chat, text);
    await eventually(() => expect(texts(chat)).toEqual(written));
    expect(app.im.isStoreOpen()).toBe(false);
    chat.end();

    vi.mocked(ImUser.getConnInfoNew).mockRestore();
    const next = openChat(await world.startApp(ann, { phoneStorage }));
    const sent = written.map((text, index) => [text, index + 1]);
    await eventually(() =>
      expect(shown(next).map(({ body, messageSeq }) => [textOf(body), messageSeq])).toEqual(sent),
    );
  });

  it('sends two texts as two messages, and returns both to the field if the database cannot store them', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    const { composer } = chat;
    await eventually(() => expect(chat.history.noMore).toBe(true));
    const writeInHaste = async () => {
      const sent = [say(chat, 'hello'), say(chat, 'are you there')];
      composer.draft.applyInput('half a sent', 11);
      await Promise.all(sent);
      return [texts(chat), composer.draft.text];
    };
    const sendMessage = vi.spyOn(app.im.messages, 'sendMessage').mockRejectedValue(new Error('damaged'));
    expect(await writeInHaste()).toEqual([[], 'hello\nare you there\nhalf a sent']);
    sendMessage.mockRestore();
    composer.draft.reset();
    expect(await writeInHaste()).toEqual([['hello', 'are you there'], 'half a sent']);
  });

  it('sends a text that was written offline when the network returns', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    world.say(ben, ann, 'hello');
    await eventually(() => expect(before.im.totalUnread).toBe(1));
    await before.im.connection.disconnect(false);

    const app = await world.openApp(ann, { phoneStorage, offline: true });
    await app.im.ensureStarted();
    const chat = openChat(app);
    await eventually(() => expect(texts(chat)).toEqual(['hello']));
    await say(chat, 'on my way');
    expect(chat.messages.newest?.status).toBe(MessageStatus.sending);
    app.phone.network = ['wifi'];
    await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
  });

  it('can resend a failed text', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    app.phone.network = ['none'];
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    await say(chat, 'lost');
    await app.im.messages.onSendFailed(chat.messages.newest!);
    expect(chat.messages.newest?.status).toBe(MessageStatus.failed);
    app.phone.network = ['wifi'];
    await eventually(() => expect(app.im.connection.isSessionReady()).toBe(true));
    const sent = chat.actions.resend(chat.messages.newest!);
    navigator.close(navigator.top, true);
    await sent;
    await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
  });

  it('shows an error if a photo cannot be stored, but not if the login ends before it is sent', async () => {
    const photo = ImageContent.create({ localPath: 'local:photo' });
    const app = await world.startApp(ann);
    const waiting = openChat(app);
    app.phone.network = ['none'];
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    const sent = waiting.composer.sendContent(photo);
    await eventually(() => expect(waiting.messages.newest?.status).toBe(MessageStatus.sending));
    await app.im.end();
    expect(await sent).toBe(true);
    expect(overlay.toast?.text).not.toBe(t('errorOccurred'));

    const chat = openChat(await world.openApp(ann, { offline: true }));
    expect(await chat.composer.sendContent(photo)).toBe(false);
    expect(overlay.toast?.text).toBe(t('errorOccurred'));
  });

  it('saves the draft when the app is hidden', async () => {
    const app = await world.startApp(ann);
    for (const [uid, kind] of Object.entries({
      [ben.uid]: personChat,
      [systemAccounts.support]: supportChat,
    })) {
      const chat = openChat(app, uid, kind);
      await eventually(() => expect(chat.history.noMore).toBe(true));
      chat.composer.draft.reset('half a sent');
      app.enterState('hidden');
      const later = openChat(app, uid, kind);
      await eventually(() => expect(later.composer.draft.text).toBe('half a sent'));
    }
  });

  it('deletes a draft that only consists of spaces', async () => {
    const app = await world.startApp(ann);
    const { composer } = openChat(app);
    const draftAfter = async (text: string) => {
      composer.draft.reset(text);
      await composer.chatDraft.save();
      return (await app.im.channels.getChannel({ channelId: ben.uid, channelType: 1 }))?.extra?.draftText;
    };
    expect([await draftAfter('half '), await draftAfter(' ')]).toEqual(['half ', undefined]);
  });

  it('saves the draft when the login ends', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.channel).toBeDefined());
    chat.composer.draft.reset('half a sent');
    await app.im.end();
    const phoneStorage = new PhoneStorage();
    phoneStorage.tables = app.tables;
    const later = openChat(await world.startApp(ann, { phoneStorage }));
    await eventually(() => expect(later.composer.draft.text).toBe('half a sent'));
  });

  it('puts the stored draft before text that was typed while it was loading', async () => {
    const phoneStorage = new PhoneStorage();
    const before = await world.startApp(ann, { phoneStorage });
    const channel = { channelId: ben.uid, channelType: 1 };
    await before.im.channels.saveChannel({
      ...channel,
      extra: { draftText: 'half a sent', draftQuote: '1' },
    });
    const app = await world.openApp(ann, { phoneStorage });
    let find = () => {};
    vi.spyOn(app.im.messages, 'getWithClientMsgNo').mockReturnValue(
      new Promise((resolve) => {
        find = () => resolve(undefined);
      }),
    );
    const chat = openChat(app);
    chat.composer.draft.startComposing();
    chat.composer.draft.applyInput('ence', 4);
    await eventually(() => expect(chat.channel).toBeDefined());
    expect(chat.composer.draft.text).toBe('ence');
    // The app is hidden before the quoted message has loaded.
    await chat.saveDraft();
    find();
    chat.composer.draft.endComposing('ence', 4);
    await eventually(() => expect(chat.composer.draft.text).toBe('half a sentence'));
    await eventually(async () => {
      const stored = await app.im.channels.getChannel(channel);
      expect(stored?.extra).toEqual({ draftText: 'half a sentence' });
    });
  });

  it('keeps the stored draft, its quote and new text if the user leaves before the draft has loaded', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'question');
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    const channel = { channelId: ben.uid, channelType: 1 };
    const { lastClientMsgNo: draftQuote } = (await app.im.conversations.getConversation(channel))!;
    await app.im.channels.saveChannel({ ...channel, extra: { draftText: 'half a sent', draftQuote } });
    const never = new Promise<undefined>(() => {});
    const getChannel = vi.spyOn(app.im.channels, 'getChannel').mockReturnValueOnce(never);
    vi.spyOn(app.im.messages, 'getWithClientMsgNo').mockReturnValueOnce(never);
    const chat = openChat(app);
    chat.composer.draft.reset('ence');
    await eventually(() => expect(getChannel).toHaveBeenCalled());
    chat.end();
    await eventually(async () =>
      expect((await app.im.channels.getChannel(channel))?.extra).toEqual({
        draftText: 'half a sentence',
        draftQuote,
      }),
    );
  });

  it('restores the quote of a draft, even if it is too old for the first page', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'question');
    const first = openChat(app);
    await eventually(() => expect(first.messages.newest).toBeDefined());
    first.composer.draft.reset('half a sent');
    first.composer.quoteMessage(first.messages.newest!);
    first.end();
    // Newer messages push the quoted one off the first page.
    for (let count = 1; count <= 30; count++) world.say(ben, ann, `more ${count}`);
    await eventually(() => expect(app.im.totalUnread).toBeGreaterThanOrEqual(30));
    const chat = openChat(app);
    await eventually(() => expect(chat.composer.quote?.line).toBe('question'));
    chat.composer.clearQuote();
    chat.end();
    const later = openChat(app);
    await eventually(() => expect(later.composer.draft.text).toBe('half a sent'));
    expect(later.composer.quote).toBeUndefined();
  });

  it('returns the text and its quote to the field if the user is banned', async () => {
    const app = await world.startApp(ann);
    const first = openChat(app);
    first.composer.draft.reset('half a sent');
    first.end();
    const chat = openChat(app);
    await eventually(() => expect(chat.composer.draft.text).toBe('half a sent'));

    world.say(ben, ann, 'question');
    await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
    chat.composer.quoteMessage(chat.messages.newest!);
    const ban = create(BanInfoItemSchema, { isBan: true, reason: 'spam' });
    vi.spyOn(app.services.bans, 'checkImBan').mockResolvedValueOnce(ban);
    await chat.composer.sendText();
    expect(navigator.top?.props.message).toContain('spam');
    expect(chat.composer.draft.text).toBe('half a sent');
    // The name may still be loading.
    await eventually(() => expect(chat.composer.quote).toEqual({ title: '本', line: 'question' }));

    await chat.composer.sendText();
    expect(chat.composer.quote).toBeUndefined();
    expect(chat.messages.newest?.body.reply).toMatchObject({ payload: { text: 'question' } });
    chat.end();
    await eventually(async () => {
      const stored = await app.im.channels.getChannel({ channelId: ben.uid, channelType: 1 });
      expect(stored?.extra).toBeNull();
    });
  });
});

it('a group chat shows old and new messages, and collapses those from blocked people', async () => {
  const { groups } = world.backend.messenger.chats;
  groups.put({ id: 'group-1', name: '周末爬山', logo: '', members: [ann.uid, ben.uid] });
  const toGroup = (text: string) =>
    world.backend.messenger.sendAs(ben.uid, 'group-1', { type: 11, text: { content: text } });
  toGroup('first');
  const app = await world.startApp(ann);
  await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
  const chat = openChat(app, 'group-1', groupChat);
  await eventually(() => expect(texts(chat)).toEqual(['first']));
  toGroup('second');
  await eventually(() => expect(texts(chat)).toEqual(['first', 'second']));
  await say(chat, 'third');
  await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));

  const areFolded = () => shown(chat).map(chat.authors.isFolded);
  expect(areFolded()).toEqual([false, false, false]);
  world.backend.relations.blocks.add(ann.id, ben.id);
  await blockListOf(app.services).refresh();
  await eventually(() => expect(areFolded()).toEqual([true, true, false]));
  chat.authors.unfold(shown(chat)[0]!);
  expect(areFolded()).toEqual([false, true, false]);
});

it('the support bot answers each question once, also after connection failures', async () => {
  const app = await world.startApp(ann);
  const chat = openChat(app, systemAccounts.support, supportChat);
  app.phone.network = ['none'];
  await eventually(() => expect(app.im.networkOffline).toBe(true));
  await say(chat, '忘了密码');
  const gateway = vi.spyOn(world.backend.support, 'answer');
  app.phone.network = ['wifi'];
  await eventually(() => expect(texts(chat)).toEqual(['忘了密码', expect.stringContaining('短信验证码')]));
  expect(gateway).toHaveBeenCalledTimes(1);

  // Messages have their own connection, which may work while API calls still fail.
  app.network.fault = 'offline';
  await say(chat, '怎么注销');
  await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
  app.network.repair();
  await mutationQueueOf(app.services).flush();
  await eventually(() => expect(texts(chat).at(-1)).toContain('注销后无法恢复'));

  app.network.fault = 'replies lost';
  await say(chat, '忘了密码');
  await eventually(() => expect(texts(chat).at(-1)).toContain('短信验证码'));
  app.network.repair();
  await mutationQueueOf(app.services).flush();
  expect(gateway).toHaveBeenCalledTimes(3);
});

it('customer service can take over a chat from the support bot, and hand it back', async () => {
  const { users, support } = world.backend;
  const { id } = users.create(Date.now(), { id: 30, profileComplete: true });
  const { takeOver } = openChat(await world.startApp({ ...ann, id, uid: systemAccounts.support }));
  await eventually(() => expect(takeOver?.action).toBe('人工接管'));
  for (const isOn of [true, false]) {
    const toggled = takeOver!.toggle();
    navigator.close(navigator.top, true);
    await toggled;
    expect(support.isTakenOver(ben.id)).toBe(isOn);
  }
});

it('a message banner disappears when its own chat opens', async () => {
  const app = await world.startApp(ann);
  world.say(ben, ann, 'hi');
  await eventually(() => expect(banners.message).toBeDefined());
  openChat(app, 'quon-9');
  expect(banners.message).toBeDefined();
  openChat(app);
  expect(banners.message).toBeUndefined();
});

it('a message banner appears while another page covers the chat, until the user returns', async () => {
  const app = await world.startApp(ann);
  const chat = openChat(app);
  world.say(ben, ann, 'here');
  await eventually(() => expect(texts(chat)).toEqual(['here']));
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(banners.message).toBeUndefined();
  chat.readReceipts.onPageShown(false);
  world.say(ben, ann, 'there');
  await eventually(() => expect(banners.message).toBeDefined());
  chat.readReceipts.onPageShown(true);
  await eventually(() => expect(banners.message).toBeUndefined());
});

it('an open chat scrolls to new messages after a tap on a banner, but not when the user just goes back', async () => {
  const chat = openChat(await world.startApp(ann));
  const showNewest = vi.fn();
  chat.scroller = { showNewest, showMessage() {} };
  chat.readReceipts.onScrolled(false);
  chat.readReceipts.onPageShown(false);
  world.say(ben, ann, 'new');
  await eventually(() => expect(chat.readReceipts.newBelowCount).toBe(1));
  chat.readReceipts.onPageShown(true);
  expect(showNewest).not.toHaveBeenCalled();
  chat.readReceipts.onPageShown(false);
  chat.onReopen();
  chat.readReceipts.onPageShown(true);
  expect(showNewest).toHaveBeenCalledOnce();
  // A system notification leads to the chat while no page covers it.
  chat.onReopen();
  expect(showNewest).toHaveBeenCalledTimes(2);
});

it('granting album access first loads the user id of the other person', async () => {
  vi.spyOn(User, 'getMetaByImUids').mockResolvedValue(undefined);
  const late = vi.fn().mockRejectedValueOnce(new ConnectError('No answer', Code.DeadlineExceeded));
  const slow: Interceptor = (next) => async (call) => {
    if (call.method.name === 'GetInfo') await late();
    return next(call);
  };
  const chat = openChat(await world.startApp(ann, { interceptors: [slow] }));
  const request = { type: AlbumApplyContent.type, albumApply: { status: AlbumAnswer.none } };
  world.backend.messenger.sendAs(ben.uid, ann.uid, request);
  await eventually(() => expect([chat.messages.all.length, late.mock.calls.length]).toEqual([1, 1]));
  expect(chat.partner!.userId).toBe(0);
  await chat.requests.agreeToAlbumRequest(chat.messages.newest!);
  const { list } = await world.call(AlbumPermission, ann).getAllowedUserList({});
  expect(list).toMatchObject([{ userId: ben.id }]);
});

it('a chat that was opened offline loads its messages and partner when the network returns', async () => {
  const network = new EventTarget();
  vi.stubGlobal('window', network);
  const app = await world.startApp(ann);
  app.network.fault = 'offline';
  const chat = openChat(app);
  await new Promise((resolve) => setTimeout(resolve, 3500));
  expect([chat.history.noMore, chat.partner!.info]).toEqual([false, undefined]);
  await chat.partner!.report();
  expect([navigator.top, overlay.toast?.text]).toEqual([undefined, t('serviceUnavailable')]);
  app.network.repair();
  network.dispatchEvent(new Event('online'));
  await eventually(() => expect(chat.history.noMore).toBe(true));
  await eventually(() => expect(chat.partner!.info?.name).toBe('本'));
  vi.unstubAllGlobals();
});

it('a reply that was read offline shows its quoted message when the network returns', async () => {
  const network = new EventTarget();
  vi.stubGlobal('window', network);
  const first = world.say(ben, ann, 'who brings the tent?').message!;
  // More messages than the first sync returns.
  for (let n = 1; n <= 200; n++) world.say(ben, ann, String(n));
  const app = await world.startApp(ann);
  await eventually(() => expect(app.im.syncCount).toBe(1));
  const chat = openChat(app);
  await eventually(() => expect(texts(chat)).toHaveLength(20));
  app.network.fault = 'offline';
  const reply = { rootMid: '', messageId: `${first.id}`, messageSeq: 1, fromUid: ben.uid, fromName: '' };
  const answer = { ...TextContent.create({ text: 'I do' }), reply };
  await app.im.messages.sendMessage(answer, { channelId: ben.uid, channelType: 1 });
  await chat.history.fetchQuoted(chat.messages.newest!);
  expect(chat.messages.newest!.quoted).toBeUndefined();
  app.network.repair();
  network.dispatchEvent(new Event('online'));
  await eventually(() =>
    expect(chat.messages.newest!.quoted?.body).toMatchObject({ text: 'who brings the tent?' }),
  );
  vi.unstubAllGlobals();
});

it('a chat checks a shared post until the server answers, and hides it if it was deleted', async () => {
  const app = await world.startApp(ann);
  const chat = openChat(app);
  const deletedPost = 404;
  const network = new EventTarget();
  vi.stubGlobal('window', network);
  app.network.fault = 'offline';
  const isShown = () => postStoreOf(app.services).isShown(deletedPost);
  await chat.postRevalidator.revalidate(deletedPost);
  expect(isShown()).toBe(true);
  app.network.repair();
  const getDetail = vi.spyOn(FeedPost, 'getDetail');
  network.dispatchEvent(new Event('online'));
  await eventually(() => expect(isShown()).toBe(false));
  await chat.postRevalidator.revalidate(deletedPost);
  expect(getDetail).toHaveBeenCalledOnce();
  vi.unstubAllGlobals();
});

it('an open chat refreshes its partner when the app returns from the background', async () => {
  const app = await world.startApp(ann);
  const chat = openChat(app);
  await eventually(() => expect(chat.title).toBe('本'));
  app.enterState('hidden');
  const { profile } = world.backend.users.get(ben.id)!;
  world.backend.users.patch(ben.id, { profile: { ...profile, nickname: '小本' } });
  app.enterState('resumed');
  await eventually(() => expect(chat.title).toBe('小本'));
  // Returning several times while offline starts only one request.
  const getInfo = vi.spyOn(ImChannel, 'getInfo');
  app.network.fault = 'offline';
  for (const state of ['hidden', 'resumed', 'hidden', 'resumed'] as const) app.enterState(state);
  await eventually(() => expect(getInfo).toHaveBeenCalled());
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(getInfo).toHaveBeenCalledTimes(1);
});

it('a photo swap can be answered once, and again if sending the photo has failed', async () => {
  const app = await world.startApp(ann);
  const chat = openChat(app);
  app.phone.network = ['none'];
  void chat.composer.sendContent(ExchangeContent.create({ id: 'offer', localPath: 'local:photo' }));
  await eventually(() => expect(chat.messages.newest?.type).toBe(ExchangeContent.type));
  expect([chat.requests.hasAnsweredSwap('offer'), chat.requests.hasAnsweredSwap('other')]).toEqual([
    true,
    false,
  ]);
  chat.onMessageRefreshed({ ...chat.messages.newest!, status: MessageStatus.failed });
  expect(chat.requests.hasAnsweredSwap('offer')).toBe(false);
});

it('a photo swap sends nothing if the offer is recalled while the user picks a photo', async () => {
  const chat = openChat(await world.startApp(ann));
  const { message } = world.say(ben, ann, 'stands for an offer');
  await eventually(() => expect(texts(chat)).toHaveLength(1));
  const offer = chat.messages.newest!;
  const prepared = create(PrepareImageExchangeReplySchema, { exchangeId: 'offer', canSend: true });
  vi.spyOn(ImChannel, 'prepareImageExchange').mockResolvedValue(prepared);
  const photo = ExchangeContent.create({ id: 'offer', localPath: 'local:photo' });
  vi.mocked(choosePhotoToSwap).mockImplementation(async () => {
    world.backend.messenger.actions.revoke(ben.uid, ann.uid, String(message!.id));
    await eventually(() => expect(chat.messages.newest!.extra.revoke).toBe(true));
    return [photo];
  });
  await chat.requests.answerSwap(offer, ExchangeContent.create({ id: 'offer' }));
  expect([shown(chat).length, overlay.toast?.text]).toEqual([1, t('messageRecalled')]);
});

it('the title of a chat keeps the alias if the stored channel has lost it', async () => {
  const app = await world.startApp(ann);
  world.backend.relations.setRemark(ann.id, ben.id, '小本');
  const first = openChat(app);
  await eventually(() => expect(first.title).toBe('小本(本)'));
  first.end();
  await app.im.channels.saveChannel({ channelId: ben.uid, channelType: 1, channelRemark: '' });
  const chat = openChat(app);
  await chat.partner!.refresh();
  expect(chat.title).toBe('小本(本)');
});

it('a chat with a banned account closes after a notice, but not because of cached data', async () => {
  const app = await world.startApp(ann);
  world.backend.bans.set(ben.id, 'account', { reason: 'fraud' });
  const chat = openChat(app);
  await eventually(() => expect(navigator.top?.props.message).toContain('该用户已被封禁'));
  expect(chat.title.trim()).toBe('');
  navigator.close();
  await eventually(() => expect(chat.leave).toHaveBeenCalledWith());
  chat.end();

  // Offline, only cached data says that the account is banned. It may be active again.
  const getInfo = vi.spyOn(ChatPartner.prototype, 'refresh');
  app.network.fault = 'offline';
  const later = openChat(app);
  await eventually(() => expect(getInfo).toHaveBeenCalled());
  await expect(getInfo.mock.results[0]!.value).rejects.toThrow();
  expect([later.partner!.isFrozen, navigator.top]).toEqual([true, undefined]);
});
