import type { Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createDeferred } from '@/app/createDeferred';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { conversationsOf } from '@/messages/conversations/ConversationList';
import {
  ann,
  ben,
  chatWith,
  eventually,
  type Person,
  setAppState,
  startWorldForEachTest,
  type TestApp,
  waitForUnwantedEffects,
  world,
} from '@/test/testWorld';
import { banners } from '@/ui_kit/feedback/banners';

const MESSAGES_PER_CHAT = 30;

/** The app on Ann's new phone. */
let app: TestApp;
/** Somebody whose chat Ann has muted. */
let muted: Person;
/** Resolved when the server's reply to the first sync may arrive on the phone. */
let replyReleased: ReturnType<typeof createDeferred<void>>;

startWorldForEachTest();

/**
 * Ann logs in on a new phone. Ben and a person whose chat is muted have each sent her 30 messages, which are
 * still unread. The server has replied to the phone's first sync, but the reply arrives only when a test calls
 * `finishSync`.
 */
beforeEach(async () => {
  muted = world.person('卡尔');
  for (const person of [ben, muted]) {
    for (let n = 1; n <= MESSAGES_PER_CHAT; n++) world.say(person, ann, `old ${n}`);
  }
  world.backend.messenger.chats.views.change(ann.uid, muted.uid, { mute: true });
  replyReleased = createDeferred();
  const onReply = vi.fn();
  const delaySync: Interceptor = (next) => async (call) => {
    const reply = await next(call);
    if (call.method.name !== 'Sync') return reply;
    onReply();
    await replyReleased.promise;
    return reply;
  };
  app = await world.connectApp(ann, { interceptors: [delaySync] });
  await eventually(() => expect(onReply).toHaveBeenCalled());
});
afterEach(async () => {
  replyReleased.resolve();
  banners.dismiss('message');
});

async function finishSync(): Promise<void> {
  replyReleased.resolve();
  await eventually(() => expect(app.im.syncCount).toBe(1));
  await waitForUnwantedEffects();
}

/** The phone receives a new message over the IM connection, while the first sync is still running. */
async function receiveNewMessage(from: Person): Promise<void> {
  world.say(from, ann, 'new');
  await eventually(() => expect(app.im.totalUnread).toBeGreaterThan(0));
}

async function clearChatWithBen(): Promise<void> {
  const newestSeq = await app.im.messages.getMaxMessageSeq(chatWith(ben));
  await mutationQueueOf(app.services).mutate('clearing', ben.uid, { to: newestSeq });
  await app.im.messages.clearChannelMessages(chatWith(ben), newestSeq);
}

it.each<[string, () => Promise<void>]>([
  ['deleted', () => conversationsOf(app.services).delete(chatWith(ben))],
  ['cleared', clearChatWithBen],
])('a chat that is %s during the first sync after a login stays empty', async (_, removeMessages) => {
  await conversationsOf(app.services).load();
  await receiveNewMessage(ben);
  await removeMessages();
  await finishSync();
  expect((await app.im.messages.syncChannelMessages(chatWith(ben))).messages).toEqual([]);
});

it('chats that are marked as read during the first sync after a login stay read', async () => {
  const unreadOnServer = () =>
    world.backend.messenger.history.conversations(ann.uid, new Map(), 1).map(({ unread }) => unread);
  expect(unreadOnServer()).toEqual([MESSAGES_PER_CHAT, MESSAGES_PER_CHAT]);
  await app.im.markAllRead(conversationsOf(app.services).unread);
  await finishSync();
  const stored = await app.im.conversations.getAll();
  expect(stored.map(({ unreadCount }) => unreadCount)).toEqual([0, 0]);
  await eventually(() => expect(unreadOnServer()).toEqual([0, 0]));
});

it('no notifications appear for old messages that are loaded after a login', async () => {
  setAppState(app.services, 'hidden');
  await finishSync();
  expect(app.notifications).toEqual([]);
});

it('a muted chat shows no banner, even for a message that arrives right after a login', async () => {
  await receiveNewMessage(muted);
  await finishSync();
  expect(banners.message).toBeUndefined();
});
