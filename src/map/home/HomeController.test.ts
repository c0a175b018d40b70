/*
 * Tests the controller of the Home tab in a test app whose preferences and server replies are
 * chosen by the test. `openHome` starts the app with a known position, opens the controller and
 * waits for access to the location. The tests then act on the controller, the stored settings or
 * the app's lifecycle, and check the controller's state or the names of the requests in `calls`.
 * Much of this work isn't awaited by the controller, so many checks are repeated with `vi.waitFor`
 * until they hold. Tests that need a different start call `startTestApp` themselves.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Search } from '@/api/schema/gen/search/v1/search_pb';
import { openController } from '@/app/navigation/testPage';
import { makeActiveUserList } from '@/city/users/makeActiveUserList';
import type { Position } from '@/device/positioning';
import { showNewUserOrClubBanner } from '@/im/service/showNewUserOrClubBanner';
import { startTestApp, type TestAppOptions } from '@/test/startTestApp';
import { toWorld } from '@/ui_kit/map/mercator';
import { makeNearbyList } from '../near/makeNearbyList';
import { HomeController } from './HomeController';

beforeEach(() => {
  vi.stubGlobal('devicePixelRatio', 2);
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
});
// `leaveFor` leaves a changed `Date.now` behind. Restoring it here keeps the shifted clock out of
// the next test.
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** Opens the home tab of a user whose position is known. */
async function openHome({ preferences, ...options }: TestAppOptions = {}) {
  // `preferences` is taken out of the options and merged, so a test can add or override single
  // values without losing the stored position.
  const app = await startTestApp({
    preferences: {
      permission_location: true,
      location_latitude: 31.23,
      location_longtitude: 121.47,
      ...preferences,
    },
    ...options,
  });
  const { controller: home, end } = openController(() => new HomeController(app.services));
  onTestFinished(end);
  // No map view is mounted here, so the camera gets its size by hand.
  home.map.camera.resize(375, 812);
  // The access is "unknown" until the permission has been checked, and until it is granted
  // `refreshAfterAbsence` does nothing.
  await vi.waitFor(() => expect(home.locationAccess).toBe('granted'));
  /** Simulates that the user switches to another app and returns after this time. */
  const leaveFor = (minutes: number) => {
    // The order matters: the app is hidden at the old time and resumed at the new one, so it sees
    // an absence of that length. For 60 minutes, the clock jumps by 3,600,000 ms and then stands
    // still.
    app.enterState('hidden');
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + minutes * 60_000);
    app.enterState('resumed');
  };
  const countCalls = (name: string) => app.calls.filter((call) => call === name).length;
  return { ...app, home, leaveFor, countCalls };
}

describe('when the user returns to the app, the Home tab', () => {
  async function openNearbyList() {
    const app = await openHome();
    app.home.show('near');
    await vi.waitFor(() => expect(app.calls).toContain('QueryNearbyUser'));
    // Empties the array in place, because `calls` and `countCalls` must keep referring to the same
    // one. The tests then see only the requests that follow the opening of the list.
    app.calls.length = 0;
    return app;
  }

  it('refreshes the map and the list of people nearby after an absence of an hour', async () => {
    const { calls, leaveFor } = await openNearbyList();
    leaveFor(60);
    // The comparison includes the order: the list's request comes first, although the controller
    // starts refreshing the map before the list.
    await vi.waitFor(() => expect(calls).toEqual(['QueryNearbyUser', 'QueryMapHome']));
  });

  it('sends no requests after an absence of only 5 minutes', async () => {
    const { leaveFor, countCalls } = await openNearbyList();
    leaveFor(5);
    // The app refreshes its lists only after a long absence, such as this one.
    leaveFor(60);
    // A test can't wait for a request that never comes, so it waits for the one from the long
    // absence. If the 5 minutes had also caused a refresh, the counts below would be 2.
    await vi.waitFor(() => expect(countCalls('QueryMapHome')).toBeGreaterThan(0));
    expect(countCalls('QueryMapHome')).toBe(1);
    expect(countCalls('QueryNearbyUser')).toBe(1);
  });

  it('doesn’t move the map, even if nobody is left in the visible area', async () => {
    const { home, leaveFor, countCalls } = await openHome({
      backEnd: (router) => router.service(Search, { queryMapHome: () => ({}) }),
    });
    const { camera } = home.map;
    const beijing = toWorld({ latitude: 39.9, longitude: 116.4 });
    camera.setView({ center: beijing, zoom: 11 }, 'gesture');
    leaveFor(60);
    await vi.waitFor(() => expect(countCalls('QueryMapHome')).toBe(1));
    // The reply has to be processed before the final checks, since it is the empty reply that
    // could make the map move or search again.
    await vi.waitFor(() => expect(home.map.loader.isLoading).toBe(false));
    expect(countCalls('QueryMapHome')).toBe(1);
    expect(camera).toMatchObject({ center: beijing, zoom: 11 });
  });
});

describe('the map on the Home tab', () => {
  it('reloads people when the user turns off teen mode, in which the map is hidden', async () => {
    // The reply is built anew for each request, so a changed `userId` tells reloaded people from
    // those of the first request.
    let userId = 3;
    const { home, services } = await openHome({
      preferences: { alreay_show_map: true },
      backEnd: (router) =>
        router.service(Search, { queryMapHome: () => ({ userList: [{ userId, lat: 31.23, lng: 121.47 }] }) }),
    });
    // The start isn't awaited, but it marks the map as started at once. The reaction that reloads
    // people after teen mode depends on that mark.
    void home.startMap();
    const shownIds = () => home.map.markers.shownPeople.map((person) => person.userId);
    await vi.waitFor(() => expect(shownIds()).toEqual([3]));

    await services.store.setBool('teenage_mode', true);
    userId = 5;
    await services.store.setBool('teenage_mode', false);
    await vi.waitFor(() => expect(shownIds()).toEqual([5]));
  });

  it('retries a failed search for the user’s position when the user reopens the tab', async () => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    // There is a permission but no stored position, so the app has to search for one.
    const { services } = await startTestApp({ preferences: { permission_location: true } });
    const locate = vi.fn(async (): Promise<Position | undefined> => undefined);
    // Replaced before the controller opens, because opening it already checks the permission.
    Object.assign(services.device.positioning, { isAllowed: async () => true, locate });
    const { controller: home, end } = openController(() => new HomeController(services));
    onTestFinished(end);
    void home.startMap();
    await vi.advanceTimersByTimeAsync(20_000);
    const munich = { latitude: 48.137, longitude: 11.575 };
    locate.mockResolvedValue(munich);
    // `locate` would succeed by now, but the position stays unknown: the passing of time alone
    // starts no new search.
    await vi.advanceTimersByTimeAsync(20_000);
    expect(services.location.position).toBeUndefined();

    // The map is already started, so this second call only searches for the missing position.
    void home.startMap();
    // Advancing by 0 ms lets the pending promises of the search finish, since `startMap` doesn't
    // wait for them.
    await vi.advanceTimersByTimeAsync(0);
    expect(services.location.position).toEqual(munich);
  });

  it('loads several new places with a single request', async () => {
    const clubList = [6, 7].map((id) => ({ id, lat: 31.23, lng: 121.47 }));
    const { home, services, countCalls } = await openHome({
      backEnd: (router) => router.service(Search, { queryMapHome: () => ({ clubList }) }),
    });
    // Only the timeouts are faked, and only after `openHome` has finished. Both places are then
    // announced before any time passes for the app.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    for (const { id } of clubList) {
      showNewUserOrClubBanner(services, { kind: 'place', id, avatar: '', title: '湖边' });
    }
    await vi.advanceTimersByTimeAsync(1000);
    vi.useRealTimers();
    await vi.waitFor(() => expect(home.map.markers.shownPlaces).toHaveLength(2));
    // The count covers the whole test, so opening the tab has sent no such request either.
    expect(countCalls('QueryMapHome')).toBe(1);
  });

  it('closes its menu when the user switches to the list', async () => {
    const { home } = await openHome();
    home.map.toggleOptions();
    home.show('near');
    expect(home.map.areOptionsOpen).toBe(false);
  });

  it('lets the user hide the button for placing a pin', async () => {
    const { home, services } = await openHome({
      // The pin comes without coordinates, so it counts as unplaced.
      backEnd: (router) =>
        router.service(Product, { getShadowList: () => ({ list: [{ shadowNumber: 701 }] }) }),
    });
    await services.currentUser.changeProfile({ shadowCount: 1 });
    // The pin is loaded in the background after the profile has changed. This wait also justifies
    // the `!` below.
    await vi.waitFor(() => expect(home.pins.unplaced).toBeDefined());
    await home.showPin(home.pins.unplaced!);
    expect(home.pinPlacement.isButtonShown).toBe(true);
    home.pinPlacement.hideButton();
    expect(home.pinPlacement.isButtonShown).toBe(false);
  });
});

it('the list on the Home tab reloads when the user has moved to another place', async () => {
  const { home, services, countCalls } = await openHome();
  home.show('near');
  await vi.waitFor(() => expect(countCalls('QueryNearbyUser')).toBe(1));
  // Moves the user north by 0.07 degrees, about 8 km. The list reloads only because `show` has
  // already mounted it.
  await services.store.setDouble('location_latitude', 31.3);
  await vi.waitFor(() => expect(countCalls('QueryNearbyUser')).toBe(2));
});

describe('the filter for people nearby', () => {
  it('already applies to the first request after a restart', async () => {
    // Records the flag of each request, so the result `[true]` also proves that no unfiltered
    // request went out before.
    const requestedVerified: boolean[] = [];
    const { services } = await startTestApp({
      preferences: { permission_location: true, token: 'token-7' },
      replies: {
        profile: { userId: 7, imUid: 'quon-7', vipLevel: 1 },
        '7_filter_items': { is_open: true, is_verified: true },
      },
      backEnd: (router) =>
        router.service(Search, {
          queryNearbyUser({ isVerified }) {
            requestedVerified.push(isVerified);
            return {};
          },
        }),
    });
    const { controller: home, end } = openController(() => new HomeController(services));
    onTestFinished(end);
    // `show` restores the saved filter before it starts the list. In the opposite order, the first
    // request could go out without the filter.
    home.show('near');
    await vi.waitFor(() => expect(requestedVerified).toEqual([true]));
  });

  it('closes when a pin is shown on the map', async () => {
    const { home } = await openHome();
    home.show('near');
    home.toggleFilterPanel();
    // `showPin` switches to the map, and `show` closes the panel whenever the view is set.
    await home.showPin({ number: 701, city: '', isOn: false });
    expect(home.isFilterPanelOpen).toBe(false);
  });

  it('can still be closed after the user has revoked the location permission', async () => {
    const { home, services } = await openHome();
    home.toggleFilterPanel();
    expect(home.isFilterPanelOpen).toBe(true);
    Object.assign(services.device.positioning, { isAllowed: async () => false });
    // The location service keeps its last answer, so it must check again to notice the replaced
    // `isAllowed`.
    await services.location.checkPermission();
    expect(home.locationAccess).toBe('refused');
    // An open panel closes before the permission is even considered. Otherwise, this call would
    // ask for the location instead.
    home.toggleFilterPanel();
    expect(home.isFilterPanelOpen).toBe(false);
  });
});

describe('the cached lists of people nearby', () => {
  async function openHomeWithCache() {
    // The same person is stored under three keys, so a test can tell which of the caches have been
    // emptied.
    const cached = { list: [{ userId: 3, avatar: 'https://cdn.quon.test/3.jpg' }] };
    const app = await openHome({
      preferences: { token: 'token-7' },
      replies: {
        profile: { userId: 7, imUid: 'quon-7' },
        nearby_list: cached,
        nearby_user_list_310000: cached,
        nearby_user: cached,
      },
    });
    const { services, home } = app;
    // The saved filter is loaded first, so that the tests change a filter that is already
    // complete.
    await home.filter.restore();
    /** Opens each list again and returns the ids of the people that it shows before the server answers. */
    const readCachedIds = async () => {
      // New lists start without items, and they are only restored, not started. The ids therefore
      // come from the cache.
      const lists = {
        nearby: makeNearbyList(services, home.filter),
        inRegion: makeActiveUserList(services, '310000', home.filter),
      };
      await Promise.all([lists.nearby.restore(), lists.inRegion.restore()]);
      return {
        nearby: lists.nearby.items.map(({ userId }) => userId),
        inRegion: lists.inRegion.items.map(({ userId }) => userId),
      };
    };
    return { ...app, readCachedIds };
  }

  it('are kept when the user switches between list view and grid view', async () => {
    const { home, readCachedIds } = await openHomeWithCache();
    // `isList` changes how people are shown, not who is found, so the cached people remain valid.
    home.filter.change({ ...home.filter.current, isList: true });
    expect(await readCachedIds()).toEqual({ nearby: [3], inRegion: [3] });
  });

  it('are emptied when the filter changes', async () => {
    const { home, services, readCachedIds } = await openHomeWithCache();
    home.filter.change({ ...home.filter.current, isOpen: true });
    // The caches are emptied in the background after the change, so the test waits before it reads
    // the lists.
    await vi.waitFor(async () => expect(await services.cache.readMap('nearby_list')).toBeUndefined());
    expect(await readCachedIds()).toEqual({ nearby: [], inRegion: [] });
    // The City tab shows these people without the filter.
    expect(await services.cache.readMap('nearby_user')).toBeDefined();
  });
});
