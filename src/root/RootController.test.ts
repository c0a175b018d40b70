/*
 * Tests RootController against a test app with fake timers, without rendering any component.
 * openRoot builds the services, five fake tabs that log their callbacks, and the controller; each
 * test then calls the controller as the screen would and checks its state, the log or the recorded
 * calls. openRoot doesn't call ready(), so the splash ad is open at first and no timeout runs
 * until a test starts one. Tests that need the lifecycle or links call ready() themselves.
 */
import type { ConnectRouter } from '@connectrpc/connect';
import { autorun } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { navigator } from '@/app/navigation/Navigator';
import type { RootTab } from '@/app/navigation/RootTab';
import { startTestApp, type TestAppOptions } from '@/test/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { RootController } from './RootController';

beforeEach(() => {
  // Months count from 0, so this is noon on 1 June 2026 in local time, the time that the online
  // report test expects to find in the store.
  vi.useFakeTimers({ now: new Date(2026, 5, 1, 12) });
  // All the tests here share one navigator, so a dialog or page that one test leaves open would
  // still be on top in the next.
  for (const layer of navigator.openLayers) navigator.close(layer);
});
afterEach(() => {
  vi.useRealTimers();
});

/** Opens the root screen of a signed-in user. `tabEvents` lists the calls of the tabs' callbacks. */
async function openRoot(options: TestAppOptions = {}) {
  // Tests empty this array by setting its length to 0, because the callbacks below keep pushing to
  // the same array.
  const tabEvents: string[] = [];
  const tabs: RootTab[] = (['map', 'near', 'post', 'chat', 'me'] as const).map((name) => ({
    name,
    label: 'home',
    // RootController never loads a tab's page, so an empty component is enough.
    load: async () => ({ default: () => null }),
    onSelected: () => tabEvents.push(`${name} selected`),
    onAppResumed: () => tabEvents.push(`${name} resumed`),
    onDoubleTap: () => tabEvents.push(`${name} double-tapped`),
  }));
  // The options replace whole defaults and aren't merged with them: a test that passes
  // `preferences` must repeat the token, and one that passes `profile` must repeat the user's ids.
  const app = await startTestApp({
    backEnd: (router: ConnectRouter) => router.service(Online, { saveData: () => ({}) }),
    preferences: { first_open: true, token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    ...options,
  });
  const root = new RootController(app.services, tabs);
  return { ...app, root, tabEvents };
}

describe('a tab of the root screen', () => {
  it('calls onSelected only when the user switches to it from another tab', async () => {
    const { root, tabEvents } = await openRoot();
    root.onTabSelected('map');
    root.onTabSelected('chat');
    // 400 ms is more than DOUBLE_TAP_MS (300), so the next tap is a single one. It reaches
    // showTab, which returns early because chat is already shown.
    vi.advanceTimersByTime(400);
    root.onTabSelected('chat');
    expect(tabEvents).toEqual(['chat selected']);
    expect(root.shownTab).toBe('chat');
  });

  it('calls onDoubleTap exactly once per double tap', async () => {
    const { root, tabEvents } = await openRoot();
    // showTab doesn't go through the tap detection, so the first onTabSelected below counts as a
    // first tap.
    root.showTab('chat');
    tabEvents.length = 0;

    root.onTabSelected('chat');
    vi.advanceTimersByTime(200);
    root.onTabSelected('chat');
    expect(tabEvents).toEqual(['chat double-tapped']);

    // This tap follows the double tap without delay. It must begin a new pair; if it were paired
    // with the tap before it, three quick taps would count as two double taps.
    root.onTabSelected('chat');
    expect(tabEvents).toEqual(['chat double-tapped']);
    root.onTabSelected('chat');
    expect(tabEvents).toEqual(['chat double-tapped', 'chat double-tapped']);
  });

  it('calls onAppResumed only if it is the selected tab', async () => {
    const { root, tabEvents, enterState } = await openRoot();
    root.showTab('chat');
    const disposers = root.ready();
    tabEvents.length = 0;
    // The app becomes resumed twice, but one event is expected: going inactive doesn't hide the
    // app, so returning from there must not count as well.
    for (const state of ['inactive', 'resumed', 'hidden', 'resumed'] as const) enterState(state);
    expect(tabEvents).toEqual(['chat resumed']);
    for (const dispose of disposers) dispose();
  });

  it('can’t be opened in teen mode, and a dialog says why', async () => {
    const { root, services } = await openRoot();
    services.store.setBool('teenage_mode', true);
    root.onTabSelected('post');
    expect(root.shownTab).toBe('map');
    expect(navigator.top?.props.title).toBe('青少年模式');
  });

  it('closes an open drawer when selected', async () => {
    const { root } = await openRoot();
    root.drawer.showPanel();
    // The map tab is already shown, so this fails if showTab compares the names before it hides
    // the drawer.
    root.showTab('map');
    expect(root.drawer.isOpen).toBe(false);
  });
});

it('switching tabs reports the user as online, at most once every 2 minutes', async () => {
  const { root, calls, services } = await openRoot({
    preferences: { token: 'token-7', save_data_time: 'not a time' },
  });
  const countReports = () => calls.filter((call) => call === 'SaveData').length;
  // The stored time can't be parsed, so the elapsed time is NaN and a report is due at 12:00:00.
  root.showTab('near');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(services.store.getString('save_data_time')).toBe('2026-06-01 12:00:00');

  // It is 12:01:00 now. 60,000 ms have passed, less than the interval of 120,000, so nothing is
  // sent.
  root.showTab('post');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(countReports()).toBe(1);

  // At 12:02:00 exactly 120,000 ms have passed. The interval excludes its upper end, so a report
  // is due again.
  root.showTab('chat');
  // Advancing by 0 ms moves no clock, but lets the pending promises of the request continue.
  await vi.advanceTimersByTimeAsync(0);
  expect(countReports()).toBe(2);
});

it('a guide opens only after the splash ad, so that the back button can’t close it unseen', async () => {
  const { root } = await openRoot();
  // The request is kept while the ad hides it, so closing the ad is enough to make the guide
  // appear.
  root.showGuide('map');
  expect(root.shownGuides).toEqual([]);
  root.splashAd.close();
  expect(root.shownGuides).toEqual(['map']);
});

it('a guide appears only on its own tab, until the user closes the guide', async () => {
  const { root, services } = await openRoot();
  root.splashAd.close();
  const shown: string[] = [];
  const stop = autorun(() => shown.push(`${root.shownTab} tab: ${root.shownGuides.join(', ')}`));
  // The autorun has already run once. This guide belongs to another tab, but shownGuides returns a
  // new empty array, which MobX treats as a change, hence the second 'map tab: ' entry.
  root.showGuide('feed');
  root.showGuide('map');
  // This guide explains the list of people nearby, which is also on the map tab.
  root.showGuide('near');
  // The tab and its guides change in one action, so the log gets one entry and never pairs the new
  // tab with the old guides.
  root.showTab('post');
  root.showTab('map');
  root.dismissGuide('near');
  stop();
  expect(shown).toEqual([
    'map tab: ',
    'map tab: ',
    'map tab: map',
    'map tab: map, near',
    'post tab: feed',
    'map tab: map, near',
    'map tab: map',
  ]);
  // Despite its name, this key is set to true when the user closes the guide.
  expect(services.store.getBool('is_show_guid_near')).toBe(true);
});

it('a link that arrives after a logout isn’t opened until the next login', async () => {
  navigator.pages.register([{ name: '/user_user_home', load: async () => ({ default: () => null }) }]);
  const { root, services } = await openRoot();
  // Only the immediate effects of ready() matter here, such as telling `links` that the root
  // screen is open, so the watchers are stopped at once.
  for (const dispose of root.ready()) dispose();
  root.close();
  services.links.handlePushClick({ link: 'quonapp://user?id=6' });
  expect(navigator.openLayers).toEqual([]);
  // The same controller stands in for the one of the next login. Its ready() calls
  // links.onRootOpened(), which opens the waiting link.
  for (const dispose of root.ready()) dispose();
  expect(navigator.currentRouteName).toBe('/user_user_home');
});

describe('the back button', () => {
  it('closes an open drawer instead of the app', async () => {
    const { root } = await openRoot();
    root.drawer.showPanel();
    root.back();
    expect(root.drawer.isOpen).toBe(false);
  });

  it('closes the app only if it is pressed twice within a second', async () => {
    const { root, calls } = await openRoot();
    root.back();
    // 1200 ms is more than DOUBLE_BACK_MS (1000), so the second press only starts a new pair. The
    // third comes 800 ms after it and completes that pair.
    vi.advanceTimersByTime(1200);
    root.back();
    expect(overlay.toast?.text).toBe('再次点击返回则关闭Quon');
    expect(calls).not.toContain('left');

    vi.advanceTimersByTime(800);
    root.back();
    expect(calls).toContain('left');
  });

  it('doesn’t mistake two slow presses for a double press if the phone’s clock changes', async () => {
    const { root, calls } = await openRoot();
    root.back();
    // With the clock set back by 60 s, the system time between the presses is -58,800 ms. A plain
    // check for less than 1000 ms would take that for a double press.
    vi.setSystemTime(Date.now() - 60_000);
    vi.advanceTimersByTime(1200);
    root.back();
    expect(calls).not.toContain('left');
  });
});

describe('the start screen with an ad', () => {
  it.each([
    ['3 s after the ad has appeared', { event: 'shown', closesAfterMs: 3000 }],
    ['4 s after the start if no ad appears', { event: undefined, closesAfterMs: 4000 }],
  ] as const)('closes %s', async (_, { event, closesAfterMs }) => {
    const { root } = await openRoot();
    root.splashAd.startTimeout();
    root.splashAd.onSdkStarted();
    // Before this, the timer is due at 4000 ms. 'shown' replaces it with one of 3000 ms, counted
    // from the appearance.
    if (event) root.splashAd.onEvent(event);
    // Stopping 1 ms early and then adding it checks the exact moment of closing.
    vi.advanceTimersByTime(closesAfterMs - 1);
    expect(root.showsSplashAd).toBe(true);
    vi.advanceTimersByTime(1);
    expect(root.showsSplashAd).toBe(false);
  });

  it('closes 3 s after the start if the ad SDK isn’t ready by then', async () => {
    const { root } = await openRoot();
    root.splashAd.startTimeout();
    vi.advanceTimersByTime(2999);
    expect(root.showsSplashAd).toBe(true);
    vi.advanceTimersByTime(1);
    expect(root.showsSplashAd).toBe(false);
  });

  it('closes immediately if the ad can’t be loaded', async () => {
    const { root } = await openRoot();
    root.splashAd.startTimeout();
    root.splashAd.onSdkStarted();
    expect(root.showsSplashAd).toBe(true);
    root.splashAd.onEvent('failed');
    expect(root.showsSplashAd).toBe(false);
  });

  it('disappears when the user becomes a member', async () => {
    const { root, services } = await openRoot();
    root.splashAd.startTimeout();
    expect(root.showsSplashAd).toBe(true);
    // No time passes here, so the ad's own timer can't be what hides it: showsSplashAd checks the
    // membership as well.
    await services.currentUser.changeProfile({ vipLevel: 1 });
    expect(root.showsSplashAd).toBe(false);
  });

  it('isn’t shown to members', async () => {
    const { root } = await openRoot({ replies: { profile: { userId: 7, imUid: 'quon-7', vipLevel: 1 } } });
    root.splashAd.startTimeout();
    expect(root.showsSplashAd).toBe(false);
  });
});
