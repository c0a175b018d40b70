/*
 * Tests the account switches in a running app against a simulated back end. The tests act through
 * `switches`, then compare what the app shows with what the back end has stored. A new world,
 * person and app are set up before each test. Changes travel through the mutation queue, so a test
 * either polls with `eventually` or flushes the queue before it checks the server.
 */
import { Code, type Interceptor } from '@connectrpc/connect';
import { autorun, runInAction } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Backoff } from '@/api/client/Backoff';
import { ImUser } from '@/api/client/im';
import { UserSetting } from '@/api/client/user';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { peopleOf } from '@/people/People';
import { AppWorld, eventually, type Person, type TestApp } from '@/test/testWorld';
import { type AccountSwitches, switchesOf } from './AccountSwitches';

let world: AppWorld;
let ann: Person;
let app: TestApp;
let switches: AccountSwitches;

beforeEach(async () => {
  world = await AppWorld.start();
  ann = world.person('安');
  app = await world.startApp(ann);
  switches = switchesOf(app.services);
});
afterEach(async () => {
  vi.restoreAllMocks();
  await world.end();
});

/**
 * A function rather than a constant, so that each check, including those repeated by `eventually`,
 * reads the current settings.
 */
const serverSettings = () => world.backend.users.get(ann.id)!.settings;

/**
 * Changes the settings without the app's mutation queue, as another device would. The current
 * settings are spread first, so those not named in `changes` keep their values.
 */
const changeOnServer = (changes: Partial<ReturnType<typeof serverSettings>>) =>
  world.backend.users.patch(ann.id, { settings: { ...serverSettings(), ...changes } });

/**
 * Names no kind of mutation, so that the flush covers the mutes of notice channels as well as the
 * settings.
 */
const sendPendingMutations = () => mutationQueueOf(app.services).flush();

/** Makes the app treat the user as a member, although the server doesn't. */
const pretendMembership = () =>
  runInAction(() => {
    // This makes `isVip` true, so `turn` changes a switch for members instead of opening the
    // membership offer.
    app.services.currentUser.profile.vipLevel = 1;
  });

describe('AccountSwitches.turn', () => {
  // Loads the switches first, so that each change starts from a known value and not from
  // undefined.
  beforeEach(() => switches.refresh());

  it('sends a privacy setting to the server at once', async () => {
    switches.turn('hiddenMap', true);
    await eventually(() => expect(serverSettings().hiddenMap).toBe(true));
  });

  it('sends a notification setting to the server only after a delay', async () => {
    switches.turn('pushLike', false);
    switches.turn('hiddenMap', true);
    await eventually(() => expect(serverSettings().hiddenMap).toBe(true));
    expect(serverSettings().pushLike).toBe(true);
    await sendPendingMutations();
    expect(serverSettings().pushLike).toBe(false);
  });

  it('mutes the system chat about likes when like notifications are turned off', async () => {
    const setMute = vi.spyOn(ImUser, 'setMute');
    switches.turn('pushLike', false);
    await sendPendingMutations();
    // Muting is the inverse of the switch: turning `pushLike` off queues a mute with `to: true`.
    // Comparing the whole list of calls also proves that there was exactly one.
    expect(setMute.mock.calls).toEqual([[true, 'QUON_PUSH_LIKE']]);
  });

  it('turns a switch back if the server refuses the change', async () => {
    pretendMembership();
    switches.turn('hiddenOnline', true);
    // The new value shows before the server has answered. The refusal then arrives through the
    // queue's subscription and rolls it back.
    expect(switches.isOn('hiddenOnline')).toBe(true);
    await eventually(() => expect(switches.isOn('hiddenOnline')).toBe(false));
    expect(serverSettings().hiddenOnline ?? false).toBe(false);
  });

  it('keeps the new setting when the response to an earlier request arrives', async () => {
    const refreshing = switches.refresh();
    // The refresh began before this change, so its reply still says false. `SwitchGroup.refresh`
    // prefers a value that the user has set since the request, so true wins.
    switches.turn('hiddenMap', true);
    await refreshing;
    expect(switches.isOn('hiddenMap')).toBe(true);
  });
});

describe('AccountSwitches.refresh', () => {
  it('leaves the switches undefined when the first request fails', async () => {
    world.backend.faults.add({
      path: '/user.v1.UserSetting/GetUserSetting',
      code: Code.Unavailable,
      count: 1,
    });
    await switches.refresh();
    // Without a reply, the group returns before it writes any values. Undefined therefore means
    // "not known", which differs from off.
    expect(switches.isOn('hiddenMap')).toBeUndefined();
  });

  it('ignores a response that arrives after a logout', async () => {
    navigator.pages.register([{ name: '/login_login_main', load: async () => ({ default: () => null }) }]);
    const released = createDeferred();
    // Lets the request reach the back end and holds back only the reply, so that the logout can
    // happen between the two.
    const delayReply: Interceptor = (next) => async (call) => {
      const reply = await next(call);
      if (call.method.name === 'GetUserSetting') await released.promise;
      return reply;
    };
    const { services } = await world.openApp(ann, { interceptors: [delayReply] });
    const earlier = switchesOf(services);
    const refreshing = earlier.refresh();
    await services.currentUser.logout({ isAccountDeleted: true });
    // Must come after the logout. By then the session's signal is aborted, so the group drops the
    // reply although it is valid.
    released.resolve();
    await refreshing;
    expect(earlier.isOn('hiddenMap')).toBeUndefined();
  });

  it('runs automatically whenever a page with a switch opens', async () => {
    let shown: boolean | undefined;
    // Stands for a page: MobX counts the `autorun` as an observer of the switch, which triggers
    // the refresh. Calling the returned function ends the observation.
    const openPage = () =>
      autorun(() => {
        shown = switches.isOn('hiddenMap');
      });
    const closePage = openPage();
    expect(shown).toBeUndefined();
    await eventually(() => expect(shown).toBe(false));
    // The callback runs only when a switch goes from unobserved to observed. If this observer
    // stayed, opening the page again would start no refresh.
    closePage();
    // The refresh may still be loading other switches. Until it ends, no new refresh starts.
    await switches.refresh();

    changeOnServer({ hiddenMap: true });
    openPage();
    // The old value appears first, so the later true must come from the refresh that opening the
    // page started.
    expect(shown).toBe(false);
    await eventually(() => expect(shown).toBe(true));
  });

  it('runs automatically when a membership begins', async () => {
    changeOnServer({ hiddenOnline: true });
    await switches.refresh();
    // The server reports the switch as off, despite the stored true, while the user has no
    // membership.
    expect(switches.isOn('hiddenOnline')).toBe(false);
    world.backend.memberships.extend(ann.id, { months: 1, level: 1, product: 'gift' });
    // Updates `isVip`, which `AccountSwitches` watches. The test doesn't call `refresh` again
    // itself.
    await app.services.currentUser.refreshMemberInfo();
    await eventually(() => expect(switches.isOn('hiddenOnline')).toBe(true));
  });

  it('is retried after an error, without resetting the delay between retries', async () => {
    // Only one of the two groups fails. The backoff may be reset only when both have answered, so
    // the privacy group's success must not reset it.
    world.backend.faults.add({ path: '/user.v1.UserSetting/GetUserSetting', code: Code.Internal });
    // A wait that never ends keeps the retry from starting during the test.
    const wait = vi.spyOn(Backoff.prototype, 'wait').mockImplementation(() => new Promise(() => {}));
    const reset = vi.spyOn(Backoff.prototype, 'reset');
    await switches.refresh();
    expect(wait).toHaveBeenCalled();
    // Other parts of the app may reset their own backoffs, so only those that wait now are checked.
    for (const backoff of wait.mock.contexts) expect(reset.mock.contexts).not.toContain(backoff);
  });
});

describe('the membership badge on the user’s own page', () => {
  const badge = () => peopleOf(app.services).get(ann.id).vipLevel;

  beforeEach(async () => {
    await app.services.currentUser.refreshCurrentUserIfSet();
    await switches.refresh();
    pretendMembership();
    expect(badge()).toBe(1);
    // Sets `showVip` in the user's own profile at once, which takes the badge from 1 to 0. The
    // request itself is still waiting in the queue when each test starts.
    switches.turn('showVip', false);
  });

  it('disappears as soon as the user turns off the setting `showVip`', () => {
    expect(badge()).toBe(0);
  });

  it('stays hidden if a late response contains the setting from before the user hid the badge', () => {
    // Imitates the late response. The merged true must lose to the change that the user has just
    // made.
    peopleOf(app.services).merge({ userId: ann.id, showVip: true });
    expect(badge()).toBe(0);
  });

  it('reappears if the server refuses the user’s request to hide the badge', async () => {
    // There is still time to add the fault here, because `turn` delays the request until the flush
    // below.
    world.backend.faults.add({
      path: '/user.v1.UserSetting/UpdateUserSetting',
      code: Code.FailedPrecondition,
      count: 1,
    });
    await sendPendingMutations();
    expect(badge()).toBe(1);
  });
});

describe('AccountSwitches.turnOn', () => {
  it('sends no request for switches that are already on', async () => {
    await switches.turnOn(['hiddenMap']);
    // Spies only after `hiddenMap` has been turned on, so that its request isn't counted. The
    // second call then sends one request for each of the two remaining switches.
    const update = vi.spyOn(UserSetting, 'updateUserSetting');
    expect(await switches.turnOn(['hiddenMap', 'hiddenIncity', 'hiddenNearby'])).toBe('confirmed');
    expect(update.mock.calls).toEqual([[{ hiddenIncity: true }], [{ hiddenNearby: true }]]);
    expect(serverSettings()).toMatchObject({ hiddenMap: true, hiddenIncity: true, hiddenNearby: true });
  });
});
