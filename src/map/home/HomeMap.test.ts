import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type QueryMapHomeReq, Search } from '@/api/schema/gen/search/v1/search_pb';
import { t } from '@/app/texts/texts';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { toPosition, toWorld } from '@/ui_kit/map/mercator';
import { distanceBetween } from '../distances';
import { nearbyFilterOf } from '../stores';
import { maxPeople, minDistanceM, spreadPlaces } from './declutter';
import { HomeMap } from './HomeMap';

const here = { latitude: 31.23, longitude: 121.47 };

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('devicePixelRatio', 2);
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  vi.stubGlobal('requestAnimationFrame', (draw: (now: number) => void) =>
    setTimeout(() => draw(performance.now()), 16),
  );
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** As the server returns people on the map. */
interface Neighbour {
  userId: number;
  lat: number;
  lng: number;
  avatar?: string;
  shadowNumber?: number;
}

/** Opens a map with these people on it, and records its requests. */
async function openMap(neighbours: Neighbour[], beforeResponse = async () => {}) {
  const requests: QueryMapHomeReq[] = [];
  const places = [{ id: 1, lat: 31.23, lng: 121.47, logoUrl: '' }];
  const backEnd = (router: ConnectRouter) =>
    router.rpc(Search.method.queryMapHome, async (request) => {
      requests.push(request);
      await beforeResponse();
      const { latMin, latMax, lngMin, lngMax } = request;
      const isInside = ({ lat, lng }: Neighbour) =>
        lat > latMin && lat < latMax && lng > lngMin && lng < lngMax;
      return { userList: neighbours.filter(isInside), clubList: places };
    });
  const preferences = {
    location_latitude: here.latitude,
    location_longtitude: here.longitude,
    alreay_show_map: true,
    device_memory_level: 2,
  };
  const { services, enterState } = await startTestApp({ backEnd, preferences });
  const map = new HomeMap(services, nearbyFilterOf(services));
  const disposers = map.ready();
  map.camera.resize(375, 812);
  const close = () => {
    for (const dispose of disposers) dispose();
    map.close();
  };
  const ids = () => map.markers.shownPeople.map(({ userId }) => userId);
  return { map, services, enterState, requests, places, ids, close };
}

function drag(map: HomeMap, latitude: number, longitude = here.longitude) {
  map.onGestureChange(true);
  map.camera.setView({ centre: toWorld({ latitude, longitude }), zoom: map.camera.zoom }, 'gesture');
  map.onGestureChange(false);
  map.onMoveEnd();
}

test('searches a larger area when nobody is in view, and zooms out to the result', async () => {
  const { map, requests, ids } = await openMap([{ userId: 5, lat: 31.38, lng: 121.47 }]);
  void map.start();
  await vi.advanceTimersByTimeAsync(3000);
  expect(requests).toHaveLength(3);
  const heights = requests.map(({ latMin, latMax }) => latMax - latMin);
  expect(heights[2]! / heights[0]!).toBeCloseTo(4, 2);
  expect(ids()).toEqual([5]);
  expect(map.markers.shownPlaces).toHaveLength(1);
  const top = toPosition(map.camera.pointAt(0, 50));
  expect(top.latitude).toBeCloseTo(requests[2]!.latMax, 2);
  expect(map).toMatchObject({ isLoading: false, isLocating: false });
});

test('shows an error when the user refreshes the map and the request fails', async () => {
  const { map } = await openMap([], async () => {
    throw new ConnectError('Deadline exceeded', Code.DeadlineExceeded);
  });
  void map.reload();
  await vi.advanceTimersByTimeAsync(100);
  expect(overlay.toast?.text).toBe(t('loadFailed'));
});

test('leaves the map where the user has moved it during a search', async () => {
  let respond = () => {};
  const slow = () => new Promise<void>((resolve) => (respond = resolve));
  const { map, requests } = await openMap([], slow);
  void map.reload();
  await vi.advanceTimersByTimeAsync(10);
  drag(map, 31.5);
  respond();
  await vi.advanceTimersByTimeAsync(900);
  expect(requests).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(200);
  respond();
  await vi.advanceTimersByTimeAsync(1000);
  expect(requests).toHaveLength(2);
  expect(requests[1]!.latMin).toBeGreaterThan(31.4);
  expect(map.camera.position.latitude).toBeCloseTo(31.5);
  expect(map.isLoading).toBe(false);
});

test('loads people for a moved map even when the user leaves the app right after moving it', async () => {
  const { map, enterState, ids } = await openMap([{ userId: 5, lat: 31.5, lng: 121.47 }]);
  drag(map, 31.5);
  enterState('hidden');
  await vi.advanceTimersByTimeAsync(2000);
  enterState('resumed');
  expect(ids()).toEqual([5]);
});

test('overrides the user’s map movement with a late position only if the map started in a default city', async () => {
  for (const isKnown of [true, false]) {
    const { map, services } = await openMap([{ userId: 1, lat: 31.23, lng: 121.47 }]);
    if (!isKnown) void services.store.remove('location_latitude');
    const found = { latitude: 39.9, longitude: 116.4 };
    const late = () => new Promise((resolve) => setTimeout(resolve, 3000, found));
    Object.assign(services.device.positioning, { isAllowed: async () => true, locate: late });
    void map.locateMe();
    await vi.advanceTimersByTimeAsync(1000);
    drag(map, 31.5);
    map.onGestureChange(true);
    await vi.advanceTimersByTimeAsync(4000);
    expect(map.camera.position.latitude).toBeCloseTo(31.5);
    map.onGestureChange(false);
    await vi.advanceTimersByTimeAsync(3000);
    expect(map.isLocating).toBe(false);
    expect(map.camera.position.latitude).toBeCloseTo(isKnown ? 31.5 : 39.9);
  }
});

test('stays at the pin that the user has opened when their position arrives late', async () => {
  const { map, services } = await openMap([{ userId: 1, lat: 31.23, lng: 121.47 }]);
  const late = () => new Promise((resolve) => setTimeout(resolve, 3000, here));
  Object.assign(services.device.positioning, { isAllowed: async () => true, locate: late });
  void map.locateMe();
  void map.flyTo({ latitude: 39.9, longitude: 116.4 }, 15);
  await vi.advanceTimersByTimeAsync(6000);
  expect(map.isLocating).toBe(false);
  expect(map.camera.position.latitude).toBeCloseTo(39.9);
});

test('moves the map to the user’s new position after the start, unless the user has moved the map', async () => {
  const found = { latitude: 39.9, longitude: 116.4 };
  for (const [moved, shown] of [
    [undefined, 39.9],
    [31.5, 31.5],
  ] as const) {
    const { map, services } = await openMap([{ userId: 1, lat: 31.23, lng: 121.47 }]);
    Object.assign(services.device.positioning, { isAllowed: async () => true, locate: async () => found });
    void map.start();
    await vi.advanceTimersByTimeAsync(1000);
    if (moved) drag(map, moved);
    await vi.advanceTimersByTimeAsync(3000);
    expect(map.camera.position.latitude).toBeCloseTo(shown);
  }
});

test('follows the user’s position while the app is open, unless the map shows another place', async () => {
  const { map, services } = await openMap([{ userId: 1, lat: 31.23, lng: 121.47 }]);
  void map.start();
  await vi.advanceTimersByTimeAsync(3000);
  const travel = async (latitude: number) => {
    void services.store.setDouble('location_latitude', latitude);
    await vi.advanceTimersByTimeAsync(3000);
    return map.camera.position.latitude;
  };
  expect(await travel(31.2301)).toBeCloseTo(31.23, 5);
  expect(await travel(39.9)).toBeCloseTo(39.9, 5);
  drag(map, 31.5);
  expect(await travel(31.23)).toBeCloseTo(31.5, 5);
  expect(map.isAway).toBe(true);
  await travel(31.5);
  expect(map.isAway).toBe(false);
});

test('jumps to the end of a running camera movement, but doesn’t undo a later move of the user', async () => {
  const { map } = await openMap([{ userId: 1, lat: 31.23, lng: 121.47 }]);
  drag(map, 30.2);
  void map.locateMe();
  await vi.advanceTimersByTimeAsync(200);
  map.camera.finishFlight();
  await vi.advanceTimersByTimeAsync(2000);
  expect(map.camera.position.latitude).toBeCloseTo(here.latitude);
  drag(map, 31.5);
  map.camera.finishFlight();
  expect(map.camera.position.latitude).toBeCloseTo(31.5);
});

test('limits the number of people on the map, and removes those who have left', async () => {
  const street: Neighbour[] = Array.from({ length: 15 }, (_, index) => ({
    userId: index + 1,
    lat: 31.19 + index * 0.0055,
    lng: 121.47,
  }));
  const { map, ids } = await openMap(street);
  await map.reload();
  expect(ids()).toHaveLength(15);
  street.push(...street.map((other) => ({ ...other, userId: other.userId + 100, lng: 121.455 })));
  street[14]!.lat = 31.2;
  street.push({ userId: 500, lat: 31.25, lng: 121.48, avatar: 'https://oss.quon.test/new.jpg' });
  await map.reload();
  expect(ids()).toHaveLength(20);
  expect(ids()[0]).toBe(11);

  const placeOf = (userId: number) => map.markers.shownPeople.find((person) => person.userId === userId);
  expect(placeOf(15)?.latitude).toBe(31.2);
  const [gone] = street.splice(13, 1);
  await map.reload();
  expect(ids()).not.toContain(gone!.userId);
});

test('removes a person from the map when the user blocks them', async () => {
  const { map, services, ids } = await openMap([{ userId: 11, lat: 31.23, lng: 121.47 }]);
  await map.reload();
  expect(ids()).toEqual([11]);
  peopleOf(services).patch({ userId: 11, isBlocking: true });
  expect(ids()).toEqual([]);
});

test('ignores a response to a request that was sent before the filter changed', async () => {
  let respond = () => {};
  const { map, ids } = await openMap(
    [{ userId: 11, lat: 31.23, lng: 121.47 }],
    () => new Promise<void>((resolve) => (respond = resolve)),
  );
  void map.reload();
  await vi.advanceTimersByTimeAsync(10);
  map.markers.clearPeople();
  respond();
  await vi.advanceTimersByTimeAsync(10);
  expect(ids()).toEqual([]);
});

test('updates a place on the map, and removes a closed one, with the next response', async () => {
  const { map, places } = await openMap([{ userId: 1, lat: 31.23, lng: 121.47 }]);
  places.push({ id: 2, lat: 31.24, lng: 121.47, logoUrl: 'old' });
  await map.reload();
  const logos = () => map.markers.shownPlaces.map(({ logoUrl }) => logoUrl);
  expect(logos()).toEqual(['', 'old']);
  places[1]!.logoUrl = 'new';
  drag(map, 31.231);
  await vi.advanceTimersByTimeAsync(1100);
  expect(logos()).toEqual(['', 'new']);
  places.pop();
  drag(map, 31.23);
  await vi.advanceTimersByTimeAsync(1100);
  expect(logos()).toEqual(['']);
});

test('shows all people and places in view after the user has looked at a crowded area', async () => {
  const street = (count: number, latitude: number, first: number) =>
    Array.from({ length: count }, (_, index) => {
      const id = first + index;
      return { id, userId: id, lat: latitude + (index - count / 2) * 0.0055, lng: 121.47, logoUrl: '' };
    });
  const [home, town] = [street(12, 31.23, 1), street(15, 31.5, 101)];
  const { map, places, ids } = await openMap([...home, ...town]);
  for (const [latitude, others] of [
    [31.23, home],
    [31.5, town],
    [31.23, home],
  ] as const) {
    places.splice(0, places.length, ...others);
    drag(map, latitude);
    await vi.advanceTimersByTimeAsync(1100);
  }
  const here = home.map(({ id }) => id);
  expect(ids()).toEqual(expect.arrayContaining(here));
  expect(map.markers.shownPlaces.map(({ id }) => id)).toEqual(expect.arrayContaining(here));
});

test('removes cached people who are missing in the first response, even outside the viewport', async () => {
  const { map, services, ids } = await openMap([{ userId: 1, lat: 31.23, lng: 121.47 }]);
  const cached = [1, 2].map((userId) => ({ userId, lat: 31.23 + (userId - 1) / 2, lng: 121.47 }));
  await services.cache.cacheReplyJson('map_marker_list', { userList: cached });
  await map.markers.restore();
  expect(ids()).toEqual([1, 2]);
  await map.reload();
  expect(ids()).toEqual([1]);
});

test('removes people from the open map when they are missing in the next response', async () => {
  const neighbours = [1, 2].map((userId) => ({ userId, lat: 31.23 + userId / 100, lng: 121.47 }));
  const { map, ids } = await openMap(neighbours);
  await map.reload();
  neighbours.shift();
  drag(map, 31.231);
  await vi.advanceTimersByTimeAsync(1100);
  expect(ids()).toEqual([2]);
});

test('removes people who have left when the map refreshes after hours, even outside the viewport', async () => {
  const neighbours = [1, 2].map((userId) => ({ userId, lat: 31.23 + (userId - 1) / 2, lng: 121.47 }));
  const { map, ids } = await openMap(neighbours);
  await map.reload();
  drag(map, 31.73);
  await vi.advanceTimersByTimeAsync(1100);
  expect(ids()).toEqual([1, 2]);
  neighbours.shift();
  await map.refreshAfterAbsence();
  expect(ids()).toEqual([2]);
});

test('moves a marker into the viewport when its person has travelled or has a pin there', async () => {
  const ben: Neighbour = { userId: 5, lat: 31.5, lng: 121.47 };
  const { map, ids } = await openMap([ben]);
  const lookAt = async (latitude: number) => {
    drag(map, latitude);
    await vi.advanceTimersByTimeAsync(1100);
  };
  await lookAt(31.5);
  ben.lat = 31.23;
  await lookAt(31.23);
  expect(map.markers.shownPeople).toMatchObject([{ userId: 5, latitude: 31.23 }]);
  ben.lat = 31.24;
  await lookAt(31.231);
  expect(map.markers.shownPeople).toMatchObject([{ userId: 5, latitude: 31.23 }]);
  expect(ids()).toEqual([5]);
  // The person now hides their position, and only their pin is left.
  Object.assign(ben, { lat: 31.232, shadowNumber: 701 });
  await lookAt(31.232);
  expect(map.markers.shownPeople).toMatchObject([{ userId: 5, latitude: 31.232, pinNumber: 701 }]);
});

test('lets the user move the map across the date line but not beyond the poles', async () => {
  const { map, requests } = await openMap([{ userId: 5, lat: -17, lng: -179.99 }]);
  drag(map, -17, 180.01);
  await vi.advanceTimersByTimeAsync(1100);
  expect(requests[0]!.lngMin).toBeCloseTo(-180.01, 1);
  expect(map.markers.shownPeople).toHaveLength(1);
  drag(map, 89, 540);
  await vi.advanceTimersByTimeAsync(1100);
  expect(requests[1]!.latMax).toBeLessThan(85.1);
  expect(Math.abs(map.camera.position.longitude)).toBeCloseTo(180);
});

test('stops locating when no position is found, and moves the map once there is one', async () => {
  const { map, services } = await openMap([{ userId: 1, lat: 31.23, lng: 121.47 }]);
  void services.store.remove('location_latitude');
  void map.locateMe();
  await vi.advanceTimersByTimeAsync(4000);
  expect(map.isLocating).toBe(true);
  await vi.advanceTimersByTimeAsync(8000);
  expect(map.isLocating).toBe(false);
  expect(map.camera.position.latitude).toBeCloseTo(here.latitude);
  drag(map, 31.5);
  void services.store.setDouble('location_latitude', 39.9);
  await vi.advanceTimersByTimeAsync(3000);
  expect(map.camera.position.latitude).toBeCloseTo(39.9);
});

test('requires a larger distance between people on the map the further it is zoomed out', () => {
  expect([6, 8, 8.5, 11, 14, 14.5, 17].map(minDistanceM)).toEqual([
    80_000, 40_000, 6750, 3000, 300, 67.5, 30,
  ]);
});

test('keeps fewer people on the map if the phone has little memory', () => {
  expect([0, 2, 4.7, 8, 10, 3, 12].map(maxPeople)).toEqual([80, 20, 40, 80, 100, 120, 120]);
});

test('moves places in the same building apart, but only at a close zoom', () => {
  const house = [1, 2, 3].map((id) => ({ id, ...here }));
  const next = { id: 4, latitude: here.latitude + 0.002, longitude: here.longitude };
  expect(spreadPlaces([...house, next], 14)).toEqual([...house, next]);
  const close = spreadPlaces([...house, next], 17);
  expect([close[0], close[3]]).toEqual([house[0], next]);
  const gaps = [
    [0, 1],
    [0, 2],
    [1, 2],
  ].map(([one, other]) => distanceBetween(close[one!]!, close[other!]!));
  // The minimum is 45 pixels. At this zoom, a pixel is about one metre.
  for (const gap of gaps) expect(gap).toBeGreaterThan(40);
  expect(Math.max(...gaps)).toBeLessThan(100);
});
