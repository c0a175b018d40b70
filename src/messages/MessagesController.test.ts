import { observable, runInAction } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Search } from '@/api/client/search';
import { navigator } from '@/app/navigation/Navigator';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { AppWorld, eventually, type Person, type TestApp } from '@/im/service/testWorld';
import { peopleOf } from '@/people/People';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import { overlay } from '@/ui_kit/feedback/overlay';
import { HEAD_HEIGHT, MessagesController, ROW_HEIGHT } from './MessagesController';
import { sparkleCallersOf } from './sparkle/SparkleCallers';

let world: AppWorld;
let ann: Person;
let app: TestApp;
let messages: MessagesController;

vi.setConfig({ testTimeout: 30_000 });

beforeEach(async () => {
  world = await AppWorld.start();
  ann = world.person('安');
  app = await world.startApp(ann);
  messages = new MessagesController(app.services);
});
afterEach(async () => {
  messages.end();
  for (const layer of navigator.openLayers) navigator.close(layer);
  vi.restoreAllMocks();
  await world.end();
});

/** Lets each person send a message to the user. */
async function receiveFrom(people: Person[]) {
  for (const person of people) world.say(person, ann, 'hello');
  await eventually(() => expect(messages.list.keys).toHaveLength(people.length));
}

it('the conversations show new names of their partners after a pull to refresh', async () => {
  const ben = world.person('本');
  await receiveFrom([ben]);
  const nickname = () => peopleOf(app.services).getByImUid(ben.uid).nickname;
  await eventually(() => expect(nickname()).toBe('本'));
  world.backend.users.patchProfile(ben.id, { nickname: '阿本' });
  await messages.refresh();
  await eventually(() => expect(nickname()).toBe('阿本'));
});

it('showNextUnread scrolls to the next unread conversation, and after the last one to the top', async () => {
  const people = ['一', '二', '三', '四'].map((name) => world.person(name));
  await receiveFrom(people);
  const read = messages.list.get(messages.list.keys[1]!)!;
  await app.im.conversations.updateRedDot(read);
  const scroller = {
    offset: 0,
    maxOffset: 1000,
    scrollTo(offset: number) {
      scroller.offset = offset;
    },
  };
  messages.scroller = scroller;
  const offsets = Array.from({ length: 5 }, () => {
    messages.showNextUnread();
    return scroller.offset;
  });
  const rows = [0, 2, 3].map((row) => HEAD_HEIGHT + row * ROW_HEIGHT);
  expect(offsets).toEqual([...rows, 0, rows[0]]);
  // If the other unread conversations are on the last screen, the list scrolls to its end.
  scroller.maxOffset = rows[0]! + 10;
  messages.showNextUnread();
  expect(scroller.offset).toBe(scroller.maxOffset);
  messages.showNextUnread();
  expect(scroller.offset).toBe(0);
});

it('a pull to refresh fails if the server cannot be reached', async () => {
  app.network.fault = 'offline';
  await messages.refresh();
  expect(messages.failed).toBe(true);
  app.network.repair();
  await messages.refresh();
  expect(messages.failed).toBe(false);
});

it('a pull to refresh waits for the Sparkles that the tab is already loading', async () => {
  let fail = () => {};
  const request = vi.spyOn(Search, 'getCallingTop5');
  request.mockReturnValueOnce(new Promise((resolve) => (fail = () => resolve(undefined))));
  void sparkleCallersOf(app.services).load();
  const refreshing = messages.refresh();
  setTimeout(fail, 200);
  await refreshing;
  expect(messages.failed).toBe(true);
});

it('"Ignore all unread" works offline, and reaches the server when the connection returns', async () => {
  await receiveFrom([world.person('本'), world.person('猫')]);
  app.im.visits.set(3);
  messages.togglePanel();
  app.network.fault = 'offline';
  const ignoring = messages.ignoreAllUnread();
  navigator.close(navigator.top, true);
  await ignoring;
  await eventually(() => expect([app.im.totalUnread, messages.list.unread]).toEqual([0, []]));
  expect([messages.hasVisitors, messages.isPanelOpen]).toEqual([false, false]);
  app.network.repair();
  await mutationQueueOf(app.services).flush();
  const stored = world.backend.messenger.history.conversations(ann.uid, new Map(), 1);
  expect(stored.map(({ unread }) => unread)).toEqual([0, 0]);
});

describe('the privacy settings', () => {
  const changeProfile = (changes: object) =>
    runInAction(() => Object.assign(app.services.currentUser.profile, changes));
  beforeEach(() => switchesOf(app.services).refresh());

  it('open the membership page if a non-member wants to hide read receipts', async () => {
    navigator.pages.register([{ name: '/me_vip_pop', load: async () => ({ default: () => null }) }]);
    messages.setHidesReadReceipts(true);
    await eventually(() => expect(navigator.currentRouteName).toBe('/me_vip_pop'));
    expect(messages.hidesReadReceipts).toBe(false);
  });

  it('ask for a face verification before the user can require one from others', () => {
    messages.setAcceptsOnlyVerified(true);
    expect(navigator.top?.kind).toBe('dialog');
    expect(messages.acceptsOnlyVerified).toBe(false);
  });

  it('are saved on the server', async () => {
    changeProfile({ isVerified: true, vipLevel: 1 });
    messages.setAcceptsOnlyVerified(true);
    messages.setHidesReadReceipts(true);
    messages.setHidesReadReceipts(false);
    expect(messages.acceptsOnlyVerified).toBe(true);
    expect(messages.hidesReadReceipts).toBe(false);
    const privacy = () => world.backend.users.get(ann.id)!.privacy;
    await eventually(() => expect(privacy().onlyAcceptVerifiedUserMsg).toBe(true));
  });

  it('can be turned off by a user who has lost their verification', () => {
    changeProfile({ isVerified: true });
    messages.setAcceptsOnlyVerified(true);
    changeProfile({ isVerified: false });
    messages.setAcceptsOnlyVerified(false);
    expect(messages.acceptsOnlyVerified).toBe(false);
  });
});

it('the Messages tab reports once that it has hidden conversations with deleted accounts', async () => {
  const ben = world.person('本');
  await receiveFrom([ben]);
  const root = observable({ shownTab: 'map' });
  Object.assign(app.services, { root });
  messages.end();
  messages = new MessagesController(app.services);
  peopleOf(app.services).merge({ imUid: ben.uid, isDeleted: true });
  await eventually(() => expect(messages.list.keys).toEqual([]));
  overlay.closeToast();
  runInAction(() => {
    root.shownTab = 'chat';
  });
  expect(overlay.toast?.text).toBe('已自动清理无效会话');
  expect(messages.list.hasHiddenDeletedAccounts).toBe(false);
});
