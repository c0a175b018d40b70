import type { ConnectRouter } from '@connectrpc/connect';
import { autorun } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { navigator } from '@/app/navigation/Navigator';
import type { RootTab } from '@/app/navigation/RootTab';
import { startTestApp, type TestAppOptions } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { trackLifecycle } from './lifecycle';
import { RootController } from './RootController';

const load = async () => ({ default: () => null });

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 5, 1, 12) });
  for (const layer of navigator.openLayers) navigator.close(layer);
});
afterEach(() => {
  vi.useRealTimers();
});

async function openRoot(options: TestAppOptions = {}) {
  const events: string[] = [];
  const tabs: RootTab[] = (['map', 'near', 'post', 'chat', 'me'] as const).map((icon) => ({
    icon,
    label: 'home',
    load,
    onSelected: () => events.push(icon),
    onAppResumed: () => events.push(`${icon} resumed`),
    ...(icon === 'chat' && { onDoubleTap: () => events.push('next unread') }),
  }));
  const backEnd = (router: ConnectRouter) => router.service(Online, { saveData: () => ({}) });
  const app = await startTestApp({
    backEnd,
    preferences: { first_open: true, token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    ...options,
  });
  const root = new RootController(app.services, tabs);
  return { ...app, root, events };
}

const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000);

describe('RootController tabs', () => {
  it('call onSelected when the user switches tabs, and onDoubleTap for two quick taps on the selected tab', async () => {
    const { root, events } = await openRoot();
    root.onTabTapped(0);
    root.onTabTapped(3);
    root.onTabTapped(3);
    vi.advanceTimersByTime(400);
    root.onTabTapped(3);
    vi.advanceTimersByTime(200);
    root.onTabTapped(3);
    root.onTabTapped(3);
    expect(events).toEqual(['chat', 'next unread', 'next unread']);
    expect(root.selectedTab).toBe(3);
  });

  it('call onAppResumed of the selected tab when the user returns to the app', async () => {
    const { root, events, enterState } = await openRoot();
    root.showTab(3);
    const [, stop] = root.ready();
    events.length = 0;
    for (const state of ['inactive', 'resumed', 'hidden', 'resumed'] as const) enterState(state);
    expect(events).toEqual(['chat resumed']);
    stop!();
  });

  it('can’t be changed in teen mode, and show the reason', async () => {
    const { root, services } = await openRoot();
    services.store.setBool('teenage_mode', true);
    root.onTabTapped(2);
    expect(root.selectedTab).toBe(0);
    expect(navigator.top?.props.title).toBe('青少年模式');
  });

  it('close the drawer when a page switches to a tab', async () => {
    const { root } = await openRoot();
    root.drawer.showPanel();
    root.showTab(0);
    expect(root.drawer.isOpen).toBe(false);
  });

  it('report that the user is online at most every 2 minutes', async () => {
    const { root, calls, services } = await openRoot({
      preferences: { token: 'token-7', save_data_time: 'garbage' },
    });
    const reports = () => calls.filter((what) => what === 'SaveData').length;
    root.onTabSelected(1);
    await minutes(1);
    expect(services.store.getString('save_data_time')).toBe('2026-06-01 12:00:00');
    root.onTabSelected(2);
    await minutes(1);
    expect(reports()).toBe(1);
    root.onTabSelected(3);
    await minutes(0);
    expect(reports()).toBe(2);
  });
});

it('shows a guide on its own tab until it is dismissed', async () => {
  const { root, services } = await openRoot();
  const shown: string[] = [];
  const stop = autorun(() => shown.push(root.shownGuides.join()));
  root.showGuide('map');
  root.showGuide('near');
  root.showTab(1);
  root.showTab(0);
  root.dismissGuide('near');
  stop();
  expect(shown).toEqual(['', 'map', 'map,near', '', 'map,near', 'map']);
  expect(services.store.getBool('is_show_guid_near')).toBe(true);
});

it('closes the app when the user presses back twice within a second', async () => {
  const { root, calls } = await openRoot();
  root.drawer.showPanel();
  root.back();
  expect(root.drawer.isOpen).toBe(false);
  root.back();
  // The phone's clock is corrected meanwhile.
  vi.setSystemTime(Date.now() - 60_000);
  vi.advanceTimersByTime(1200);
  root.back();
  expect(overlay.toast?.text).toBe('再次点击返回则关闭Quon');
  expect(calls).not.toContain('left');
  vi.advanceTimersByTime(800);
  root.back();
  expect(calls).toContain('left');
});

describe('the splash ad', () => {
  it('closes after 3 s, after an error, and if no ad appears', async () => {
    for (const [event, ms] of [
      ['shown', 3000],
      ['failed', 0],
      [undefined, 4000],
    ] as const) {
      const { root } = await openRoot();
      root.splashAd.startTimeout();
      expect(root.showsSplashAd).toBe(true);
      root.splashAd.onSdkStarted();
      if (event) root.splashAd.onEvent(event);
      vi.advanceTimersByTime(Math.max(ms - 1, 0));
      expect(root.showsSplashAd).toBe(ms > 0);
      vi.advanceTimersByTime(1);
      expect(root.showsSplashAd).toBe(false);
    }
  });

  it('isn’t shown to members', async () => {
    const { root } = await openRoot({ replies: { profile: { userId: 7, vipLevel: 1 } } });
    expect(root.showsSplashAd).toBe(false);
  });
});

it('runs all start tasks even if one of them fails', async () => {
  const { root, calls, services } = await openRoot();
  vi.spyOn(services.im, 'ensureStarted').mockRejectedValueOnce(new Error('no IM server'));
  calls.length = 0;
  root.ready();
  await minutes(1);
  expect(calls).toEqual(
    expect.arrayContaining(['crash: no IM server', 'SaveDataWithProvinceCode', 'push', 'crash user 7']),
  );
  expect(services.push.needsLocalNotifications).toBe(true);
});

it('stops showing notifications itself when the push service can reach the phone', async () => {
  const backEnd = (router: ConnectRouter) => router.service(Online, { reportPushToken: () => ({}) });
  const { services } = await openRoot({ backEnd });
  vi.spyOn(services.device.push, 'token').mockResolvedValue('push-token');
  const { push } = services;
  const started = push.initPushService();
  await vi.advanceTimersByTimeAsync(4000);
  expect(push.needsLocalNotifications).toBe(true);
  await vi.advanceTimersByTimeAsync(2000);
  await started;
  expect(push.needsLocalNotifications).toBe(false);
});

it('updates an expired membership when the user returns to the app', async () => {
  const backEnd = (router: ConnectRouter) =>
    router.service(Product, { getMemberInfo: () => ({ vipLevel: 1, valid: false }) });
  const { services, enterState } = await openRoot({
    backEnd,
    replies: { profile: { userId: 7, imUid: 'quon-7', vipLevel: 1 } },
  });
  const stop = trackLifecycle(services);
  enterState('hidden');
  enterState('resumed');
  await vi.waitFor(() => expect(services.currentUser.isVip).toBe(false));
  stop();
});

it('pauses and resumes the instant messaging once, although the phone reports several states', async () => {
  const { services, enterState, calls } = await openRoot();
  const stop = trackLifecycle(services);
  const paused = vi.spyOn(services.im, 'onAppPaused');
  const resumed = vi.spyOn(services.im, 'onAppResumed');
  enterState('resumed');
  enterState('hidden');
  enterState('paused');
  enterState('inactive');
  expect(resumed).toHaveBeenCalledTimes(1);
  enterState('resumed');
  expect([paused.mock.calls.length, resumed.mock.calls.length]).toEqual([1, 1]);
  await minutes(0);
  expect(calls.filter((what) => what === 'SaveDataWithProvinceCode')).toHaveLength(1);
  expect(calls).not.toContain('GetMemberInfo');
  stop();
  enterState('hidden');
  expect(paused).toHaveBeenCalledTimes(1);
});
