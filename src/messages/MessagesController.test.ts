import { observable, runInAction } from 'mobx';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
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

async function hearFrom(people: Person[]) {
  for (const person of people) world.say(person, ann, 'hello');
  await eventually(() => expect(messages.list.keys).toHaveLength(people.length));
}

it('asks anew for the people of its conversations when the user pulls them down', async () => {
  const ben = world.person('本');
  await hearFrom([ben]);
  const nickname = () => peopleOf(app.services).getByImUid(ben.uid).nickname;
  await eventually(() => expect(nickname()).toBe('本'));
  world.backend.users.patchProfile(ben.id, { nickname: '阿本' });
  await messages.refresh();
  await eventually(() => expect(nickname()).toBe('阿本'));
});

it('goes from one unread conversation to the next, and from the last one to the top', async () => {
  const people = ['一', '二', '三', '四'].map((name) => world.person(name));
  await hearFrom(people);
  const read = messages.list.get(messages.list.keys[1]!)!;
  await app.im.conversations.updateRedDot(read);
  const scroller = {
    place: 0,
    furthest: 1000,
    scrollTo(place: number) {
      scroller.place = place;
    },
  };
  messages.scroller = scroller;
  const places = Array.from({ length: 5 }, () => {
    messages.showNextUnread();
    return scroller.place;
  });
  const rows = [0, 2, 3].map((row) => HEAD_HEIGHT + row * ROW_HEIGHT);
  expect(places).toEqual([...rows, 0, rows[0]]);
  // The others are on the last screen, which can't be scrolled up to them.
  scroller.furthest = rows[0]! + 10;
  messages.showNextUnread();
  expect(scroller.place).toBe(scroller.furthest);
  messages.showNextUnread();
  expect(scroller.place).toBe(0);
});

it('a pull tells whether anybody could say what is new', async () => {
  app.network.fault = 'offline';
  await messages.refresh();
  expect(messages.failed).toBe(true);
  app.network.repair();
  await messages.refresh();
  expect(messages.failed).toBe(false);
});

it('a pull waits for what the tab has just asked for', async () => {
  let fail = () => {};
  const asked = vi.spyOn(Search, 'getCallingTop5');
  asked.mockReturnValueOnce(new Promise((resolve) => (fail = () => resolve(undefined))));
  void sparkleCallersOf(app.services).load();
  const pulled = messages.refresh();
  setTimeout(fail, 200);
  await pulled;
  expect(messages.failed).toBe(true);
});

it('ignores what is unread at once, and on the server as soon as that can be reached', async () => {
  await hearFrom([world.person('本'), world.person('猫')]);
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

it('turns the privacy switches only for those who may have them, and on the server when they stay', async () => {
  const { profile } = app.services.currentUser;
  await switchesOf(app.services).refresh();
  navigator.pages.register([{ name: '/me_vip_pop', load: async () => ({ default: () => null }) }]);
  messages.turnSecretReading(true);
  await eventually(() => expect(navigator.currentRouteName).toBe('/me_vip_pop'));
  messages.turnOnlyVerified(true);
  expect(navigator.top?.kind).toBe('dialog');
  expect([messages.hidesReadReceipts, messages.acceptsOnlyVerified]).toEqual([false, false]);

  runInAction(() => Object.assign(profile, { isVerified: true, vipLevel: 1 }));
  messages.turnOnlyVerified(true);
  messages.turnSecretReading(true);
  messages.turnSecretReading(false);
  expect([messages.hidesReadReceipts, messages.acceptsOnlyVerified]).toEqual([false, true]);
  const privacy = () => world.backend.users.get(ann.id)!.privacy;
  await eventually(() => expect(privacy().onlyAcceptVerifiedUserMsg).toBe(true));

  runInAction(() => Object.assign(profile, { isVerified: false }));
  messages.turnOnlyVerified(false);
  expect(messages.acceptsOnlyVerified).toBe(false);
});

it('says on the Messages tab, and once, that conversations went away by themselves', async () => {
  const ben = world.person('本');
  await hearFrom([ben]);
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
