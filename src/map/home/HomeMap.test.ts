/*
 * Runs the home map against an in-memory back end and a fake clock, and checks where the camera
 * ends up, which requests were sent and which markers are shown. Tests build the map with
 * `openMap`, start an action without awaiting it, then advance the clock so that debounces,
 * animations and position searches can progress. The back end reads the same arrays and objects
 * that the tests hold, so changing them alters the next response. Positions change either through
 * a replaced `locate` or by writing the stored latitude.
 */
import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type QueryMapHomeReq, Search } from '@/api/schema/gen/search/v1/search_pb';
import { createDeferred } from '@/app/createDeferred';
import { t } from '@/app/texts/texts';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/test/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { toPosition, toWorld } from '@/ui_kit/map/mercator';
import { nearbyFilterOf } from '../stores';
import { HomeMap } from './HomeMap';

/** Where the user is when the map opens. */
const here = { latitude: 31.23, longitude: 121.47 };
/**
 * Nearly nine degrees north of `here`, so a check on the latitude alone tells the two apart.
 */
const beijing = { latitude: 39.9, longitude: 116.4 };

// The fake clock has to be installed before the stubs below, because one of them captures a timer
// function straight away.
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('devicePixelRatio', 2);
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  // Draws a frame every 16 ms of fake time, so advancing the clock by one second runs about 60
  // animation frames.
  vi.stubGlobal('requestAnimationFrame', (draw: (now: number) => void) =>
    setTimeout(() => draw(performance.now()), 16),
  );
  // Frames are timeouts here, so their ids can be cancelled as timeouts. The function is read at
  // this moment and must already be the fake one.
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});
// Restores the real clock and globals, so that no stub outlives its test.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** A person on the map as the server returns them. */
interface Neighbor {
  userId: number;
  lat: number;
  lng: number;
  avatar?: string;
  shadowNumber?: number;
}

/**
 * Everyone shares the user's longitude, so distance from the user depends only on the latitude.
 */
const neighborAt = (userId: number, latitude: number): Neighbor => ({
  userId,
  lat: latitude,
  lng: here.longitude,
});

/** Opens a map with these people on it, by default with one next to the user, and records its requests. */
async function openMap(neighbors = [neighborAt(1, here.latitude)], beforeResponse = async () => {}) {
  // A request is recorded before `beforeResponse` runs, so pending and failed requests count too,
  // and `beforeResponse` can use the length to tell which request it is handling.
  const requests: QueryMapHomeReq[] = [];
  const places = [{ id: 1, lat: 31.23, lng: 121.47, logoUrl: '' }];
  const backEnd = (router: ConnectRouter) =>
    router.rpc(Search.method.queryMapHome, async (request) => {
      requests.push(request);
      await beforeResponse();
      const { latMin, latMax, lngMin, lngMax } = request;
      // Plain comparisons work across the date line only if the requested box is continuous, with
      // a minimum below -180 rather than one wrapped to the east.
      const isInside = ({ lat, lng }: Neighbor) =>
        lat > latMin && lat < latMax && lng > lngMin && lng < lngMax;
      // People are filtered after the wait, so a response reflects the array as it is when sent.
      // Places are returned whatever the requested area.
      return { userList: neighbors.filter(isInside), clubList: places };
    });
  const preferences = {
    location_latitude: here.latitude,
    location_longtitude: here.longitude,
    alreay_show_map: true,
    device_memory_level: 2,
  };
  // The map is made ready and given a size, but not started: no test gets a request until it
  // starts, moves or loads the map itself.
  const { services, enterState } = await startTestApp({ backEnd, preferences });
  const map = new HomeMap(services, nearbyFilterOf(services));
  map.ready();
  map.camera.resize(375, 812);
  const shownIds = () => map.markers.shownPeople.map(({ userId }) => userId);
  return { map, services, enterState, requests, places, shownIds };
}

/**
 * Derived from `openMap`, so helpers that take its result follow any change to what it returns.
 */
type TestMap = Awaited<ReturnType<typeof openMap>>;

/** Makes the phone find this position after a delay. */
function findPosition({ services }: TestMap, position: typeof here, delayMs = 0) {
  // The third argument of `setTimeout` is handed to `resolve`, so the promise yields the position
  // once the delay has passed on the fake clock.
  const locate = () => new Promise((resolve) => setTimeout(resolve, delayMs, position));
  Object.assign(services.device.positioning, { isAllowed: async () => true, locate });
}

/**
 * Goes through the steps of a finished drag without waiting for the load. The load is scheduled
 * last because the start of a gesture cancels loading. The zoom stays as it was.
 */
function drag(map: HomeMap, latitude: number, longitude = here.longitude) {
  map.onGestureChange(true);
  map.camera.setView({ center: toWorld({ latitude, longitude }), zoom: map.camera.zoom }, 'gesture');
  map.onGestureChange(false);
  map.loader.loadDebounced();
}

/** Moves the map and waits until it has loaded the people there. */
async function lookAt(map: HomeMap, latitude: number, longitude = here.longitude) {
  drag(map, latitude, longitude);
  // Long enough for the debounced load, which a test below finds to be sent between 900 and 1100
  // ms after a drag.
  await vi.advanceTimersByTimeAsync(1100);
}

describe('while people are loading, the map', () => {
  // The only person is 0.15 degrees north of the user, outside the first view. Two wider searches
  // follow the first, and the last box is four times as tall, as two doublings would give.
  it('zooms out to the nearest people if nobody is in view', async () => {
    const { map, requests, shownIds } = await openMap([neighborAt(5, 31.38)]);
    void map.start();
    await vi.advanceTimersByTimeAsync(3000);
    expect(requests).toHaveLength(3);
    // The middle request is skipped, since only the overall growth from the first to the last
    // matters.
    const [first, , last] = requests.map(({ latMin, latMax }) => ({ height: latMax - latMin, top: latMax }));
    expect(last!.height / first!.height).toBeCloseTo(4, 2);
    expect(shownIds()).toEqual([5]);
    // Ties the camera to the data: the point 50 units down the view has to match the top of the
    // last searched box, so the map shows the area it searched.
    const topOfView = toPosition(map.camera.pointAt(0, 50)).latitude;
    expect(topOfView).toBeCloseTo(last!.top, 2);
    expect(map).toMatchObject({ loader: { isLoading: false }, tracker: { isLocating: false } });
  });

  // The first search succeeds with nobody in view, which triggers a wider one, and that one fails.
  // The camera may zoom only after a wider search succeeds, and the failure isn't followed by a
  // third request.
  it('doesn’t zoom out if the search for people in a larger area fails', async () => {
    const testMap = await openMap([neighborAt(5, 31.38)], async () => {
      // `testMap` can be used here although it is assigned later, because this runs only when a
      // request arrives, after `openMap` has finished.
      if (testMap.requests.length > 1) throw new ConnectError('Deadline exceeded', Code.DeadlineExceeded);
    });
    const { map, requests } = testMap;
    const { zoom } = map.camera;
    void map.loader.reload();
    await vi.advanceTimersByTimeAsync(3000);
    expect(requests).toHaveLength(2);
    expect(map.camera.zoom).toBe(zoom);
  });

  // The error reaches the user as a toast, while the promise of `reload` is left unawaited.
  it('shows an error if a manual refresh fails', async () => {
    const { map } = await openMap([], async () => {
      throw new ConnectError('Deadline exceeded', Code.DeadlineExceeded);
    });
    void map.loader.reload();
    await vi.advanceTimersByTimeAsync(100);
    expect(overlay.toast?.text).toBe(t('loadFailed'));
  });

  it('remembers that the latest search has failed when an earlier one succeeds late', async () => {
    // One response per request, so that the test can settle them in reverse order.
    const responses = [createDeferred<void>(), createDeferred<void>()];
    // The request has already been recorded, so the first one finds a length of 1 and takes index
    // 0.
    const testMap = await openMap([], () => responses[testMap.requests.length - 1]!.promise);
    const { map } = testMap;
    void map.loader.reload();
    await vi.advanceTimersByTimeAsync(10);
    void map.loader.reload();
    await vi.advanceTimersByTimeAsync(10);
    responses[1]!.reject(new ConnectError('Deadline exceeded', Code.DeadlineExceeded));
    await vi.advanceTimersByTimeAsync(10);
    // The older search succeeds after the newer one has failed. If its result counted, it would
    // clear the failure.
    responses[0]!.resolve();
    await vi.advanceTimersByTimeAsync(10);
    expect(map.loader.hasFailed).toBe(true);
  });

  // The first response arrives after the drag and is empty, which would normally widen the search.
  // It must neither zoom the map nor start a request of its own.
  it('stays where the user drags it, and loads the people there', async () => {
    let respond = () => {};
    // Each request overwrites `respond`, so calling it releases the most recent one.
    const { map, requests } = await openMap([], () => new Promise<void>((resolve) => (respond = resolve)));
    void map.loader.reload();
    await vi.advanceTimersByTimeAsync(10);
    drag(map, 31.5);
    respond();
    await vi.advanceTimersByTimeAsync(900);
    // At 900 ms the debounce is still running, so the drag hasn't caused a request yet.
    expect(requests).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(200);
    respond();
    await vi.advanceTimersByTimeAsync(1000);
    expect(requests).toHaveLength(2);
    // A view centered on 31.5 begins above 31.4, whereas one around the starting point at 31.23
    // would begin well below it.
    expect(requests[1]!.latMin).toBeGreaterThan(31.4);
    expect(map.camera.position.latitude).toBeCloseTo(31.5);
    expect(map.loader.isLoading).toBe(false);
  });

  // The same person out of view leads to three requests when nobody touches the map. Here the
  // gesture begins while the first is pending, so its empty result must not widen the search.
  it('doesn’t zoom out while the user is dragging it, even if nobody is in view', async () => {
    const response = createDeferred();
    const { map, requests } = await openMap([neighborAt(5, 31.38)], () => response.promise);
    const { zoom } = map.camera;
    void map.loader.reload();
    await vi.advanceTimersByTimeAsync(10);
    map.onGestureChange(true);
    response.resolve();
    await vi.advanceTimersByTimeAsync(1000);
    expect(requests).toHaveLength(1);
    expect(map.camera.zoom).toBe(zoom);
  });

  // The app is hidden before the debounce has run out. The people are checked right after
  // resuming, without advancing the clock, so they must have been loaded while it was hidden.
  it('loads the people where the user drags it, even if the user immediately leaves the app', async () => {
    const { map, enterState, shownIds } = await openMap([neighborAt(5, 31.5)]);
    drag(map, 31.5);
    enterState('hidden');
    await vi.advanceTimersByTimeAsync(2000);
    enterState('resumed');
    expect(shownIds()).toEqual([5]);
  });

  it('ignores a late response to a search with the previous filter', async () => {
    let respond = () => {};
    const { map, services, shownIds } = await openMap(
      undefined,
      () => new Promise<void>((resolve) => (respond = resolve)),
    );
    void map.loader.reload();
    await vi.advanceTimersByTimeAsync(10);
    // Kept aside because the search with the new filter replaces `respond`.
    const respondLate = respond;
    const filter = nearbyFilterOf(services);
    filter.change({ ...filter.current, isOpen: true, isFace: true });
    void map.loader.applyFilter();
    await vi.advanceTimersByTimeAsync(10);
    respondLate();
    await vi.advanceTimersByTimeAsync(10);
    // The second search is never answered, so the person could only have come from the outdated
    // response.
    expect(shownIds()).toEqual([]);
  });
});

describe('when the phone finds the user’s position, the map', () => {
  // Both cases drag the map to 31.5 before the position arrives. With a known last position the
  // drag wins and the map stays at 31.5. Without one, the map was only showing a default, so it
  // goes on to 39.9.
  it.each([
    ['stays where the user has dragged it', { hasLastPosition: true, shownLatitude: 31.5 }],
    [
      'moves from the default city to the user, even if the user has dragged it',
      { hasLastPosition: false, shownLatitude: beijing.latitude },
    ],
  ])('%s', async (_, { hasLastPosition, shownLatitude }) => {
    const testMap = await openMap();
    const { map, services } = testMap;
    // Without a stored latitude, the app no longer knows a last position.
    if (!hasLastPosition) void services.store.remove('location_latitude');
    findPosition(testMap, beijing, 3000);
    void map.locateMe();
    await vi.advanceTimersByTimeAsync(1000);
    drag(map, 31.5);
    // `drag` ends its gesture, so this puts the finger back on the map. The position arrives 3000
    // ms after the search began, while the map is still being touched.
    map.onGestureChange(true);
    await vi.advanceTimersByTimeAsync(4000);
    // Even in the case that later moves to the user, the map holds still during the touch.
    expect(map.camera.position.latitude).toBeCloseTo(31.5);

    map.onGestureChange(false);
    await vi.advanceTimersByTimeAsync(3000);
    expect(map.tracker.isLocating).toBe(false);
    expect(map.camera.position.latitude).toBeCloseTo(shownLatitude);
  });

  // `flyTo` stops the tracking that `locateMe` has begun, so the position found three seconds
  // later must not pull the map away from the pin. Unlike a drag, this holds even without an
  // earlier position.
  it.each([
    ['', { hasLastPosition: true }],
    [', even if no earlier position was known', { hasLastPosition: false }],
  ])('keeps showing a pin that the user has opened%s', async (_, { hasLastPosition }) => {
    const testMap = await openMap();
    const { map, services } = testMap;
    if (!hasLastPosition) void services.store.remove('location_latitude');
    findPosition(testMap, here, 3000);
    void map.locateMe();
    void map.flyTo(beijing, 15);
    await vi.advanceTimersByTimeAsync(6000);
    expect(map.tracker.isLocating).toBe(false);
    expect(map.camera.position.latitude).toBeCloseTo(beijing.latitude);
  });

  // Here the search has already given up before the pin is opened. A position that turns up
  // afterwards must not move the map, although after a mere drag it would.
  it('stays at a pin that the user has opened in the meantime', async () => {
    const { map, services } = await openMap();
    void services.store.remove('location_latitude');
    void map.locateMe();
    // Nothing is found, and after 12 seconds the map has stopped searching.
    await vi.advanceTimersByTimeAsync(12_000);
    expect(map.tracker.isLocating).toBe(false);
    void map.flyTo(beijing, 15);
    await vi.advanceTimersByTimeAsync(2000);
    void services.store.setDouble('location_latitude', here.latitude);
    await vi.advanceTimersByTimeAsync(3000);
    expect(map.camera.position.latitude).toBeCloseTo(beijing.latitude);
  });

  it('moves there even if it was still gliding when the user tapped the locate button', async () => {
    const testMap = await openMap();
    const { map } = testMap;
    findPosition(testMap, beijing, 100);
    const { zoom } = map.camera;
    // Imitates the glide after a flick: the latitude runs from 31.5 to 32.5 within a second, so at
    // 0.5 seconds it is 32. Returning false ends the animation.
    const glide = (seconds: number) => {
      const center = toWorld({ ...here, latitude: 31.5 + Math.min(seconds, 1) });
      map.camera.setView({ center, zoom }, 'gesture');
      return seconds < 1;
    };
    void map.camera.animate(glide);
    await vi.advanceTimersByTimeAsync(50);
    // The glide has about 950 ms left and the position arrives after 100 ms, so the two overlap.
    // Later glide frames must not override the move to the user.
    void map.locateMe();
    await vi.advanceTimersByTimeAsync(3000);
    expect(map.camera.position.latitude).toBeCloseTo(beijing.latitude);
  });

  // `start` first goes to the stored position and only then asks for the current one, so the map
  // has to follow a second time.
  it('moves from the user’s last known position to the current position', async () => {
    const testMap = await openMap();
    const { map } = testMap;
    findPosition(testMap, beijing);
    void map.start();
    await vi.advanceTimersByTimeAsync(4000);
    expect(map.camera.position.latitude).toBeCloseTo(beijing.latitude);
  });

  // Differs from the test above only by the drag after one second, which is enough to keep the map
  // from following the new position.
  it('stays in place if the user dragged it while the app was starting', async () => {
    const testMap = await openMap();
    const { map } = testMap;
    findPosition(testMap, beijing);
    void map.start();
    await vi.advanceTimersByTimeAsync(1000);
    drag(map, 31.5);
    await vi.advanceTimersByTimeAsync(3000);
    expect(map.camera.position.latitude).toBeCloseTo(31.5);
  });

  // The position arrives during a touch, and a glide begins in the same instant the touch ends.
  // The postponed move has to survive both and still happen.
  it('moves from the default city to the user, even if it is still gliding after a drag', async () => {
    const testMap = await openMap();
    const { map, services } = testMap;
    void services.store.remove('location_latitude');
    findPosition(testMap, beijing, 100);
    void map.locateMe();
    drag(map, 31.5);
    map.onGestureChange(true);
    await vi.advanceTimersByTimeAsync(3000);
    map.onGestureChange(false);
    // Its frames count as gestures too, so they must not be taken for a decision to stay
    // elsewhere.
    void map.camera.animate((seconds) => {
      const center = toWorld({ ...here, latitude: 31.5 + Math.min(seconds, 1) });
      map.camera.setView({ center, zoom: map.camera.zoom }, 'gesture');
      return seconds < 1;
    });
    await vi.advanceTimersByTimeAsync(3000);
    expect(map.camera.position.latitude).toBeCloseTo(beijing.latitude);
  });

  // At 4 seconds the map is still trying and at 12 it has given up, without having moved. As no
  // position was ever known, the later drag doesn't bind it: the first position that appears still
  // moves it.
  it('moves to the user even after several failed attempts to find their position', async () => {
    const { map, services } = await openMap();
    void services.store.remove('location_latitude');
    void map.locateMe();
    await vi.advanceTimersByTimeAsync(4000);
    expect(map.tracker.isLocating).toBe(true);
    await vi.advanceTimersByTimeAsync(8000);
    expect(map.tracker.isLocating).toBe(false);
    expect(map.camera.position.latitude).toBeCloseTo(here.latitude);

    drag(map, 31.5);
    // The longitude was never removed, so writing the latitude completes the position again.
    void services.store.setDouble('location_latitude', beijing.latitude);
    await vi.advanceTimersByTimeAsync(3000);
    expect(map.camera.position.latitude).toBeCloseTo(beijing.latitude);
  });
});

describe('when the user logs out while the map', () => {
  it('is searching for their position, the search ends without an error message', async () => {
    const { map, services, requests } = await openMap();
    void services.store.remove('location_latitude');
    // Finds nothing and returns at once, so further calls could only come from repeated attempts.
    const locate = vi.fn(async () => undefined);
    Object.assign(services.device.positioning, { isAllowed: async () => true, locate });
    void map.locateMe();
    await vi.advanceTimersByTimeAsync(1000);
    map.close();
    // Clears any toast shown so far, so the check below covers only what happens after closing.
    overlay.closeToast();
    await vi.advanceTimersByTimeAsync(20_000);
    // Closing has to stop the retries: 20 more seconds bring no second attempt.
    expect(locate).toHaveBeenCalledOnce();
    expect(overlay.toast).toBeUndefined();
    expect(requests).toHaveLength(0);
  });

  // Two loads could still follow at this point, the debounced one after the drag and the one after
  // the move. Closing at 200 ms comes before both and has to drop them.
  it('is moving to their position, no people are loaded', async () => {
    const { map, requests } = await openMap();
    drag(map, 30.2);
    void map.locateMe();
    await vi.advanceTimersByTimeAsync(200);
    map.close();
    await vi.advanceTimersByTimeAsync(5000);
    expect(requests).toHaveLength(0);
  });
});

describe('while the user travels, the map', () => {
  // The three seconds let the opening move finish, so later camera changes come from the
  // travelling alone. `travelTo` changes only the latitude, then leaves time for the map to
  // follow.
  async function openStartedMap() {
    const { map, services } = await openMap();
    void map.start();
    await vi.advanceTimersByTimeAsync(3000);
    const travelTo = async (latitude: number) => {
      void services.store.setDouble('location_latitude', latitude);
      await vi.advanceTimersByTimeAsync(3000);
    };
    return { map, travelTo };
  }

  it('follows the user, but ignores movements of a few meters', async () => {
    const { map, travelTo } = await openStartedMap();
    // A ten-thousandth of a degree is about 11 meters. The check to five decimals would notice if
    // the map followed even that far.
    await travelTo(31.2301);
    expect(map.camera.position.latitude).toBeCloseTo(31.23, 5);
    await travelTo(39.9);
    expect(map.camera.position.latitude).toBeCloseTo(39.9, 5);
  });

  it('follows the user even if their position changes again while the map is moving', async () => {
    const { map, services } = await openMap();
    void map.start();
    await vi.advanceTimersByTimeAsync(3000);
    // The positions come 300 ms apart, so a new one can arrive before the previous move is over.
    // The map must end at the last, not at the target of the first move.
    for (const latitude of [31.25, 31.27, 31.29]) {
      void services.store.setDouble('location_latitude', latitude);
      await vi.advanceTimersByTimeAsync(300);
    }
    await vi.advanceTimersByTimeAsync(5000);
    expect(map.camera.position.latitude).toBeCloseTo(31.29, 3);
  });

  // The move is postponed rather than dropped: it takes place within a second of the touch ending,
  // without another change of position.
  it('doesn’t move until the user stops touching it', async () => {
    const { map, travelTo } = await openStartedMap();
    map.onGestureChange(true);
    await travelTo(31.3);
    expect(map.camera.position.latitude).toBeCloseTo(here.latitude, 5);

    map.onGestureChange(false);
    await vi.advanceTimersByTimeAsync(1000);
    expect(map.camera.position.latitude).toBeCloseTo(31.3, 3);
  });

  // The user is away while the map shows another place than theirs. Once they travel to 31.5
  // themselves, that ends without the map having moved.
  it('stays where the user has dragged it', async () => {
    const { map, travelTo } = await openStartedMap();
    drag(map, 31.5);
    await travelTo(31.3);
    expect(map.camera.position.latitude).toBeCloseTo(31.5, 5);
    expect(map.tracker.isAway).toBe(true);
    await travelTo(31.5);
    expect(map.tracker.isAway).toBe(false);
  });
});

describe('the map’s animated move to the user’s position', () => {
  // After 200 ms the move is still under way. Finishing it has to put the map at its destination,
  // not leave it where it was interrupted.
  it('finishes at once if the user touches the map', async () => {
    const { map } = await openMap();
    drag(map, 30.2);
    void map.locateMe();
    await vi.advanceTimersByTimeAsync(200);
    map.camera.finishAnimation();
    await vi.advanceTimersByTimeAsync(2000);
    expect(map.camera.position.latitude).toBeCloseTo(here.latitude);
  });

  // After 2200 ms the move is over. Finishing again must not jump back to its old destination at
  // 31.23.
  it('isn’t repeated after the user has dragged the map elsewhere', async () => {
    const { map } = await openMap();
    drag(map, 30.2);
    void map.locateMe();
    await vi.advanceTimersByTimeAsync(2200);
    drag(map, 31.5);
    map.camera.finishAnimation();
    expect(map.camera.position.latitude).toBeCloseTo(31.5);
  });
});

describe('when the user drags the map, it', () => {
  // Longitude 180.01 is the same as -179.99, where the person is.
  it('can cross the date line and load the people on the other side', async () => {
    const { map, requests } = await openMap([{ userId: 5, lat: -17, lng: -179.99 }]);
    await lookAt(map, -17, 180.01);
    // The box starts slightly west of the date line and isn't wrapped to 179.99, which would put
    // its minimum above its maximum.
    expect(requests[0]!.lngMin).toBeCloseTo(-180.01, 1);
    expect(map.markers.shownPeople).toHaveLength(1);
  });

  // Web Mercator ends near latitude 85.05, so a drag to 89 has to stop there. Longitude 540 is one
  // full turn past 180.
  it('stops at the poles', async () => {
    const { map, requests } = await openMap();
    await lookAt(map, 89, 540);
    expect(requests[0]!.latMax).toBeLessThan(85.1);
    // The sign is ignored because 180 and -180 are the same meridian.
    expect(Math.abs(map.camera.position.longitude)).toBeCloseTo(180);
  });
});

describe('the people on the map', () => {
  /** Returns this many people in a row, all in view and far enough apart. Their ids start at `firstId`. */
  const street = (count: number, firstId: number, longitude = here.longitude): Neighbor[] =>
    Array.from({ length: count }, (_, index) => ({
      userId: firstId + index,
      lat: 31.19 + index * 0.0055,
      lng: longitude,
    }));

  // The limit comes from the memory level in the test preferences. Two groups of 15 make 30
  // people, so the 10 oldest, with ids 1 to 10, give way and the list begins with 11.
  it('are limited to the 20 most recently loaded on a phone with little memory', async () => {
    const neighbors = street(15, 1);
    const { map, shownIds } = await openMap(neighbors);
    await map.loader.reload();
    expect(shownIds()).toHaveLength(15);

    // The second row has its own longitude, which keeps its markers apart from the first.
    neighbors.push(...street(15, 101, 121.455));
    await map.loader.reload();
    expect(shownIds()).toHaveLength(20);
    expect(shownIds()[0]).toBe(11);
  });

  // Covers both the flight and the debounced load that `flyTo` schedules once it has arrived.
  it('include those around a pin that the user has opened', async () => {
    const { map, shownIds } = await openMap([neighborAt(5, beijing.latitude)]);
    void map.flyTo({ ...beijing, longitude: here.longitude }, 15);
    await vi.advanceTimersByTimeAsync(2000);
    expect(shownIds()).toEqual([5]);
  });

  // The second map shares the services of the first but not its markers, so the people it restores
  // come from what the first has cached.
  it.each([
    ['the map was opened', (map: HomeMap) => map.start()],
    ['the filter was changed', (map: HomeMap) => map.loader.applyFilter()],
  ])('appear immediately at the next start after %s', async (_, load) => {
    const { map, services } = await openMap([neighborAt(5, here.latitude)]);
    void load(map);
    await vi.advanceTimersByTimeAsync(3000);
    const restarted = new HomeMap(services, nearbyFilterOf(services));
    await restarted.loader.restore();
    expect(restarted.markers.shownPeople).toMatchObject([{ userId: 5 }]);
  });

  // The server returns both people, as both are in view, so leaving one out is up to the app.
  it('don’t include users whose avatar is under review', async () => {
    const newUser = { ...neighborAt(500, 31.25), avatar: 'https://oss.quon.test/new.jpg' };
    const { map, shownIds } = await openMap([neighborAt(1, 31.23), newUser]);
    await map.loader.reload();
    expect(shownIds()).toEqual([1]);
  });

  it('don’t include users whom the user has blocked', async () => {
    const { map, services, shownIds } = await openMap([neighborAt(11, 31.23)]);
    await map.loader.reload();
    expect(shownIds()).toEqual([11]);
    // Only the record of the person changes and nothing is reloaded, so the list of shown people
    // has to respond to it directly.
    peopleOf(services).patch({ userId: 11, isBlocking: true });
    expect(shownIds()).toEqual([]);
  });

  // Both people remain within the area of the second request, so the absence of the first means
  // that they have gone.
  it('don’t include users who are missing from the server’s latest response', async () => {
    const neighbors = [neighborAt(1, 31.24), neighborAt(2, 31.25)];
    const { map, shownIds } = await openMap(neighbors);
    await map.loader.reload();
    expect(shownIds()).toEqual([1, 2]);
    neighbors.shift();
    await lookAt(map, 31.231);
    expect(shownIds()).toEqual([2]);
  });

  // The cached person at 31.73 is far outside the first requested area, so a comparison by area
  // would keep them. The first response has to clear cached people wherever they are.
  it('don’t include cached users who are missing from the server’s first response', async () => {
    const { map, services, shownIds } = await openMap([neighborAt(1, 31.23)]);
    const cached = [neighborAt(1, 31.23), neighborAt(2, 31.73)];
    await services.cache.cacheReplyJson('map_marker_list', { userList: cached.map((user) => ({ ...user })) });
    await map.loader.restore();
    expect(shownIds()).toEqual([1, 2]);
    await map.loader.reload();
    expect(shownIds()).toEqual([1]);
  });

  // The search with the new filter fails, so nothing new replaces the cached people. They still
  // must not reappear at the next start, since they were found with another filter.
  it('don’t include users who were cached before the filter changed', async () => {
    const { map, services } = await openMap([neighborAt(1, 31.23)], async () => {
      throw new ConnectError('Offline', Code.Unavailable);
    });
    await services.cache.cacheReplyJson('map_marker_list', {
      userList: [{ userId: 1, lat: 31.23, lng: 121 }],
    });
    void map.loader.applyFilter();
    await vi.advanceTimersByTimeAsync(1000);
    const restarted = new HomeMap(services, nearbyFilterOf(services));
    await restarted.loader.restore();
    expect(restarted.markers.shownPeople).toEqual([]);
  });

  // A normal load leaves people outside its area alone, which is why both are shown after the
  // visit to 31.73. After an absence, the person at 31.23 has to go although that area isn't
  // searched again.
  it('don’t include users who left the area while the app was in the background', async () => {
    const neighbors = [neighborAt(1, 31.23), neighborAt(2, 31.73)];
    const { map, shownIds } = await openMap(neighbors);
    await map.loader.reload();
    await lookAt(map, 31.73);
    expect(shownIds()).toEqual([1, 2]);
    neighbors.shift();
    await map.refreshAfterAbsence();
    expect(shownIds()).toEqual([2]);
  });

  // The trip covers 0.27 degrees, about 30 km, and moves the marker. The walk covers 0.01 degrees,
  // about 1.1 km, and leaves it at 31.23.
  it('have markers that move after a long trip, but not after a short walk', async () => {
    const ben = neighborAt(5, 31.5);
    const { map } = await openMap([ben]);
    await lookAt(map, 31.5);
    ben.lat = 31.23;
    await lookAt(map, 31.23);
    expect(map.markers.shownPeople).toMatchObject([{ userId: 5, latitude: 31.23 }]);
    ben.lat = 31.24;
    await lookAt(map, 31.231);
    expect(map.markers.shownPeople).toMatchObject([{ userId: 5, latitude: 31.23 }]);
  });

  // The same 0.01 degrees that are ignored while the user looks around count when the user
  // refreshes.
  it('move to their exact new position when the user refreshes the map', async () => {
    const ben = neighborAt(5, 31.23);
    const { map } = await openMap([ben]);
    await map.loader.reload();
    ben.lat = 31.24;
    await map.loader.reload();
    expect(map.markers.shownPeople).toMatchObject([{ userId: 5, latitude: 31.24 }]);
  });

  it('appear at a pin that they have placed, even if the pin is near their real position', async () => {
    const ben = neighborAt(5, 31.23);
    const { map } = await openMap([ben]);
    await lookAt(map, 31.23);
    // The pin is only 0.002 degrees away, about 220 meters. That is less than the walk ignored
    // above, but the pin number makes the marker move anyway.
    Object.assign(ben, { lat: 31.232, shadowNumber: 701 });
    await lookAt(map, 31.232);
    expect(map.markers.shownPeople).toMatchObject([{ userId: 5, latitude: 31.232, pinNumber: 701 }]);
  });
});

describe('the places on the map', () => {
  // Covers an added, a changed and a removed place in turn. The changed one keeps its id and
  // position, so the new logo alone has to update its marker.
  it('always match the server’s latest response', async () => {
    const { map, places } = await openMap();
    places.push({ id: 2, lat: 31.24, lng: 121.47, logoUrl: 'old' });
    await map.loader.reload();
    // A function, because the places have to be read anew after each response.
    const shownLogos = () => map.markers.shownPlaces.map(({ logoUrl }) => logoUrl);
    expect(shownLogos()).toEqual(['', 'old']);

    places[1]!.logoUrl = 'new';
    await lookAt(map, 31.231);
    expect(shownLogos()).toEqual(['', 'new']);

    places.pop();
    await lookAt(map, 31.23);
    expect(shownLogos()).toEqual(['']);
  });
});

// The two streets hold 27 people together and at most 20 fit, so visiting the second removes some
// from the first. Being removed for space must not count as having been seen already, or they
// would stay away.
it('map markers removed to make room for others reappear when the user returns to the area', async () => {
  const streetAt = (latitude: number, count: number, firstId: number) =>
    Array.from({ length: count }, (_, index) => {
      // Each entry serves as a person and as a place, so one street tests both kinds of markers.
      // With 12 entries the latitudes run from 0.033 below the center to 0.0275 above it.
      const id = firstId + index;
      return { id, userId: id, lat: latitude + (index - count / 2) * 0.0055, lng: 121.47, logoUrl: '' };
    });
  const homeStreet = streetAt(31.23, 12, 1);
  const crowdedStreet = streetAt(31.5, 15, 101);
  const { map, places, shownIds } = await openMap([...homeStreet, ...crowdedStreet]);
  const visit = async (latitude: number, street: typeof homeStreet) => {
    // Replaces the contents but keeps the array, because the back end holds a reference to it.
    places.splice(0, places.length, ...street);
    await lookAt(map, latitude);
  };
  await visit(31.23, homeStreet);
  await visit(31.5, crowdedStreet);
  await visit(31.23, homeStreet);
  const idsAtHome = homeStreet.map(({ id }) => id);
  // Extra ids are allowed, since markers from the other street may still be there.
  expect(shownIds()).toEqual(expect.arrayContaining(idsAtHome));
  expect(map.markers.shownPlaces.map(({ id }) => id)).toEqual(expect.arrayContaining(idsAtHome));
});
