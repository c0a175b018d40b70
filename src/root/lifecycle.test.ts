/*
 * Drives an app through lifecycle states with `enterState` and checks what pauses, resumes or gets
 * reported to the server. Some tests use `startTestApp` and look at spies or at the recorded
 * `calls`; those about logins and other devices need an `AppWorld` with its own back end.
 * `trackLifecycle` returns a disposer, which a test either hands to `onTestFinished` or calls
 * itself to imitate the root screen closing. Work started by a return to the app is not awaited by
 * the listener, so such results are polled.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { startTestApp } from '@/test/startTestApp';
import { AppWorld, eventually } from '@/test/testWorld';
import { trackLifecycle } from './lifecycle';

vi.setConfig({ testTimeout: 30_000 });

describe('when the user returns to the app', () => {
  const signedIn = {
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
  };

  // The first state of each list is the way out of the app, and the remaining ones are the way
  // back. The clock jumps between the two.
  it.each([
    ['the app was hidden', ['hidden', 'inactive', 'resumed']],
    ['the phone had frozen the app', ['paused', 'hidden', 'resumed']],
    ['the app’s window was visible behind another one', ['inactive', 'resumed']],
  ] as const)('outdated content is refreshed once after two hours in which %s', async (_, states) => {
    const { services, enterState } = await startTestApp();
    const refresh = vi.fn();
    services.device.lifecycle.refreshWhenOutdated(refresh);
    const [leave, ...comeBack] = states;
    enterState(leave);
    // The spy still calls the real clock while the argument is computed, so the mocked time is the
    // present plus two hours. It must be set after the app has left, or no time would seem to
    // pass.
    const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2 * 60 * 60_000);
    onTestFinished(() => clock.mockRestore());
    for (const state of comeBack) enterState(state);
    expect(refresh).toHaveBeenCalledOnce();
  });

  /** The user leaves the app and returns. A phone can report several states on the way. */
  const leaveAndReturn = ['resumed', 'hidden', 'paused', 'inactive', 'resumed'] as const;

  it('the chat connection resumes only once, even if the phone reports several state changes', async () => {
    const { services, enterState } = await startTestApp(signedIn);
    onTestFinished(trackLifecycle(services));
    // The spies come after `trackLifecycle`, because that function calls `onAppResumed` once
    // itself. Spying earlier would count two resumes instead of one.
    const onAppPaused = vi.spyOn(services.im, 'onAppPaused');
    const onAppResumed = vi.spyOn(services.im, 'onAppResumed');
    // The leading `resumed` does nothing because no pause has been recorded. `hidden` records one,
    // `paused` finds it already set, and the first visible state after that clears it, so further
    // visible states are ignored.
    for (const state of leaveAndReturn) enterState(state);
    expect(onAppPaused).toHaveBeenCalledTimes(1);
    expect(onAppResumed).toHaveBeenCalledTimes(1);
  });

  it('the app reports the user as online only once', async () => {
    const { services, enterState, calls } = await startTestApp(signedIn);
    onTestFinished(trackLifecycle(services));
    for (const state of leaveAndReturn) enterState(state);
    // The report follows an asynchronous permission check, so the test first waits for one call
    // and then counts them.
    await vi.waitFor(() => expect(calls).toContain('SaveDataWithProvinceCode'));
    expect(calls.filter((call) => call === 'SaveDataWithProvinceCode')).toHaveLength(1);
  });
});

it('after the root screen has closed, the chat connection ignores changes of the app’s state', async () => {
  const { services, enterState } = await startTestApp();
  const onAppPaused = vi.spyOn(services.im, 'onAppPaused');
  const stopTracking = trackLifecycle(services);
  stopTracking();
  enterState('hidden');
  expect(onAppPaused).not.toHaveBeenCalled();
});

it('after a logout while the app is hidden, the next login connects to the chat server', async () => {
  // Registers an empty login page, so that the route exists without the real screen.
  navigator.pages.register([{ name: '/login_login_main', load: async () => ({ default: () => null }) }]);
  const world = await AppWorld.start();
  onTestFinished(() => world.end());
  const ann = world.person('安');
  const { services, im, enterState, logIn } = await world.startApp(ann);
  await services.im.ensureStarted();
  const closeRoot = trackLifecycle(services);
  enterState('hidden');
  await services.currentUser.logout();
  // The disposer runs before the app becomes visible, so no listener is left to resume messaging
  // for the user who has logged out.
  closeRoot();
  enterState('resumed');

  await logIn(ann);
  // Tracking again is what ends the pause left over from the previous user, since `trackLifecycle`
  // calls `onAppResumed` before it starts to listen. Without that call, the connection would stay
  // paused.
  trackLifecycle(services);
  await services.im.ensureStarted();
  await eventually(() => expect(im.connection.isSessionReady()).toBe(true));
});

it.each([
  ['determines their location if they have allowed this', true],
  ['doesn’t determine their location without permission', false],
])('when the user returns, the app %s', async (_, hasAgreed) => {
  const { services, calls, enterState } = await startTestApp({
    preferences: { permission_location: hasAgreed },
  });
  const position = { latitude: 39.9, longitude: 116.4 };
  // The phone grants the permission in both cases. It may remember that from an earlier installation.
  Object.assign(services.device.positioning, { isAllowed: async () => true, locate: async () => position });
  trackLifecycle(services);
  enterState('hidden');
  enterState('resumed');
  // The location step is awaited before this call is sent. Once the call appears, the position is
  // final, so `undefined` really means that nothing was located.
  await expect.poll(() => calls).toContain('SaveDataWithProvinceCode');
  expect(services.location.position).toEqual(hasAgreed ? position : undefined);
});

it('a phone stops reporting the user’s position while the user is active on another device', async () => {
  const world = await AppWorld.start();
  onTestFinished(() => world.end());
  const ann = world.person('安');
  const { services, im, enterState } = await world.startApp(ann);
  await services.im.ensureStarted();
  const expectReportedLatitude = (latitude: number) =>
    expect(world.backend.users.presence(ann.id)).toMatchObject({ lat: latitude, lng: 121.4 });
  const moveTo = (latitude: number) =>
    Promise.all([
      services.store.setDouble('location_latitude', latitude),
      services.store.setDouble('location_longtitude', 121.4),
    ]);
  await moveTo(31.2);
  // Makes a request while the stored latitude is 31.2, so that the back end has a known position
  // before the other device connects.
  await services.bans.refresh();
  expectReportedLatitude(31.2);

  await world.connectOtherDevice(ann);
  await eventually(() => expect(im.isUsedOnOtherDevice).toBe(true));
  await moveTo(39.9);
  trackLifecycle(services);
  for (const state of ['hidden', 'resumed'] as const) enterState(state);
  // An awaited request gives the phone an opportunity to report 39.9. Without it, the last check
  // could pass merely because nothing had been sent yet.
  await services.currentUser.refreshCurrentUserIfSet();
  expectReportedLatitude(31.2);
});
