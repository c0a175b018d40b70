/*
 * Checks which region the City tab shows and when it loads that region's places, people and posts
 * again. `startCity` starts the app with a fake back end, logs the names of the requests in
 * `calls` and lets a test delay replies or move the user. Replacing the session and calling
 * `cityOf` again stands for a restart of the app, with the stored data kept. Most expectations are
 * about stale data: cached places, late replies, old positions and long absences.
 */
import { create } from '@bufbuild/protobuf';
import { when } from 'mobx';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { cachedReply } from '@/api/client/cachedReply';
import { Search } from '@/api/client/search';
import { Post, PostPublicInfoSchema } from '@/api/schema/gen/feed/v1/feed_pb';
import { Search as SearchService } from '@/api/schema/gen/search/v1/search_pb';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import type { TabName } from '@/app/navigation/TabName';
import { openController } from '@/app/navigation/testPage';
import { SessionScope } from '@/app/session/SessionScope';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { startTestApp, type TestAppOptions } from '@/test/startTestApp';
import { cityOf } from './CityTabController';

const zhejiang = { name: '浙江', adminCode: '330000' };
const beijing = { name: '北京', adminCode: '110000' };
/**
 * Stored preferences of a user who has allowed location access and whose last known position is
 * already saved.
 */
const located = { permission_location: true, location_latitude: 30.2, location_longtitude: 120.1 };

interface CityOptions extends TestAppOptions {
  /**
   * The region that the server returns for the user's
   * position. Tests can replace it while the app is running.
   */
  region?: object;
  /**
   * The places in all regions. By default, each region has one place, which is named after the region's code.
   */
  places?: object[];
}

/**
 * Starts the app with the City tab. `delayPlaces` delays the places of a region until the test resolves them.
 */
async function startCity(options: CityOptions = {}) {
  const delays = new Map<string, Promise<void>>();
  const { services, calls, enterState } = await startTestApp({
    ...options,
    preferences: { token: crypto.randomUUID(), ...options.preferences },
    backEnd: (router) => {
      router.service(Online, { getAdminCodeByGeo: () => options.region ?? zhejiang });
      router.service(SearchService, {
        queryClubByCodeAndGeo: async ({ adminCode }) => {
          // A region without an entry is answered at once, because awaiting undefined doesn't hold
          // anything up.
          await delays.get(adminCode);
          return { list: options.places ?? [{ id: 1, name: adminCode }] };
        },
        queryActiveUserByCode: () => ({ list: [] }),
      });
      router.service(Post, { getListByCodeNew: () => ({ last: 0, list: [] }) });
    },
  });
  // Call this before the request is sent, because the back end looks up the delay when the request
  // arrives. Once resolved, the delay no longer holds up later requests for the region.
  const delayPlaces = ({ adminCode }: typeof zhejiang) => {
    const delay = createDeferred();
    delays.set(adminCode, delay.promise);
    return delay;
  };
  const moveUser = async (latitude: number, longitude: number) => {
    const locate = async () => ({ latitude, longitude });
    // Replaces the methods on the device object of this test app, so the next position lookup is
    // allowed and returns the given place.
    Object.assign(services.device.positioning, { isAllowed: async () => true, locate });
    // Make the last known position too old to be reused.
    await services.store.setInt('location_time', 0);
  };
  return { city: cityOf(services), services, calls, delayPlaces, moveUser, enterState };
}

afterEach(() => {
  // Some tests replace `Date.now` and leave it replaced, which would shift the time for the tests
  // after them.
  vi.restoreAllMocks();
  vi.useRealTimers();
});

describe('the City tab', () => {
  const cachedPlaces = { nearby_quon: { list: [{ id: 3, name: '月下酒窖' }] } };

  it('shows cached places before it sends any request', async () => {
    const { city, calls } = await startCity({ replies: { my_area: zhejiang, ...cachedPlaces } });
    await city.restore();
    expect(city.content!.places.items).toMatchObject([{ name: '月下酒窖' }]);
    expect(calls).toEqual([]);
  });

  it('replaces the cached places if the user has traveled to another region', async () => {
    const { city } = await startCity({
      preferences: located,
      replies: { my_area: beijing, ...cachedPlaces },
      places: [],
    });
    await city.refresh();
    await when(() => city.content!.region.name === zhejiang.name && city.content!.places.loaded);
    // The back end has no places here. The empty cached list therefore shows that the reply for 浙江
    // has replaced the stored 月下酒窖.
    const cached = await cachedReply(() =>
      Search.queryClubByCodeAndGeo(zhejiang.adminCode, 1, 5, () => true),
    );
    expect(cached?.list).toEqual([]);
  });

  it('starts with an empty list if the app was closed before the places of a new region had loaded', async () => {
    const { city, services, delayPlaces } = await startCity({
      preferences: located,
      replies: { my_area: beijing, ...cachedPlaces },
    });
    const placesOfBeijing = delayPlaces(beijing);
    // This delay is never resolved, so the places of the new region are still missing when the app
    // restarts.
    delayPlaces(zhejiang);
    await city.restore();
    // The content is replaced when the region changes. The test keeps the old object to notice
    // when the late reply for 北京 has arrived.
    const previousContent = city.content!;
    void city.refresh();
    await when(() => city.content?.region.name === zhejiang.name);
    // The response for the previous region arrives only now.
    placesOfBeijing.resolve();
    await when(() => previousContent.places.items[0]?.name === beijing.adminCode);
    services.currentUser.session = new SessionScope();
    const restarted = cityOf(services);
    await restarted.restore();
    expect(restarted.content?.region.name).toBe(zhejiang.name);
    // The late reply for 北京 came after the change of region, and must not turn up as the places of
    // 浙江.
    expect(restarted.content?.places.items).toEqual([]);
  });

  it('shows the last selected region if the user doesn’t share their position', async () => {
    const { city, services } = await startCity();
    city.selectRegion(beijing);
    services.currentUser.session = new SessionScope();
    const restarted = cityOf(services);
    void restarted.refresh();
    await expect.poll(() => restarted.userRegion.isLocating).toBe(false);
    expect(restarted.content?.region.name).toBe(beijing.name);
    // The selected region and the region of the user's position are separate: 北京 is shown although
    // no position is known.
    expect(restarted.userRegion.region).toBeUndefined();
    expect(navigator.top).toBeUndefined();
  });

  it('lets the user select a region if their position isn’t in a known region', async () => {
    const { city, calls } = await startCity({ preferences: located, region: {} });
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    const refreshing = city.refresh();
    await vi.waitFor(() => expect(calls).toHaveLength(1));
    // The server knows no region for the position. Moving the clock by three seconds leads to a
    // second lookup. Another three seconds bring no third one, so the total stays at 2 and
    // locating ends.
    await vi.advanceTimersByTimeAsync(3000);
    await vi.waitFor(() => expect(calls.length).toBeGreaterThan(1));
    await vi.advanceTimersByTimeAsync(3000);
    await refreshing;
    expect(calls).toHaveLength(2);
    expect(city.content).toBeUndefined();
    expect(city.userRegion.isLocating).toBe(false);
  });
});

it('the City tab shows the user’s region as soon as they grant the location permission in the browser’s settings', async () => {
  const { city, services, moveUser } = await startCity({ preferences: { permission_location: true } });
  const { positioning } = services.device;
  // The user has agreed within the app, but the browser still refuses access.
  vi.spyOn(positioning, 'isAllowed').mockResolvedValue(false);
  // The spy has to be in place before `start`, because the test takes the registered callback from
  // its recorded calls.
  const onPermissionChange = vi.spyOn(positioning, 'onPermissionChange');
  await services.location.start();
  openController(() => city);
  await expect.poll(() => city.userRegion.isLocating).toBe(false);
  expect(city.content).toBeUndefined();
  await moveUser(30.2, 120.1);
  // Calls the callback as the browser would after the permission has changed. `moveUser` has made
  // the position available just before.
  await onPermissionChange.mock.calls[0]![0]();
  await expect.poll(() => city.content?.region.name).toBe(zhejiang.name);
});

describe('when the user selects a region on the City tab', () => {
  it('late responses for the previous region are ignored', async () => {
    const { city, delayPlaces } = await startCity({ preferences: located });
    const placesOfZhejiang = delayPlaces(zhejiang);
    void city.refresh();
    await when(() => city.content !== undefined);
    city.selectRegion(beijing);
    const shownPlaces = () => city.content!.places.items.map(({ name }) => name);
    await when(() => shownPlaces().length > 0);
    // The reply for 浙江 arrives when 北京 is already shown. The list must still contain only the
    // place named 110000.
    placesOfZhejiang.resolve();
    await city.refresh();
    expect(shownPlaces()).toEqual([beijing.adminCode]);
    expect(city.content!.region.name).toBe(beijing.name);
    // Selecting another region doesn't change where the user is.
    expect(city.userRegion.region?.name).toBe(zhejiang.name);
  });

  it('a post that the user publishes in the region appears after a refresh', async () => {
    const { city, services } = await startCity({ preferences: located, replies: { my_area: beijing } });
    await city.restore();
    city.selectRegion(zhejiang);
    const { posts } = city.content!;
    await when(() => posts.loaded);
    postStoreOf(services).addPublished(create(PostPublicInfoSchema, { postId: 5, sourceId: 5 }));
    // A published post doesn't appear on the tab by itself, unlike in the region's feed, where it
    // shows up at once.
    expect(posts.items).toEqual([]);
    // The back end still returns an empty list, so post 5 can only come from the post store.
    await city.refresh();
    expect(posts.items).toEqual([5]);
  });
});

describe('when the user returns to the City tab from another app', () => {
  it('the places are refreshed if the user has traveled within the region', async () => {
    const { city, calls, moveUser, enterState } = await startCity({ preferences: located });
    openController(() => city);
    await city.refresh();
    await moveUser(29.9, 121.6);
    // Empties the log in place. The back end keeps writing to this same array, so only the
    // requests from here on are checked.
    calls.length = 0;
    enterState('resumed');
    await expect.poll(() => calls).toContain('QueryClubByCodeAndGeo');
  });

  it('the tab shows the region to which the user has traveled', async () => {
    const options: CityOptions = { preferences: located, region: zhejiang };
    const { city, moveUser, enterState } = await startCity(options);
    openController(() => city);
    await city.refresh();
    // The back end reads `options.region` on each request, so changing the object is enough to put
    // the user in another region.
    options.region = beijing;
    await moveUser(39.9, 116.4);
    enterState('resumed');
    await expect.poll(() => city.content?.region.name).toBe(beijing.name);
  });

  it.each([
    ['nothing is refreshed', 1, []],
    ['only the people are refreshed', 3, ['QueryActiveUserByCode']],
    [
      'people, places and posts are refreshed',
      60,
      ['GetListByCodeNew', 'QueryActiveUserByCode', 'QueryClubByCodeAndGeo'],
    ],
  ])('%s after an absence of %d min', async (_, minutes, expectedCalls) => {
    const { city, calls, enterState } = await startCity();
    city.selectRegion(beijing);
    openController(() => city);
    // Loads everything once, so that the age of all three lists counts from here.
    await city.refresh();
    calls.length = 0;
    enterState('hidden');
    // For 3 minutes this adds 180,000 ms, which is enough for the people to be outdated but not
    // for places and posts.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + minutes * 60_000);
    enterState('resumed');
    // The order of the requests isn't fixed, so the names are sorted. If no request is expected,
    // this check passes at once, and only the one after the next refresh is conclusive.
    await expect.poll(() => calls.toSorted()).toEqual(expectedCalls);
    // Waits for running refreshes. The call sends no requests of its own, because everything is up to date.
    await city.refresh();
    expect(calls.toSorted()).toEqual(expectedCalls);
  });
});

it('the City tab doesn’t look up the region again when the user moves only a few meters', async () => {
  const { city, calls, moveUser } = await startCity({ preferences: located });
  // A step of 0.0001 degrees of latitude is about 11 meters. `moveUser` makes the saved position
  // too old each time, so the position is read again, yet three refreshes cause one region lookup.
  for (const latitude of [30.2001, 30.2002, 30.2003]) {
    await moveUser(latitude, 120.1);
    await city.refresh();
  }
  expect(calls.filter((call) => call === 'GetAdminCodeByGeo')).toHaveLength(1);
});

describe('the City tab’s request for the location permission', () => {
  // Starts without a granted location permission and with the given tab in front. The other
  // members of `root` are stubs that do nothing.
  async function startOnTab(shownTab: TabName) {
    const { city, services, enterState } = await startCity();
    services.root = {
      shownTab,
      showsSplashAd: false,
      drawer: { toggle() {} },
      showTab() {},
      showGuide() {},
    };
    openController(() => city);
    return { city, enterState };
  }

  it('isn’t shown while another tab is open', async () => {
    const { city } = await startOnTab('chat');
    await city.refresh();
    expect(navigator.top).toBeUndefined();
  });

  it('isn’t shown again after the user has declined', async () => {
    // `near` is the name under which `cityTab` defines the City tab.
    const { city, enterState } = await startOnTab('near');
    // Not awaited, because the refresh is held up until the dialog is answered.
    void city.refresh();
    await expect.poll(() => navigator.top?.kind).toBe('dialog');
    navigator.close(navigator.top!, false);
    // Tries both ways that could bring the dialog back: a refresh, and a return to the app.
    await city.refresh();
    enterState('resumed');
    // Lets the work started by the return run for one turn of the event loop. Without this, the
    // check could pass before a dialog had the chance to open.
    await new Promise(setImmediate);
    expect(navigator.top).toBeUndefined();
  });
});
