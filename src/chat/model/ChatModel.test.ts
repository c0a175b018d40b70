import { describe, expect, it, vi } from 'vitest';
import { FeedPost } from '@/api/client/feed';
import { navigator } from '@/app/navigation/Navigator';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { MessageStatus } from '@/im/client/store/records';
import { systemAccounts } from '@/im/client/systemAccounts';
import { SharePostContent } from '@/im/contents';
import { refusalText } from '@/im/service/refusalText';
import { eventually } from '@/im/service/testWorld';
import { blockListOf } from '@/people/BlockList';
import { banners } from '@/ui_kit/feedback/banners';
import { overlay } from '@/ui_kit/feedback/overlay';
import { voicePlayerOf } from '../voice/VoicePlayer';
import { ChatModel } from './ChatModel';
import { ChatPartner } from './ChatPartner';
import { groupChat, personChat, supportChat } from './chatKinds';
import { ann, ben, openChat, send, startWorldForEachTest, textsOf, world } from './testChat';

startWorldForEachTest();

it('a chat sends and receives messages, and shows which were read', async () => {
  const app = await world.startApp(ann);
  const chat = openChat(app);
  await eventually(() => expect(chat.title).toBe('本'));
  await send(chat, ' hello ');
  expect(chat.composer.input.text).toBe('');
  expect(textsOf(chat)).toEqual(['hello']);
  await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
  const { messageId } = chat.messages.newest!;
  world.backend.messenger.actions.markRead(ben.uid, ann.uid, messageId);
  await eventually(() => expect(chat.messages.newest?.extra.readed).toBe(true));

  const { message } = world.say(ben, ann, 'hi');
  await eventually(() => expect(textsOf(chat)).toEqual(['hello', 'hi']));
  const { log } = world.backend.messenger.chats;
  await eventually(() => expect(log.stateOf(message!.id)?.read).toBe(true));
  expect(app.im.totalUnread).toBe(0);
});

describe('a chat explains that a message was refused because', () => {
  /** Waits until the server has refused the newest message, and returns the key of the explanation. */
  const newestRefusal = async ({ messages, partner }: ChatModel) => {
    const { sending, sent } = MessageStatus;
    await eventually(() => expect([sending, sent]).not.toContain(messages.newest?.status));
    return refusalText(messages.newest!, partner?.person);
  };

  it('the receiver has blocked the user', async () => {
    const chat = openChat(await world.startApp(ann));
    world.backend.relations.blocks.add(ben.id, ann.id);
    await send(chat, 'hello');
    expect(await newestRefusal(chat)).toBe('messageRejected');
    expect(textsOf(chat)).toEqual(['hello']);
  });

  it('the receiver accepts only one message from strangers', async () => {
    const chat = openChat(await world.startApp(ann));
    const { privacy } = world.backend.users.get(ben.id)!;
    world.backend.users.patch(ben.id, { privacy: { ...privacy, onlyOneMsgFromStranger: true } });
    await send(chat, 'one');
    await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
    await send(chat, 'two');
    expect(await newestRefusal(chat)).toBe('messageLimit');
    expect(textsOf(chat)).toEqual(['one', 'two']);
  });

  it("the receiver's account was deleted", async () => {
    const chat = openChat(await world.startApp(ann));
    world.backend.users.patch(ben.id, { deletedAt: Date.now() });
    await chat.partner!.refresh();
    await send(chat, 'still there?');
    expect(await newestRefusal(chat)).toBe('userUnavailable');
  });

  it('the shared post was deleted', async () => {
    const chat = openChat(await world.startApp(ann));
    await chat.composer.sendContent(SharePostContent.create({ id: 404 }));
    expect(await newestRefusal(chat)).toBe('sharedGone');
  });
});

it('a chat shows the safety tip until its page has been opened once', async () => {
  const app = await world.startApp(ann);
  world.say(ben, ann, 'hi');
  const wasTipShown = () => app.services.store.getBool(`safety_tip_showed_${ben.uid}`);
  const prepared = new ChatModel(app.services, personChat, { channelId: ben.uid, leave() {} });
  prepared.prepare();
  await eventually(() => expect(prepared.showsSafetyTip).toBe(true));
  await prepared.history.loadMore();
  prepared.close();
  expect(wasTipShown()).toBe(false);
  const chat = openChat(app);
  await eventually(() => expect(wasTipShown()).toBe(true));
  expect(chat.showsSafetyTip).toBe(true);
  expect(openChat(app).showsSafetyTip).toBe(false);
});

it('a voice message stops playing when it is recalled', async () => {
  const app = await world.startApp(ann);
  const chat = openChat(app);
  const { message } = world.say(ben, ann, 'a message that plays');
  await eventually(() => expect(textsOf(chat)).toHaveLength(1));
  const player = voicePlayerOf(app.services);
  player.playing = chat.messages.newest!.clientMsgNo;
  world.backend.messenger.actions.revoke(ben.uid, ann.uid, String(message!.id));
  await eventually(() => expect(player.playing).toBeUndefined());
});

it('a group chat collapses the messages from blocked people', async () => {
  const { groups } = world.backend.messenger.chats;
  groups.put({ id: 'group-1', name: '周末爬山', logo: '', members: [ann.uid, ben.uid] });
  const toGroup = (text: string) =>
    world.backend.messenger.sendAs(ben.uid, 'group-1', { type: 11, text: { content: text } });
  toGroup('first');
  const app = await world.startApp(ann);
  await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
  const chat = openChat(app, 'group-1', groupChat);
  await eventually(() => expect(textsOf(chat)).toEqual(['first']));
  toGroup('second');
  await eventually(() => expect(textsOf(chat)).toEqual(['first', 'second']));
  await send(chat, 'third');
  await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));

  const areFolded = () => chat.messages.all.map(chat.authors.isFolded);
  expect(areFolded()).toEqual([false, false, false]);
  world.backend.relations.blocks.add(ann.id, ben.id);
  await blockListOf(app.services).refresh();
  await eventually(() => expect(areFolded()).toEqual([true, true, false]));
  chat.authors.unfold(chat.messages.all[0]!);
  expect(areFolded()).toEqual([false, true, false]);
});

it('the support bot answers each question once, even after connection failures', async () => {
  const app = await world.startApp(ann);
  const chat = openChat(app, systemAccounts.support, supportChat);
  app.phone.network = ['none'];
  await eventually(() => expect(app.im.networkOffline).toBe(true));
  await send(chat, '忘了密码');
  const gateway = vi.spyOn(world.backend.support, 'answer');
  app.phone.network = ['wifi'];
  await eventually(() => expect(textsOf(chat)).toEqual(['忘了密码', expect.stringContaining('短信验证码')]));
  expect(gateway).toHaveBeenCalledTimes(1);

  // Messages have their own connection, which may work while API calls still fail.
  app.network.fault = 'offline';
  await send(chat, '怎么注销');
  await eventually(() => expect(chat.messages.newest?.status).toBe(MessageStatus.sent));
  app.network.repair();
  await mutationQueueOf(app.services).flush();
  await eventually(() => expect(textsOf(chat).at(-1)).toContain('注销后无法恢复'));

  app.network.fault = 'replies lost';
  await send(chat, '忘了密码');
  await eventually(() => expect(textsOf(chat).at(-1)).toContain('短信验证码'));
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
  await eventually(() => expect(textsOf(chat)).toEqual(['here']));
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(banners.message).toBeUndefined();
  chat.readReceipts.onPageShown(false);
  world.say(ben, ann, 'there');
  await eventually(() => expect(banners.message).toBeDefined());
  chat.readReceipts.onPageShown(true);
  await eventually(() => expect(banners.message).toBeUndefined());
});

it('an open chat scrolls to new messages after a tap on a banner', async () => {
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

it('a chat that was opened offline loads when the network returns', async () => {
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

it('a chat hides a shared post that was deleted, as soon as the server can be reached', async () => {
  const app = await world.startApp(ann);
  const chat = openChat(app);
  const deletedPost = 404;
  const network = new EventTarget();
  vi.stubGlobal('window', network);
  app.network.fault = 'offline';
  const isShown = () => postStoreOf(app.services).isAvailable(deletedPost);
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

it('a chat closes if the partner is banned, but not because of cached data', async () => {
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
