/*
 * Runs whole chats in a started app against a test backend, and checks what the user would notice:
 * messages, banners, toasts, dialogs and scrolling. A test usually starts the app for `ann`, opens
 * a chat, changes something on the backend, the network or the page's visibility, and waits with
 * `eventually` until the chat has caught up. The order of these steps matters, because a fault or
 * a spy only affects what happens after it is set. Where something must not happen, the test first
 * waits for a sign that the chat has got far enough.
 */
import { describe, expect, it, vi } from 'vitest';
import { FeedPost } from '@/api/client/feed';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { MessageStatus } from '@/im/client/store/records';
import { blockListOf } from '@/people/BlockList';
import { eventually, waitForUnwantedEffects } from '@/test/testWorld';
import { banners } from '@/ui_kit/feedback/banners';
import { overlay } from '@/ui_kit/feedback/overlay';
import { voicePlayerOf } from '../voice/VoicePlayer';
import { ChatPartner } from './ChatPartner';
import { groupChat } from './chatKinds';
import {
  ann,
  ben,
  openChat,
  recallAsBen,
  receive,
  send,
  startWorldForEachTest,
  stubNetworkEvents,
  textsOf,
  untilNewestHasStatus,
  world,
} from './testChat';

// Called at the top level, because the tests in all groups below use `world`.
startWorldForEachTest();

describe('a chat', () => {
  it('sends a message, and shows when the partner has read it', async () => {
    const chat = openChat(await world.startApp(ann));
    await send(chat, ' hello ');
    expect(chat.composer.input.text).toBe('');
    expect(textsOf(chat)).toEqual(['hello']);
    // The message has no `messageId` while it is being sent, so the ID can only be read after
    // this.
    await untilNewestHasStatus(chat, MessageStatus.sent);
    const { messageId } = chat.messages.newest!;
    world.backend.messenger.actions.markRead(ben.uid, ann.uid, messageId);
    // An update stores a new record instead of changing the old one, so each attempt has to read
    // `newest` again.
    await eventually(() => expect(chat.messages.newest?.extra.readed).toBe(true));
  });

  it('marks an incoming message as read while the chat is open', async () => {
    const app = await world.startApp(ann);
    const { messageId } = await receive(openChat(app), 'hi');
    // The backend's log looks messages up by number, whereas the record holds the ID as a string.
    const { log } = world.backend.messenger.chats;
    await eventually(() => expect(log.stateOf(Number(messageId))?.read).toBe(true));
    expect(app.im.totalUnread).toBe(0);
  });

  it('hides a shared post that was deleted on the server', async () => {
    const reportOnline = stubNetworkEvents();
    const app = await world.startApp(ann);
    const chat = openChat(app);
    const deletedPost = 404;
    const isShown = () => postStoreOf(app.services).isAvailable(deletedPost);
    app.network.fault = 'offline';
    // A request that gets no answer says nothing about the post, so the post must stay visible.
    await chat.postRevalidator.revalidate(deletedPost);
    expect(isShown()).toBe(true);

    app.network.repair();
    // The spy still calls the real method. It is set after the offline attempt, so it counts the
    // retry after the reconnect, and shows that the last `revalidate` sends no second request.
    const getDetail = vi.spyOn(FeedPost, 'getDetail');
    reportOnline();
    await eventually(() => expect(isShown()).toBe(false));
    await chat.postRevalidator.revalidate(deletedPost);
    expect(getDetail).toHaveBeenCalledOnce();
  });

  it('closes with an error message if its data can’t be read, but not after the user has left it', async () => {
    const app = await world.startApp(ann);
    const reportError = vi.spyOn(app.services, 'reportError').mockReturnValue();
    vi.spyOn(app.im, 'markRead').mockRejectedValue(new Error('damaged'));
    const left = openChat(app);
    left.end();
    // `start` reports an error before it checks whether the chat was closed, and a toast would
    // follow without a pause. Once the report is seen, a missing toast is therefore conclusive.
    await eventually(() => expect(reportError).toHaveBeenCalledOnce());
    expect(overlay.toast).toBeUndefined();

    const chat = openChat(app);
    await eventually(() => expect(chat.closePage).toHaveBeenCalledOnce());
    // The toast is shown before the page is closed, so it needs no further waiting.
    expect(overlay.toast?.text).toContain('聊天数据出错');
  });

  it('stops playing a voice message when the sender recalls it', async () => {
    const app = await world.startApp(ann);
    const message = await receive(openChat(app), 'a message that plays');
    const player = voicePlayerOf(app.services);
    // No sound has to play: the chat compares this field with the recalled message, and stops the
    // player only if the message is loaded in this chat.
    player.playing = message.clientMsgNo;
    recallAsBen(message);
    await eventually(() => expect(player.playing).toBeUndefined());
  });

  it('collapses messages from blocked users in a group chat', async () => {
    const groupId = 'group-1';
    const { messenger, relations } = world.backend;
    messenger.chats.groups.put({ id: groupId, name: '周末爬山', logo: '', members: [ann.uid, ben.uid] });
    const app = await world.startApp(ann);
    const chat = openChat(app, groupId, groupChat);
    for (const text of ['first', 'second']) world.say(ben, { uid: groupId }, text);
    // Both messages must have arrived before `ann` sends hers, so that the order is certain and
    // `first` is the oldest.
    await eventually(() => expect(textsOf(chat)).toEqual(['first', 'second']));
    await send(chat, 'third');
    await untilNewestHasStatus(chat, MessageStatus.sent);
    const collapsed = () => chat.messages.all.filter(chat.authors.isCollapsed).map(({ body }) => body);
    expect(collapsed()).toEqual([]);

    // Blocks refer to people by `id`, whereas the messenger and its groups use `uid`. The app
    // doesn't know about the block until its list is refreshed.
    relations.blocks.add(ann.id, ben.id);
    await blockListOf(app.services).refresh();
    await eventually(() => expect(collapsed()).toMatchObject([{ text: 'first' }, { text: 'second' }]));
    // Expanding applies to a single message, so the other one from the same author stays
    // collapsed.
    chat.authors.expand(chat.messages.oldest!);
    expect(collapsed()).toMatchObject([{ text: 'second' }]);
  });
});

describe('a message banner', () => {
  it('disappears when the user opens the message’s chat', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'hi');
    await eventually(() => expect(banners.message).toBeDefined());
    const otherPerson = 'quon-9';
    openChat(app, otherPerson);
    // Opening a chat with somebody else must leave the banner alone.
    expect(banners.message).toBeDefined();
    openChat(app);
    expect(banners.message).toBeUndefined();
  });

  it('doesn’t appear while the message’s chat is visible', async () => {
    await receive(openChat(await world.startApp(ann)), 'hi');
    // `eventually` would pass at once here, since there is no banner at the start. A banner that
    // comes late is only noticed after a wait.
    await waitForUnwantedEffects();
    expect(banners.message).toBeUndefined();
  });

  it('appears if another page covers the message’s chat', async () => {
    const chat = openChat(await world.startApp(ann));
    chat.visibility.onPageShown(false);
    world.say(ben, ann, 'hi');
    await eventually(() => expect(banners.message).toBeDefined());
    chat.visibility.onPageShown(true);
    await eventually(() => expect(banners.message).toBeUndefined());
  });
});

describe('a scrolled-up chat with a new message below', () => {
  async function openScrolledUp() {
    const chat = openChat(await world.startApp(ann));
    const showNewest = vi.fn();
    // No list is rendered, so a stub takes its place and records requests to scroll to the newest
    // message.
    chat.scrolling.scroller = { showNewest, showMessage() {}, reportPosition() {} };
    chat.scrolling.onScrolled(false);
    world.say(ben, ann, 'new');
    // `onReopen` only scrolls if this count is above 0, so the message has to be counted before a
    // test continues.
    await eventually(() => expect(chat.scrolling.newBelowCount).toBe(1));
    return { chat, showNewest };
  }

  it('keeps its scroll position when the user returns from another page', async () => {
    const { chat, showNewest } = await openScrolledUp();
    chat.visibility.onPageShown(false);
    chat.visibility.onPageShown(true);
    expect(showNewest).not.toHaveBeenCalled();
  });

  it('scrolls to the new message when the user taps the message’s banner', async () => {
    const { chat, showNewest } = await openScrolledUp();
    chat.visibility.onPageShown(false);
    chat.onReopen();
    // The page is still covered, so `onReopen` holds the scrolling back until the page is shown,
    // and then does it once.
    expect(showNewest).not.toHaveBeenCalled();
    chat.visibility.onPageShown(true);
    expect(showNewest).toHaveBeenCalledOnce();
  });

  it('scrolls to the new message when the user taps the message’s notification', async () => {
    const { chat, showNewest } = await openScrolledUp();
    chat.onReopen();
    // The page is already visible, so the scrolling happens before `onReopen` returns.
    expect(showNewest).toHaveBeenCalledOnce();
  });
});

describe('a chat that was opened offline', () => {
  it('loads its messages when the network returns', async () => {
    const reportOnline = stubNetworkEvents();
    const app = await world.startApp(ann);
    app.network.fault = 'offline';
    const refreshPartner = vi.spyOn(ChatPartner.prototype, 'refresh');
    const chat = openChat(app);
    await eventually(() => expect(refreshPartner).toHaveBeenCalled());
    expect(chat.history.hasLoadedAll).toBe(false);
    expect(chat.partner!.info).toBeUndefined();

    app.network.repair();
    await eventually(() => {
      // The history waits three seconds after a failed page before it listens for a reconnect. An
      // event reported just once could come too early, so each attempt reports it again.
      reportOnline();
      expect(chat.history.hasLoadedAll).toBe(true);
      expect(chat.partner!.info?.name).toBe('本');
    });
  });

  it('shows an error if the user reports the partner before the partner’s profile has loaded', async () => {
    const app = await world.startApp(ann);
    app.network.fault = 'offline';
    await openChat(app).partner!.report();
    // Without a profile no page may open for the report; the user only gets the toast.
    expect(navigator.top).toBeUndefined();
    expect(overlay.toast?.text).toBe(t('serviceUnavailable'));
  });
});

describe('a chat with a banned partner', () => {
  it('explains the ban and closes', async () => {
    const app = await world.startApp(ann);
    world.backend.bans.set(ben.id, 'account', { reason: 'fraud' });
    const chat = openChat(app);
    await eventually(() => expect(navigator.top?.props.message).toContain('该用户已被封禁'));
    expect(chat.title.trim()).toBe('');
    // The chat waits for the user to dismiss the dialog before it closes its page.
    navigator.close();
    await eventually(() => expect(chat.closePage).toHaveBeenCalledWith());
  });

  it('stays open while the phone is offline, because the ban may have ended', async () => {
    const app = await world.startApp(ann);
    world.backend.bans.set(ben.id, 'account', { reason: 'fraud' });
    const online = openChat(app);
    // The first visit is online, so that the phone learns of the ban. The second chat can then
    // show it without the server.
    await eventually(() => expect(online.partner!.isFrozen).toBe(true));
    await eventually(() => expect(navigator.top).toBeDefined());
    navigator.close();
    online.end();

    app.network.fault = 'offline';
    // Set after the first chat has ended, so the first recorded result belongs to the offline
    // chat.
    const refreshPartner = vi.spyOn(ChatPartner.prototype, 'refresh');
    const chat = openChat(app);
    await eventually(() => expect(refreshPartner).toHaveBeenCalled());
    // Waits until the request has really failed. The chat still knows of the ban, but only an
    // answer from the server may open the dialog and close the page.
    await expect(refreshPartner.mock.results[0]!.value).rejects.toThrow('unavailable');
    expect(chat.partner!.isFrozen).toBe(true);
    expect(navigator.top).toBeUndefined();
  });
});
