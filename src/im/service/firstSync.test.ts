import type { Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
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

let muted: Person;
let app: TestApp;
/** Lets the reply to the first sync arrive on the phone. */
let releaseReply: () => void;

startWorldForEachTest();

const untilUnread = () => eventually(() => expect(app.im.totalUnread).toBeGreaterThan(0));

/** Ann logs in on a new phone. The server has sent its reply to the first sync, but it hasn't arrived yet. */
beforeEach(async () => {
  navigator.pages.register([{ name: '/', load: async () => ({ default: () => null }) }]);
  await navigator.replaceAll('/');
  muted = world.person('卡尔');
  for (const person of [ben, muted]) for (let n = 1; n <= 30; n++) world.say(person, ann, `old ${n}`);
  world.backend.messenger.chats.views.change(ann.uid, muted.uid, { mute: true });
  const replyReleased = new Promise<void>((resolve) => {
    releaseReply = resolve;
  });
  const onReply = vi.fn();
  const holdSync: Interceptor = (next) => async (call) => {
    const reply = await next(call);
    if (call.method.name !== 'Sync') return reply;
    onReply();
    await replyReleased;
    return reply;
  };
  app = await world.connectApp(ann, { interceptors: [holdSync] });
  await eventually(() => expect(onReply).toHaveBeenCalled());
});
afterEach(async () => {
  releaseReply();
  banners.dismiss('message');
});

const finishSync = async () => {
  releaseReply();
  await eventually(() => expect(app.im.syncCount).toBe(1));
  await waitForUnwantedEffects();
};

it.each<[string, () => Promise<unknown>]>([
  ['deleted', () => conversationsOf(app.services).delete(chatWith(ben))],
  [
    'cleared',
    async () => {
      await mutationQueueOf(app.services).mutate('clearing', ben.uid, { to: 31 });
      await app.im.messages.clearChannelMessages(chatWith(ben), 31);
    },
  ],
])('a chat that is %s during the first sync after a login stays empty', async (_, change) => {
  await conversationsOf(app.services).load();
  world.say(ben, ann, 'live');
  await untilUnread();
  await change();
  await finishSync();
  expect((await app.im.messages.syncChannelMessages(chatWith(ben))).messages).toEqual([]);
});

it('chats that are marked as read during the first sync after a login stay read', async () => {
  const unreadCounts = () =>
    world.backend.messenger.history.conversations(ann.uid, new Map(), 1).map((one) => one.unread);
  expect(unreadCounts()).toEqual([30, 30]);
  await app.im.markAllRead(conversationsOf(app.services).unread);
  await finishSync();
  const stored = await app.im.conversations.getAll();
  expect(stored.map(({ unreadCount }) => unreadCount)).toEqual([0, 0]);
  await eventually(() => expect(unreadCounts()).toEqual([0, 0]));
});

it('no notifications appear for old messages that are loaded after a login', async () => {
  setAppState(app.services, 'hidden');
  await finishSync();
  expect(app.notifications).toEqual([]);
});

it('a muted chat shows no banner, even for a message that arrives right after a login', async () => {
  world.say(muted, ann, 'live');
  await untilUnread();
  await finishSync();
  expect(banners.message).toBeUndefined();
});
