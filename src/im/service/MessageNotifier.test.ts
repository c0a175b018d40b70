/*
 * Checks which incoming messages are announced, and whether by a banner in the app or a system
 * notification in the background. Most tests let a person write to Ann through the simulated back
 * end, then wait for the effect in `banners` or `app.notifications`. Tests that expect no
 * announcement first wait for proof that the message was processed, usually through the unread
 * count, because otherwise they would pass before it arrived. The navigator and the banners are
 * shared by all tests, so the hooks reset them.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { User } from '@/api/client/user';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { conversationsOf } from '@/messages/conversations/ConversationList';
import { blockListOf } from '@/people/BlockList';
import { peopleOf } from '@/people/People';
import {
  type AppWorld,
  ann,
  ben,
  chatWith,
  eventually,
  neverSync,
  type Person,
  PhoneStorage,
  setAppState,
  startWorldForEachTest,
  type TestApp,
  waitForUnwantedEffects,
  world,
} from '@/test/testWorld';
import { banners } from '@/ui_kit/feedback/banners';

let app: TestApp;

// Must stay above the next hook, which already uses `world`.
startWorldForEachTest();
beforeEach(async () => {
  // The pages render nothing. The tests only check which routes are opened and with which props.
  const load = async () => ({ default: () => null });
  navigator.pages.register([
    { name: '/', load },
    { name: '/convo_convo_person', load },
    { name: '/convo_message_admin', load },
  ]);
  // Drops the pages that an earlier test left open in the shared navigator.
  await navigator.replaceAll('/');
  app = await world.startApp(ann);
});
afterEach(() => {
  // Also restores the timers if a test fails before it can do so itself.
  vi.useRealTimers();
  banners.dismiss('message');
});

type BannerProps = { name: string; preview: { props: { text: string } }; onTap(): void };
/**
 * The banner's content is a rendered element, so its name, text and tap handler are read from the
 * element's props.
 */
const banner = () => (banners.message?.content as { props: BannerProps } | undefined)?.props;
const bannerText = () => banner()?.preview.props.text;
const enterBackground = () => setAppState(app.services, 'hidden');
const returnToForeground = () => setAppState(app.services, 'resumed');

/** Waits until all messages were counted, and had time to be announced. */
async function untilSettled(unread: number) {
  // Waiting for the count first makes sure that the message has arrived. The extra wait then gives
  // an unwanted banner or notification time to show up.
  await eventually(() => expect(app.im.totalUnread).toBe(unread));
  await waitForUnwantedEffects();
}

/**
 * Recalls a message in the sender's chat with Ann. Her uid is fixed, so this doesn't work for
 * groups or for messages she sent.
 */
const recall = (from: Person, { message }: ReturnType<AppWorld['say']>) =>
  world.backend.messenger.actions.recall(from.uid, ann.uid, String(message!.id));

describe('the banner for a new message', () => {
  it('shows the sender’s alias and the text', async () => {
    const smile = '[微笑]';
    world.backend.relations.setRemark(ann.id, ben.id, 'Landlord');
    world.say(ben, ann, `${smile} Are you there?`);
    await eventually(() => expect(bannerText()).toBe(`${smile} Are you there?`));
    expect(banner()?.name).toBe('Landlord');
  });

  it('keeps showing the first message when a second message arrives', async () => {
    world.say(ben, ann, 'first');
    await eventually(() => expect(bannerText()).toBe('first'));
    world.say(ben, ann, 'second');
    // A count of 2 proves that the second message was processed, so the unchanged banner isn't
    // just a matter of timing.
    await untilSettled(2);
    expect(bannerText()).toBe('first');
  });

  it('shows the last of several missed messages, even if they arrive one after the other', async () => {
    // Stops the clock for `setTimeout`, so that no delay can run out between the arrivals, however
    // slow the test machine is.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    for (const text of ['first', 'second', 'last']) {
      // The listener has to be added before the message is sent, or its arrival could be missed.
      const arrival = new Promise((resolve) => app.im.events.newMessages.add('test', resolve));
      world.say(ben, ann, text);
      await arrival;
    }
    vi.advanceTimersByTime(1000);
    // The clock has to run again before `eventually`, so that later steps that use `setTimeout`
    // aren't stuck.
    vi.useRealTimers();
    await eventually(() => expect(bannerText()).toBe('last'));
  });

  it('opens the sender’s chat when it is tapped', async () => {
    navigator.openPage('/convo_convo_person', { channelID: 'quon-9' });
    world.say(ben, ann, 'hello');
    await eventually(() => expect(banner()).toBeDefined());
    banner()!.onTap();
    expect(banner()).toBeUndefined();
    // The first entry is the root page, which has no channel. 'quon-9' is gone, so Ben's chat has
    // replaced the open chat instead of being stacked on top of it.
    expect(navigator.openLayers.map(({ props }) => props.channelID)).toEqual([undefined, ben.uid]);
  });

  it('shows the group’s name, even for the first message in a group', async () => {
    const group = { id: 'group-1', name: 'Hiking', logo: '', members: [ann.uid, ben.uid] };
    world.backend.messenger.chats.groups.put(group);
    world.backend.messenger.sendAs(ben.uid, group.id, { type: 11, text: { content: 'When?' } });
    await eventually(() => expect(banner()?.name).toBe('Hiking'));
  });

  it('appears after a restart without waiting for the chats to sync', async () => {
    // Both app instances use this storage, so the second one starts with the data that the first
    // one saved.
    const phoneStorage = new PhoneStorage();
    const first = await world.startApp(ann, { phoneStorage });
    await eventually(() => expect(first.im.syncCount).toBe(1));
    await first.im.connection.disconnect();
    const second = await world.connectApp(ann, { phoneStorage, interceptors: [neverSync] });
    world.say(ben, ann, 'hi');
    await eventually(() => expect(bannerText()).toBe('hi'));
    // Still 0 after the banner has appeared, which proves that the banner didn't wait for a sync.
    expect(second.im.syncCount).toBe(0);
  });

  it('disappears when the sender recalls the message', async () => {
    const slip = world.say(ben, ann, 'a slip');
    await eventually(() => expect(banner()).toBeDefined());
    recall(ben, slip);
    // Used as the timeout of `waitFor`. With a longer one, the test would also pass if the banner
    // merely expired by itself.
    const lessThanItsDurationMs = 2500;
    await vi.waitFor(() => expect(banner()).toBeUndefined(), lessThanItsDurationMs);
  });

  it('doesn’t appear if the sender recalls the message while their name is loading', async () => {
    const response = createDeferred<undefined>();
    // Keeps the sender's name loading until `response` is resolved, which leaves time for the
    // recall.
    const fetchNames = vi.spyOn(User, 'getMetaByImUids').mockReturnValue(response.promise);
    world.say(ben, ann, 'hello');
    const slip = world.say(ben, ann, 'a slip');
    await eventually(() => expect(fetchNames).toHaveBeenCalled());
    await eventually(() => expect(app.im.totalUnread).toBe(2));
    recall(ben, slip);
    // The drop from 2 to 1 shows that the app has handled the recall before the name request
    // finishes.
    await eventually(() => expect(app.im.totalUnread).toBe(1));
    response.resolve(undefined);
    await waitForUnwantedEffects();
    // A banner for 'hello' is acceptable here, because that message wasn't recalled.
    expect(bannerText()).not.toBe('a slip');
  });
});

it('group messages from blocked users cause no banner', async () => {
  const carl = world.person('Carl');
  const members = [ann.uid, ben.uid, carl.uid];
  world.backend.messenger.chats.groups.put({ id: 'group-1', name: 'Hiking', logo: '', members });
  world.backend.relations.blocks.add(ann.id, ben.id);
  const write = ({ uid }: Person, content: string) =>
    world.backend.messenger.sendAs(uid, 'group-1', { type: 11, text: { content } });
  // Covers a message that arrives over the open connection. The messages below are sent while Ann
  // is disconnected and arrive together later.
  write(ben, 'live');
  await waitForUnwantedEffects();
  expect(banner()).toBeUndefined();
  await app.im.connection.disconnect();
  write(carl, 'from Carl');
  // Ben writes last on purpose: the newest missed message is from a blocked user, so the banner
  // has to fall back to Carl's.
  write(ben, 'while offline');
  // Use `services.im` instead of `app.im`, because the block list observes its syncs.
  await app.services.im.ensureStarted();
  await eventually(() => expect(bannerText()).toBe('from Carl'));
  // Of the three group messages, only Carl's counts as unread.
  await untilSettled(1);
  await eventually(() => expect(blockListOf(app.services).includes(ben.uid)).toBe(true));
});

describe('the system notification for a new message', () => {
  beforeEach(() => {
    enterBackground();
  });

  /** Sends a message to Ann, and waits for its notification. */
  async function notify(from: Person, text = 'hello') {
    // Compares with the earlier length, so that `notify` can be called several times in one test.
    // Waiting for the notification also keeps successive messages from being announced together.
    const { length } = app.notifications;
    const said = world.say(from, ann, text);
    await eventually(() => expect(app.notifications).toHaveLength(length + 1));
    return said;
  }

  function tapLastNotification(): void {
    app.services.links.onRootOpened();
    app.services.links.handleNotificationTap(app.notifications.at(-1)!.payload);
  }

  it('appears instead of a banner while the app is in the background', async () => {
    await notify(ben, '晚上见[1003]');
    // The numeric emoji code in the message is replaced by the emoji's name, because a system
    // notification shows plain text.
    expect(app.notifications).toMatchObject([{ title: '本', body: '晚上见[微笑]' }]);
    expect(banner()).toBeUndefined();
  });

  it('opens the chat when it is tapped', async () => {
    await notify(ben);
    tapLastNotification();
    expect(navigator.top?.props).toMatchObject({ channelID: ben.uid });
  });

  it('opens the system account’s page if the message is from a system account', async () => {
    const welcome = { zh: '欢迎', en: 'Welcome' };
    world.backend.messenger.sendSystemMessage(systemAccounts.admin, ann.id, welcome);
    await eventually(() => expect(app.notifications).toMatchObject([{ body: welcome.zh }]));
    expect(app.notifications[0]!.title).toBe(t('channelQuon'));
    tapLastNotification();
    expect(navigator.currentRouteName).toBe('/convo_message_admin');
  });

  it('appears even if the chat was open when the user left the app', async () => {
    // In the foreground, an open chat suppresses the announcement. In the background it must not,
    // since the user can't see the chat.
    openChat();
    await notify(ben, 'are you there?');
    expect(app.notifications).toMatchObject([{ body: 'are you there?' }]);
  });

  it('is replaced by “message recalled” when the sender recalls the message', async () => {
    const oops = await notify(ben, 'oops');
    recall(ben, oops);
    await eventually(() => expect(app.notifications).toHaveLength(2));
    const [first, second] = app.notifications;
    // The second notification has the same id as the first and so takes its place on the phone.
    // `app.notifications` lists both.
    expect(second).toMatchObject({ id: first!.id, title: '本', body: `[${t('messageRecalled')}]` });
  });

  it('doesn’t announce a recalled message in teen mode, which locks all chats', async () => {
    await app.services.store.setBool('teenage_mode', true);
    const oops = world.say(ben, ann, 'oops');
    // Reads the newest message from the conversation itself. Chats locked by teen mode don't raise
    // the unread count, so the count can't show whether the message or its recall has arrived.
    const newest = async () => (await app.im.conversations.getConversation(chatWith(ben)))?.lastMessage;
    await eventually(async () => expect(await newest()).toMatchObject({ body: { text: 'oops' } }));
    recall(ben, oops);
    await eventually(async () => expect(await newest()).toMatchObject({ extra: { revoke: true } }));
    await untilSettled(0);
    expect(app.notifications).toEqual([]);
  });

  it('disappears when the user reads the chat', async () => {
    const carl = world.person('Carl');
    await notify(ben);
    await notify(carl);
    // Ben has two notifications with Carl's between them, so the test also shows that reading a
    // chat removes all of its notifications and no others.
    await notify(ben);
    returnToForeground();
    await app.im.markRead(chatWith(ben));
    expect(app.notifications).toMatchObject([{ title: 'Carl' }]);
  });

  it('disappears if the message is recalled after the user has returned to the app', async () => {
    const oops = await notify(ben, 'oops');
    await notify(ben, 'sorry');
    returnToForeground();
    recall(ben, oops);
    // Unlike in the background, the notification is removed without a “message recalled” in its
    // place, and the one for the later message stays.
    await eventually(() => expect(app.notifications).toMatchObject([{ body: 'sorry' }]));
  });

  it('disappears when the chat is deleted', async () => {
    await notify(ben);
    returnToForeground();
    await conversationsOf(app.services).delete(chatWith(ben));
    expect(app.notifications).toEqual([]);
  });
});

it.each([
  ['no notification appears', enterBackground],
  ['no banner appears', returnToForeground],
])('%s if the user logs out while the sender’s name is loading', async (_, prepare) => {
  const response = createDeferred<undefined>();
  const fetchNames = vi.spyOn(User, 'getMetaByImUids').mockReturnValue(response.promise);
  prepare();
  world.say(ben, ann, 'for Ann');
  // The logout has to happen while the name is loading. Without this wait, it could come before
  // the message reaches the app.
  await eventually(() => expect(fetchNames).toHaveBeenCalled());
  await app.services.currentUser.logout({ isAccountDeleted: true });
  // The name request finishes only after the logout, when the message must no longer be announced.
  response.resolve(undefined);
  await waitForUnwantedEffects();
  expect(banner()).toBeUndefined();
  expect(app.notifications).toEqual([]);
});

it('no notification appears when a blocked user recalls a message', async () => {
  const said = world.say(ben, ann, 'you will hear from me');
  await eventually(() => expect(app.im.totalUnread).toBe(1));
  // Loads Ben's profile first, because blocking needs his `userId`, and here only his IM uid is
  // known.
  await app.im.users.load([ben.uid]);
  const people = peopleOf(app.services);
  await people.block(people.getByImUid(ben.uid).userId);
  enterBackground();
  recall(ben, said);
  // The count was 1 before, so 0 means that the recall has been processed.
  await untilSettled(0);
  expect(app.notifications).toEqual([]);
});

function openChat(): void {
  // Registering a listener for the chat is what makes it count as open; no page is needed.
  app.im.openChats.add(chatWith(ben), { onNewMessages() {} });
}

const mute = () => mutationQueueOf(app.services).mutate('mute', ben.uid, { to: true });

// `unread` is the expected count after the message. Muted and locked chats add nothing to it,
// while an open chat or a splash ad only prevents the announcement.
it.each<[string, { prepare: () => unknown; unread: number }]>([
  ['the chat is open', { prepare: openChat, unread: 1 }],
  ['the chat is muted', { prepare: mute, unread: 0 }],
  [
    'the chat is muted and the app is in the background',
    { prepare: () => mute().then(enterBackground), unread: 0 },
  ],
  [
    'teen mode locks the chats',
    { prepare: () => app.services.store.setBool('teenage_mode', true), unread: 0 },
  ],
  [
    'the splash ad is visible',
    { prepare: () => Object.assign(app.services, { root: { showsSplashAd: true } }), unread: 1 },
  ],
])('a new message causes no banner or notification while %s', async (_, { prepare, unread }) => {
  await prepare();
  const onNewMessages = vi.fn();
  app.im.events.newMessages.add('test', onNewMessages);
  world.say(ben, ann, 'hello');
  // Needed for the rows with an unread count of 0, where `untilSettled` would be satisfied before
  // the message arrives.
  await eventually(() => expect(onNewMessages).toHaveBeenCalled());
  await untilSettled(unread);
  expect(banner()).toBeUndefined();
  expect(app.notifications).toEqual([]);
});

it('messages that the user sends on another device cause no banner', async () => {
  const onNewMessages = vi.fn();
  app.im.events.newMessages.add('test', onNewMessages);
  // Ann is the sender here, but this app didn't send the message, so it comes in from the server
  // like any other.
  world.say(ann, ben, 'from elsewhere');
  await eventually(() => expect(onNewMessages).toHaveBeenCalled());
  await untilSettled(0);
  expect(banner()).toBeUndefined();
});

it('messages from customer service cause no banner', async () => {
  const greeting = { zh: '您好', en: 'Hello' };
  world.backend.messenger.sendSystemMessage(systemAccounts.support, ann.id, greeting);
  // The message is counted as unread although it isn't announced.
  await untilSettled(1);
  expect(banner()).toBeUndefined();
});

describe('when a phone comes back online while the app is in the background', () => {
  const loseNetwork = async () => {
    enterBackground();
    app.im.onAppPaused({ keepConnection: true });
    app.phone.network = ['none'];
    // Waits until the app has noticed the loss of the network. Messages sent earlier could still
    // arrive one by one and be announced singly.
    await eventually(() => expect(app.im.networkOffline).toBe(true));
  };

  it('only the newest missed message causes a notification', async () => {
    const carl = world.person('Carl');
    await mute();
    await loseNetwork();
    for (let count = 1; count <= 20; count++) world.say(carl, ann, `are you there? ${count}`);
    // The newest message of all is in a muted chat, so the notification must show the newest one
    // from the other chats, which is Carl's 20th.
    world.say(ben, ann, 'muted');
    app.phone.network = ['wifi'];
    await eventually(() => expect(app.notifications).toMatchObject([{ body: 'are you there? 20' }]));
  });

  it('notifications no longer show recalled messages and deleted comments', async () => {
    const { notices } = world.backend;
    const comment = { kind: 'reply', from: ben.id, about: 7 } as const;
    enterBackground();
    const first = world.say(ben, ann, 'oops');
    // Waiting after each step gives both messages and the comment a notification of their own
    // before the network is lost.
    await eventually(() => expect(app.notifications).toHaveLength(1));
    const second = world.say(ben, ann, 'oops again');
    await eventually(() => expect(app.notifications).toHaveLength(2));
    notices.send({ ...comment, to: ann.id }, (name) => ({ zh: `${name} 回复了你：oops`, en: '' }));
    await eventually(() => expect(app.notifications).toHaveLength(3));
    await loseNetwork();
    // The recalls and the deletion happen while the phone is offline, so the app learns of them
    // only after it reconnects.
    recall(ben, first);
    recall(ben, second);
    notices.remove(comment);
    app.phone.network = ['wifi'];
    // A notification replaces an earlier one with the same id.
    const shown = () => [...new Map(app.notifications.map(({ id, body }) => [id, body])).values()];
    // The comment's notification has disappeared, and the two recalled messages leave a single
    // “message recalled” between them.
    await eventually(() => expect(shown()).toEqual([`[${t('messageRecalled')}]`]));
  });
});
