/*
 * Tests the Messages tab against a simulated world with a server and other people, in which the
 * app runs for `ann`. Before each test, the app is started and a new `MessagesController` is
 * created from its services. People then send messages, the test calls the controller or its
 * settings, and the outcome is read from the app, the navigator or the server's data. Much of this
 * arrives asynchronously, so such checks are wrapped in `eventually`.
 */
import { observable, runInAction } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Search } from '@/api/client/search';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { peopleOf } from '@/people/People';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import {
  ann,
  eventually,
  type Person,
  startWorldForEachTest,
  type TestApp,
  waitForUnwantedEffects,
  world,
} from '@/test/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { HEAD_HEIGHT, type ListScroller, MessagesController, ROW_HEIGHT } from './MessagesController';
import { runningSparklesOf } from './sparkle/RunningSparkles';

let app: TestApp;
let messages: MessagesController;

startWorldForEachTest();
beforeEach(async () => {
  app = await world.startApp(ann);
  messages = new MessagesController(app.services);
});
// Stops the controller's reaction. `messages` is read at this moment, so a controller that a test
// has put in its place is ended too.
afterEach(() => messages.end());

/** Lets each person send a message to the user. */
async function receiveFrom(people: Person[]) {
  for (const person of people) world.say(person, ann, 'hello');
  // Expects one row per person, so the list must be empty before the call and the people must
  // differ.
  await eventually(() => expect(messages.list.keys).toHaveLength(people.length));
}

describe('a pull to refresh on the Messages tab', () => {
  it('updates the names of chat partners', async () => {
    const ben = world.person('本');
    await receiveFrom([ben]);
    // Watching the row keeps the partner's profile up to date, so the first nickname can arrive
    // before the server changes it.
    messages.watchPartner(messages.list.keys[0]!);
    const nickname = () => peopleOf(app.services).getByImUid(ben.uid).nickname;
    await eventually(() => expect(nickname()).toBe('本'));
    // Changes the name only on the server, so the app has to fetch it again to show the new one.
    world.backend.users.patchProfile(ben.id, { nickname: '阿本' });
    await messages.refresh();
    await eventually(() => expect(nickname()).toBe('阿本'));
  });

  it('reports an error if the server can’t be reached', async () => {
    app.network.fault = 'offline';
    // Resolves even when the phone is offline. The failure can only be seen in `failed`, which the
    // next successful refresh clears.
    await messages.refresh();
    expect(messages.failed).toBe(true);
    app.network.repair();
    await messages.refresh();
    expect(messages.failed).toBe(false);
  });

  it('waits until the Sparkles (paid promotions) have loaded', async () => {
    const sparkles = createDeferred<undefined>();
    // Holds back only the first request. The load started below takes it, so `refresh` has to wait
    // for a request that was already running.
    vi.spyOn(Search, 'getCallingTop5').mockReturnValueOnce(sparkles.promise);
    void runningSparklesOf(app.services).load();
    let isRefreshing = true;
    const refreshing = messages.refresh().finally(() => {
      isRefreshing = false;
    });
    // Gives `refresh` time to finish too early, which the next line would notice.
    await waitForUnwantedEffects();
    expect(isRefreshing).toBe(true);
    sparkles.resolve(undefined);
    await refreshing;
    // An `undefined` response counts as a failed load, although `refresh` itself ends normally.
    expect(messages.failed).toBe(true);
  });
});

describe('showNextUnread', () => {
  /** Receives four messages and reads the second one from the top. */
  async function openListWithUnreadRows(maxOffset: number): Promise<ListScroller> {
    await receiveFrom(['一', '二', '三', '四'].map((name) => world.person(name)));
    // Leaves rows 0, 2 and 3 unread, so a correct search has to skip row 1.
    await app.im.conversations.updateRedDot(messages.list.get(messages.list.keys[1]!)!);
    const scroller = {
      offset: 0,
      maxOffset,
      // Stores the offset without limiting it, so the tests see exactly what the controller asked
      // for.
      scrollTo(offset: number) {
        scroller.offset = offset;
      },
    };
    messages.scroller = scroller;
    return scroller;
  }
  const offsetOfRow = (row: number) => HEAD_HEIGHT + row * ROW_HEIGHT;
  // The calls build on each other, because each one searches below the offset that the previous
  // one left.
  const offsetsAfterCalls = (scroller: ListScroller, calls: number) =>
    Array.from({ length: calls }, () => {
      messages.showNextUnread();
      return scroller.offset;
    });

  it('scrolls to the next unread conversation with each call, and finally back to the top', async () => {
    const scroller = await openListWithUnreadRows(1000);
    // These are 172, 172 + 2 × 68 = 308 and 376. After that no unread row is further down, so the
    // list returns to 0 and the round starts again.
    const expected = [offsetOfRow(0), offsetOfRow(2), offsetOfRow(3), 0, offsetOfRow(0)];
    expect(offsetsAfterCalls(scroller, 5)).toEqual(expected);
  });

  it('scrolls as far as possible if the next unread conversation is near the end of the list', async () => {
    // The limit is 182, so rows 2 and 3 both end up there. Once the list is at 182, neither counts
    // as below it, and the third call goes back to the top.
    const maxOffset = offsetOfRow(0) + 10;
    const scroller = await openListWithUnreadRows(maxOffset);
    expect(offsetsAfterCalls(scroller, 3)).toEqual([offsetOfRow(0), maxOffset, 0]);
  });
});

describe('"Ignore all unread"', () => {
  beforeEach(async () => {
    await receiveFrom([world.person('本'), world.person('猫')]);
    app.im.visits.set(3);
    // `ignoreAllUnread` toggles the panel instead of closing it explicitly, so it must be open
    // beforehand.
    messages.settings.togglePanel();
  });
  const ignoreAllUnread = async () => {
    // Not awaited yet, because it waits for the answer to the confirmation dialog, which the next
    // line gives by closing the top layer with `true`.
    const ignoring = messages.settings.ignoreAllUnread();
    navigator.close(navigator.top, true);
    await ignoring;
  };

  it('marks messages and profile visits as read, and closes the settings panel', async () => {
    await ignoreAllUnread();
    await eventually(() => expect(app.im.totalUnread).toBe(0));
    expect(messages.list.unread).toEqual([]);
    expect(messages.hasVisitors).toBe(false);
    expect(messages.settings.isPanelOpen).toBe(false);
  });

  it('is sent to the server when the phone is online again', async () => {
    app.network.fault = 'offline';
    await ignoreAllUnread();
    // The unread count drops on the phone even though the server can't be reached.
    await eventually(() => expect(app.im.totalUnread).toBe(0));
    app.network.repair();
    // Sends the change that was queued while offline, so the server's own records can be checked
    // right after it.
    await mutationQueueOf(app.services).flush();
    const stored = world.backend.messenger.history.conversations(ann.uid, new Map(), 1);
    expect(stored.map(({ unread }) => unread)).toEqual([0, 0]);
  });
});

describe('the privacy settings of the Messages tab', () => {
  // Changes the profile on the phone only, in an action so that MobX observers see all changes at
  // once.
  const changeProfile = (changes: object) =>
    runInAction(() => Object.assign(app.services.currentUser.profile, changes));
  beforeEach(() => switchesOf(app.services).refresh());

  it('open the membership page if a non-member tries to hide read receipts (a paid feature)', async () => {
    // An empty page stands in for the membership page, so that the navigator has something to open
    // for this route.
    navigator.pages.register([{ name: '/me_vip_pop', load: async () => ({ default: () => null }) }]);
    // The setter doesn't check the membership itself. It passes the request on to the switches,
    // which leave the setting off.
    messages.settings.setHidesReadReceipts(true);
    await eventually(() => expect(navigator.currentRouteName).toBe('/me_vip_pop'));
    expect(messages.settings.hidesReadReceipts).toBe(false);
  });

  it('let only verified users reject messages from unverified users', () => {
    messages.settings.setAcceptsOnlyVerified(true);
    // Verification is checked in the setter itself, before the switch is touched, so the dialog is
    // there without waiting.
    expect(navigator.top?.kind).toBe('dialog');
    expect(messages.settings.acceptsOnlyVerified).toBe(false);
  });

  it('are saved on the server', async () => {
    changeProfile({ isVerified: true });
    messages.settings.setAcceptsOnlyVerified(true);
    // The switch changes on the phone at once, while the server follows later.
    expect(messages.settings.acceptsOnlyVerified).toBe(true);
    const privacy = () => world.backend.users.get(ann.id)!.privacy;
    await eventually(() => expect(privacy().onlyAcceptVerifiedUserMsg).toBe(true));
  });

  it('let members turn read receipts off and on', () => {
    changeProfile({ vipLevel: 1 });
    messages.settings.setHidesReadReceipts(true);
    expect(messages.settings.hidesReadReceipts).toBe(true);
    messages.settings.setHidesReadReceipts(false);
    expect(messages.settings.hidesReadReceipts).toBe(false);
  });

  it('let users turn off “only verified senders” even if they are no longer verified', () => {
    changeProfile({ isVerified: true });
    messages.settings.setAcceptsOnlyVerified(true);
    changeProfile({ isVerified: false });
    // The profile is no longer verified, but `!isOn` is true, so the switch is turned without
    // asking for verification.
    messages.settings.setAcceptsOnlyVerified(false);
    expect(messages.settings.acceptsOnlyVerified).toBe(false);
  });
});

it('the Messages tab tells the user when conversations with deleted accounts are hidden', async () => {
  const ben = world.person('本');
  await receiveFrom([ben]);
  // Has to be observable, because the controller's reaction must run again when `shownTab`
  // changes.
  const root = observable({ shownTab: 'map' });
  Object.assign(app.services, { root });
  // Ends the first controller, so that only the new one can show the toast.
  messages.end();
  messages = new MessagesController(app.services);
  peopleOf(app.services).merge({ imUid: ben.uid, isDeleted: true });
  await eventually(() => expect(messages.list.keys).toEqual([]));
  // Removes any earlier toast, so the one checked below must come from the change of tab.
  overlay.closeToast();
  // The reaction runs as soon as this action ends, so the toast can be checked without
  // `eventually`.
  runInAction(() => {
    root.shownTab = 'chat';
  });
  expect(overlay.toast?.text).toBe('已自动清理无效会话');
  // The cleanup is marked as reported together with the toast, so returning to the tab doesn't
  // announce it again.
  expect(messages.list.deletedAccounts.hasUnreportedCleanup).toBe(false);
});
