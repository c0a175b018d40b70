import { expect, test, vi } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Search } from '@/api/schema/gen/search/v1/search_pb';
import { openController } from '@/app/navigation/testPage';
import { makeActiveUserList } from '@/city/users/makeActiveUserList';
import type { Position } from '@/device/positioning';
import { showNewUserOrClubBanner } from '@/im/service/showNewUserOrClubBanner';
import { startTestApp } from '@/start/startTestApp';
import { toWorld } from '@/ui_kit/map/mercator';
import { makeNearbyList } from '../near/makeNearbyList';
import { HomeController } from './HomeController';

const located = { permission_location: true, location_latitude: 31.23, location_longtitude: 121.47 };

test('refreshes the map and the nearby list when the user returns to the app after an hour', async () => {
  vi.stubGlobal('devicePixelRatio', 2);
  const { services, calls, enterState } = await startTestApp({ preferences: located });
  Object.assign(services.device.positioning, { isAllowed: async () => true });
  const { controller: home, end } = openController(() => new HomeController(services));
  home.map.camera.resize(375, 812);
  home.show('near');
  await vi.waitFor(() => expect(calls).toContain('QueryNearbyUser'));
  const now = vi.spyOn(Date, 'now');
  const callsAfter = async (minutesAway: number) => {
    calls.length = 0;
    enterState('hidden');
    now.mockReturnValue(Date.now() + minutesAway * 60_000);
    enterState('resumed');
    await new Promise((resolve) => setTimeout(resolve, 20));
    return calls.filter((call) => call === 'QueryMapHome' || call === 'QueryNearbyUser');
  };
  expect(await callsAfter(5)).toEqual([]);
  expect(await callsAfter(60)).toEqual(['QueryNearbyUser', 'QueryMapHome']);
  end();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('reloads the people on the map when teen mode is turned off', async () => {
  vi.stubGlobal('devicePixelRatio', 2);
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  let here = 3;
  const { services } = await startTestApp({
    preferences: { ...located, alreay_show_map: true },
    backEnd: (router) =>
      router.service(Search, {
        queryMapHome: () => ({ userList: [{ userId: here, lat: 31.23, lng: 121.47 }] }),
      }),
  });
  Object.assign(services.device.positioning, { isAllowed: async () => true });
  const { controller: home, end } = openController(() => new HomeController(services));
  home.map.camera.resize(375, 812);
  await vi.waitFor(() => expect(home.access).toBe('granted'));
  void home.startMap();
  const shown = () => home.map.markers.shownPeople.map(({ userId }) => userId);
  await vi.waitFor(() => expect(shown()).toEqual([3]));
  await services.store.setBool('teenage_mode', true);
  here = 5;
  await services.store.setBool('teenage_mode', false);
  await vi.waitFor(() => expect(shown()).toEqual([5]));
  end();
  vi.unstubAllGlobals();
});

test('applies the saved filter when the nearby list is opened right after the start', async () => {
  const requests: boolean[] = [];
  const { services } = await startTestApp({
    preferences: { ...located, token: 'token-7' },
    replies: {
      profile: { userId: 7, imUid: 'quon-7', vipLevel: 1 },
      '7_filter_items': { is_open: true, is_verified: true },
    },
    backEnd: (router) =>
      router.service(Search, {
        queryNearbyUser({ isVerified }) {
          requests.push(isVerified);
          return {};
        },
      }),
  });
  const { controller: home, end } = openController(() => new HomeController(services));
  home.show('near');
  await vi.waitFor(() => expect(requests).toEqual([true]));
  end();
});

test('removes the cached people from all nearby lists when the filter changes', async () => {
  const cached = { list: [{ userId: 3, avatar: 'https://cdn.quon.test/3.jpg' }] };
  const phone = {
    preferences: { ...located, token: 'token-7' },
    replies: {
      profile: { userId: 7, imUid: 'quon-7' },
      nearby_list: cached,
      nearby_user_list_310000: cached,
      nearby_user: cached,
    },
  };
  const { services } = await startTestApp(phone);
  const { controller: home, end } = openController(() => new HomeController(services));
  await home.filter.restore();
  const shown = async (list: ReturnType<typeof makeActiveUserList>) => {
    await list.restore();
    return list.items.map(({ userId }) => userId);
  };
  const lists = () => [home.nearbyList, makeActiveUserList(services, '310000', home.filter)];
  home.filter.change({ ...home.filter.current, isList: true });
  expect(await Promise.all(lists().map(shown))).toEqual([[3], [3]]);
  home.filter.change({ ...home.filter.current, isOpen: true });
  await vi.waitFor(async () => expect(await services.cache.readMap('nearby_list')).toBeUndefined());
  const fresh = [makeNearbyList(services, home.filter), makeActiveUserList(services, '310000', home.filter)];
  expect(await Promise.all(fresh.map(shown))).toEqual([[], []]);
  expect(await services.cache.readMap('nearby_user')).toBeDefined();
  end();
});

test('keeps the map at another place when the user returns after an hour and nobody is left there', async () => {
  vi.stubGlobal('devicePixelRatio', 2);
  const { services, calls, enterState } = await startTestApp({
    preferences: located,
    backEnd: (router) => router.service(Search, { queryMapHome: () => ({}) }),
  });
  Object.assign(services.device.positioning, { isAllowed: async () => true });
  const { controller: home, end } = openController(() => new HomeController(services));
  const { camera } = home.map;
  camera.resize(375, 812);
  camera.setView({ centre: toWorld({ latitude: 39.9, longitude: 116.4 }), zoom: 11 }, 'gesture');
  await vi.waitFor(() => expect(home.access).toBe('granted'));
  enterState('hidden');
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
  enterState('resumed');
  await vi.waitFor(() => expect(home.map.isLoading).toBe(false));
  expect(calls.filter((call) => call === 'QueryMapHome')).toHaveLength(1);
  expect(camera.zoom).toBe(11);
  end();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('tries again to find the user’s position when they return to the map', async () => {
  vi.useFakeTimers();
  const { services } = await startTestApp({ preferences: { permission_location: true } });
  const locate = vi.fn(async (): Promise<Position | undefined> => undefined);
  Object.assign(services.device.positioning, { isAllowed: async () => true, locate });
  const { controller: home, end } = openController(() => new HomeController(services));
  void home.startMap();
  await vi.advanceTimersByTimeAsync(20_000);
  const munich = { latitude: 48.137, longitude: 11.575 };
  locate.mockResolvedValue(munich);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(services.location.position).toBeUndefined();
  void home.startMap();
  await vi.advanceTimersByTimeAsync(0);
  expect(services.location.position).toEqual(munich);
  end();
  vi.useRealTimers();
});

test('adds several newly announced places to the map with a single request', async () => {
  vi.stubGlobal('devicePixelRatio', 2);
  const clubList = [6, 7].map((id) => ({ id, lat: 31.23, lng: 121.47 }));
  const { services, calls } = await startTestApp({
    preferences: located,
    backEnd: (router) => router.service(Search, { queryMapHome: () => ({ clubList }) }),
  });
  Object.assign(services.device.positioning, { isAllowed: async () => true });
  const { controller: home, end } = openController(() => new HomeController(services));
  home.map.camera.resize(375, 812);
  await vi.waitFor(() => expect(home.access).toBe('granted'));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  for (const { id } of clubList) {
    showNewUserOrClubBanner(services, { kind: 'place', id, avatar: '', title: '湖边' });
  }
  await vi.advanceTimersByTimeAsync(1000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(home.map.markers.shownPlaces).toHaveLength(2));
  expect(calls.filter((call) => call === 'QueryMapHome')).toHaveLength(1);
  end();
  vi.unstubAllGlobals();
});

test('hides the button for placing a pin when the user dismisses it', async () => {
  const { services } = await startTestApp({
    preferences: located,
    backEnd: (router) =>
      router.service(Product, { getShadowList: () => ({ list: [{ shadowNumber: 701 }] }) }),
  });
  services.currentUser.profile.shadowCount = 1;
  const { controller: home, end } = openController(() => new HomeController(services));
  await vi.waitFor(() => expect(home.pins.unplaced).toBeDefined());
  await home.showPin(home.pins.unplaced!);
  expect(home.showsPinButton).toBe(true);
  home.setPinButtonHidden(true);
  expect(home.showsPinButton).toBe(false);
  end();
});

test('closes the filter panel even if the location permission was revoked while it was open', async () => {
  const { services } = await startTestApp({ preferences: located });
  const { controller: home, end } = openController(() => new HomeController(services));
  await services.location.checkPermission();
  home.toggleFilterPanel();
  Object.assign(services.device.positioning, { isAllowed: async () => false });
  await services.location.checkPermission();
  home.toggleFilterPanel();
  expect([home.access, home.isFilterPanelOpen]).toEqual(['refused', false]);
  end();
});
