/*
 * Drives the map chooser with a fake clock and a stubbed `fetch`, so that each test decides when a
 * search starts and when its reply arrives. A test opens a chooser, moves the map or enters a
 * name, advances the clock past the search delay, and answers the captured request by hand. It
 * then checks the selected result, the camera, the list or the toast. The captured requests and
 * the overlay are shared by all tests, so both are reset before each one.
 */
import { observable, runInAction } from 'mobx';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { createDeferred } from '@/app/createDeferred';
import { texts } from '@/app/texts/texts';
import { overlay } from '@/ui_kit/feedback/overlay';
import { toWorld } from '@/ui_kit/map/mercator';
import { MapChooserController } from './MapChooserController';

/**
 * Has more than five decimals, so that the tests can tell the exact position, which searches use,
 * from the rounded one in the result.
 */
const shanghai = { latitude: 31.2304164, longitude: 121.4737 };
/** The position of Shanghai as the result contains it. */
const roundedShanghai = { latitude: 31.23042, longitude: 121.4737 };
/**
 * Points outside China are searched with the worldwide service, so replies for them contain
 * `places` instead of `pois`.
 */
const paris = { latitude: 48.85, longitude: 2.35 };
const oslo = { latitude: 59.91, longitude: 10.75 };

/**
 * The tests need the chooser to wait longer than 1500 ms but no longer than this after the last
 * input, because one of them drags again after `SEARCH_DELAY_MS - 500` and expects no search in
 * between.
 */
const SEARCH_DELAY_MS = 2000;

/**
 * One captured call of `fetch`. The Chinese search carries its query in the `postStr` parameter of
 * `url`, the worldwide one as JSON in `body`. The search stays unanswered until the test calls
 * `respond`.
 */
interface PlaceRequest {
  url: URL;
  body: string;
  respond(reply: object, status?: number): Promise<void>;
}

/** The requests to the place searches, oldest first. */
const requests: PlaceRequest[] = [];
/**
 * Looks up the newest request at the time of the call. If an action sent no new request, this is
 * still the previous one, so tests that depend on a new request also check the count or the
 * content.
 */
const lastRequest = () => requests.at(-1)!;

// The toasts are compared with their Chinese texts.
beforeAll(() => texts.use('zh'));
beforeEach(() => {
  vi.useFakeTimers();
  overlay.closeToast();
  // Empties the array in place, because the stub and `lastRequest` keep using the same one.
  requests.length = 0;
  vi.stubGlobal('fetch', (proxyUrl: string, { body = '' } = {}) => {
    // The app calls a proxy and passes the real address in the `url` parameter. The base is only
    // there to parse a relative proxy address. `get` also undoes one level of encoding, so the
    // tests see the address that the place service would receive.
    const url = new URL(new URL(proxyUrl, 'http://app').searchParams.get('url')!);
    const response = createDeferred<Response>();
    const respond = async (reply: object, status = 200) => {
      response.resolve(new Response(JSON.stringify(reply), { status }));
      // Runs the pending promise callbacks without moving the clock, so the chooser has processed
      // the reply once `respond` is awaited.
      await vi.advanceTimersByTimeAsync(0);
    };
    // Recorded synchronously, so a test can inspect a request right after the action that sent it.
    requests.push({ url, body, respond });
    return response.promise;
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** A place in a reply of the Chinese place search. */
const chinaPlace = (name: string, latitude = shanghai.latitude, longitude = shanghai.longitude) => ({
  name,
  address: `${name} 1`,
  lonlat: `${longitude},${latitude}`,
});
/** A place in a reply of the worldwide place search. */
const worldPlace = (name: string, location?: typeof paris) => ({ displayName: { text: name }, location });

/** Opens the map at a given position. */
async function openChooser(start = shanghai) {
  const chooser = new MapChooserController(start, { locate: async () => {} });
  chooser.ready();
  await vi.advanceTimersByTimeAsync(0);
  return chooser;
}

/**
 * Creates a chooser that starts at the user's own position. `findPosition` changes that position. `findAfter`
 * makes the next call of `locate` find a position after a delay.
 */
function openAtUser(position?: typeof shanghai) {
  // Observable, so that the chooser notices when the position changes after it was created.
  const location = observable<{ position?: typeof shanghai; isAllowed?: boolean }>({ position });
  const findPosition = (found: typeof shanghai) =>
    runInAction(() => Object.assign(location, { position: found }));
  const locate = vi.fn(async () => {});
  // Applies to one call only; later calls fall back to the `locate` that finds nothing. It must
  // therefore be set up before the action that locates the user, which is `ready` or
  // `returnToStart`.
  const findAfter = (delayMs: number, found: typeof shanghai) =>
    locate.mockImplementationOnce(async () => {
      await new Promise((resolve) => setTimeout(resolve, delayMs));
      findPosition(found);
    });
  // `Object.assign` returns the same observable, so changes made through `findPosition` reach the
  // chooser.
  const chooser = new MapChooserController(undefined, Object.assign(location, { locate }));
  return { chooser, location, findPosition, findAfter };
}

/**
 * Leaves the map in motion, because `onMoveEnd` isn't called. The `'gesture'` argument marks the
 * move as one made by the user.
 */
const moveMap = ({ camera }: MapChooserController, position: typeof shanghai) =>
  camera.setView({ center: toWorld(position), zoom: 15 }, 'gesture');

/** Moves the map and waits until it comes to rest. */
function drag(chooser: MapChooserController, position: typeof shanghai) {
  moveMap(chooser, position);
  chooser.onMoveEnd();
}

/** Types a name and waits until the app searches for it. */
async function type(chooser: MapChooserController, text: string) {
  // The field keeps the focus afterwards, so the chooser is still in the typing state when the
  // reply arrives.
  chooser.setTyping(true);
  chooser.changeText(text);
  await vi.advanceTimersByTimeAsync(SEARCH_DELAY_MS);
}

/** Types a name and presses the search key of the keyboard, which also takes the focus from the field. */
function submit(chooser: MapChooserController, text: string) {
  // Doesn't advance the clock: the search key sends the search at once, without the delay that
  // applies while typing.
  chooser.changeText(text);
  chooser.setTyping(false);
  chooser.submit();
}

describe('the map for choosing a place', () => {
  it('initially selects the point at its center, and names the point after the nearest place', async () => {
    const chooser = await openChooser();
    // The point can be selected before any reply arrives; only its name is missing. The reply then
    // adds the name of 门口, about 65 m away, but not its latitude of 31.231.
    expect(chooser.result).toEqual({ name: '', address: '', ...roundedShanghai });
    await lastRequest().respond({ pois: [chinaPlace('门口', 31.231), chinaPlace('公园', 31.25, 121.5)] });
    expect(chooser.result).toEqual({ name: '门口', address: '门口 1', ...roundedShanghai });
  });

  it('moves to the place that the user taps in the list', async () => {
    const chooser = await openChooser();
    await lastRequest().respond({ pois: [chinaPlace('门口', 31.231), chinaPlace('公园', 31.25, 121.5)] });
    // Unlike a place that merely names the center, a tapped place brings its own coordinates.
    chooser.select(chooser.places[1]!);
    expect(chooser.result).toEqual({ name: '公园', address: '公园 1', latitude: 31.25, longitude: 121.5 });
    expect(chooser.camera.position.latitude).toBeCloseTo(31.25);
  });

  it('selects the exact point to which the user drags it', async () => {
    const chooser = await openChooser();
    await lastRequest().respond({ pois: [chinaPlace('门口', 31.231)] });
    drag(chooser, paris);
    // The old name is dropped at once, because 门口 belongs to the point that the user has left.
    expect(chooser.result).toEqual({ name: '', address: '', ...paris });
    await vi.advanceTimersByTimeAsync(SEARCH_DELAY_MS);
    await lastRequest().respond({ places: [worldPlace('Gare', { ...paris, latitude: 48.851 })] });
    expect(chooser.result).toEqual({ name: 'Gare', address: '', ...paris });
  });

  it('updates the selected point while the user is still dragging', async () => {
    const chooser = await openChooser();
    moveMap(chooser, paris);
    expect(chooser.result).toMatchObject(paris);
  });

  it('selects a place that the user taps in the list while the map is still moving', async () => {
    const chooser = await openChooser();
    await lastRequest().respond({ pois: [chinaPlace('门口', 31.231), chinaPlace('公园', 31.25)] });
    moveMap(chooser, paris);
    chooser.select(chooser.places[1]!);
    // The end of the movement comes after the tap and must not replace the tapped place with the
    // center of the map.
    chooser.onMoveEnd();
    expect(chooser.result).toMatchObject({ name: '公园', latitude: 31.25 });
  });

  it('selects the nearest known place if `snapsToNearestPlace` is set', async () => {
    const location = { position: shanghai, locate: async () => {} };
    const chooser = new MapChooserController(undefined, location, { snapsToNearestPlace: true });
    chooser.ready();
    // The nearest place comes second in the reply, so taking the first one would fail: 31.25 is
    // about 2 km away, 31.231 only about 65 m.
    await lastRequest().respond({ pois: [chinaPlace('公园', 31.25), chinaPlace('门口', 31.231)] });
    expect(chooser.result).toMatchObject({ name: '门口', latitude: 31.231 });
    // Needs five digits. The exact position and the nearest place differ by only 0.00058 degrees,
    // which the default tolerance of 0.005 would accept.
    expect(chooser.camera.position.latitude).toBeCloseTo(31.231, 5);

    // The user asks for their exact position.
    chooser.returnToStart();
    expect(chooser.result).toMatchObject({ name: '门口', latitude: roundedShanghai.latitude });
    expect(chooser.camera.position.latitude).toBeCloseTo(roundedShanghai.latitude, 5);
  });
});

describe('a map that is still locating the user', () => {
  it('selects no place yet', async () => {
    const { chooser, findAfter } = openAtUser();
    // Set up before `ready`, which makes the call of `locate` that takes five seconds.
    findAfter(5000, paris);
    chooser.ready();
    expect(chooser.isResultPending).toBe(true);
    await vi.advanceTimersByTimeAsync(5000);
    expect(chooser.isResultPending).toBe(false);
    expect(chooser.result).toMatchObject(paris);
  });

  it('lets the user select a place by moving the map', async () => {
    const { chooser, findAfter } = openAtUser();
    findAfter(5000, shanghai);
    chooser.ready();
    drag(chooser, oslo);
    expect(chooser.isResultPending).toBe(false);
    // Shanghai is found only now, after the drag, and must not take the selection away from Oslo.
    await vi.advanceTimersByTimeAsync(5000);
    expect(chooser.result).toMatchObject(oslo);
  });

  it('repeats a search by name as soon as the position is known', async () => {
    const { chooser, findAfter } = openAtUser();
    findAfter(5000, paris);
    chooser.ready();
    await type(chooser, '公园');
    // With no position known yet, the name is searched with the Chinese service, hence `pois`.
    // Typing has used 2000 ms of the five seconds, so the position arrives during the next advance
    // and the same name is then searched around Paris.
    await lastRequest().respond({ pois: [chinaPlace('人民公园')] });
    await vi.advanceTimersByTimeAsync(5000);
    expect(JSON.parse(lastRequest().body)).toMatchObject({
      textQuery: '公园',
      locationBias: { circle: { center: paris } },
    });
    await lastRequest().respond({ places: [worldPlace('Parc', paris)] });
    expect(chooser.isResultPending).toBe(false);
    expect(chooser.result).toMatchObject({ name: 'Parc', ...paris });
  });
});

describe('while the user travels', () => {
  it('the list of nearby places isn’t reloaded after only a few meters', async () => {
    const { chooser, findPosition } = openAtUser(paris);
    chooser.ready();
    // 0.0002 degrees of latitude are about 22 m. The jump to Oslo below is far enough for a new
    // search, which is sent without the delay that follows a drag.
    findPosition({ ...paris, latitude: paris.latitude + 0.0002 });
    expect(requests).toHaveLength(1);
    findPosition(oslo);
    expect(requests).toHaveLength(2);
    expect(JSON.parse(lastRequest().body).locationBias.circle.center).toEqual(oslo);
  });

  it('a place that the user has found by name stays selected', async () => {
    const { chooser, findPosition } = openAtUser(paris);
    chooser.ready();
    submit(chooser, '公园');
    await lastRequest().respond({ places: [worldPlace('Parc', paris)] });
    // The user is now in another city, but a place chosen by name doesn't depend on where the user
    // is.
    findPosition({ latitude: 45.76, longitude: 4.84 });
    expect(chooser.result).toMatchObject({ name: 'Parc', ...paris });
  });

  it('the marker follows the user again after a tap on the reset button', async () => {
    const { chooser, findPosition } = openAtUser(paris);
    chooser.ready();
    submit(chooser, '公园');
    await lastRequest().respond({ places: [worldPlace('Parc', paris)] });
    chooser.returnToStart();
    findPosition(shanghai);
    expect(chooser.result).toMatchObject(roundedShanghai);
  });

  it('the reset button locates the user again and selects the new position', async () => {
    const { chooser, findAfter } = openAtUser(shanghai);
    chooser.ready();
    drag(chooser, oslo);
    // Set up only after `ready`, so that it applies to the call made by the reset button. Until
    // that call ends, neither Oslo nor the previously known Shanghai counts as the result.
    findAfter(5000, paris);
    chooser.returnToStart();
    expect(chooser.isResultPending).toBe(true);
    await vi.advanceTimersByTimeAsync(5000);
    expect(chooser.isResultPending).toBe(false);
    expect(chooser.result).toMatchObject(paris);
  });
});

describe('while the user’s position is unknown', () => {
  // Opens a chooser for which `locate` finds nothing. Nearby places are still listed, but the
  // reply with 门口 must not produce a result that could be confirmed.
  async function openWithoutPosition(isAllowed: boolean) {
    const { chooser, location } = openAtUser();
    location.isAllowed = isAllowed;
    chooser.ready();
    await lastRequest().respond({ pois: [chinaPlace('门口', 31.231)] });
    const close = vi.fn();
    return { chooser, location, close };
  }

  // The first entry of each row completes the test's title, and the other two are the permission
  // and the expected toast.
  it.each([
    ['asks for the location permission if it is missing', false, '请开启定位权限'],
    ['says that no position was found if the permission is granted', true, '暂时无法确定你的位置'],
  ])('the confirm button %s', async (_, isAllowed, message) => {
    const { chooser, close } = await openWithoutPosition(isAllowed);
    chooser.confirm(close);
    expect(close).not.toHaveBeenCalled();
    expect(overlay.toast?.text).toBe(message);
  });

  it('the reset button asks for the location permission', async () => {
    const { chooser } = await openWithoutPosition(false);
    chooser.returnToStart();
    // The message appears only after `locate` has finished, so its promise has to settle first.
    await vi.advanceTimersByTimeAsync(0);
    expect(overlay.toast?.text).toBe('请开启定位权限');
  });

  it('the reset button doesn’t ask for a location permission that was just granted', async () => {
    const { chooser, location } = await openWithoutPosition(false);
    Object.assign(location, {
      // Grants the permission while `locate` is running. The chooser must read `isAllowed` after
      // the call; a value read before it would still be false and show the toast.
      locate: async () => {
        await Promise.resolve();
        runInAction(() => Object.assign(location, { isAllowed: true }));
      },
    });
    chooser.returnToStart();
    await vi.advanceTimersByTimeAsync(0);
    expect(overlay.toast).toBeUndefined();
  });

  it('the user can select a place by its name', async () => {
    const { chooser, close } = await openWithoutPosition(false);
    submit(chooser, '公园');
    await lastRequest().respond({ pois: [chinaPlace('公园', 39.9, 116.4)] });
    chooser.confirm(close);
    expect(close).toHaveBeenCalledWith(expect.objectContaining({ name: '公园', latitude: 39.9 }));
  });

  it('the user can select a point by moving the map', async () => {
    const { chooser, close } = await openWithoutPosition(false);
    drag(chooser, paris);
    chooser.confirm(close);
    expect(close).toHaveBeenCalledWith(expect.objectContaining(paris));
  });
});

describe('a search for places near a point on the map', () => {
  it('starts only when the user has stopped moving the map', async () => {
    const chooser = await openChooser();
    drag(chooser, { ...shanghai, latitude: 31.3 });
    // Stops 500 ms before the search would be certain to start. The second drag restarts the
    // delay, so there are two requests in total: the one on opening and one for 31.4. Without the
    // restart there would be three.
    await vi.advanceTimersByTimeAsync(SEARCH_DELAY_MS - 500);
    drag(chooser, { ...shanghai, latitude: 31.4 });
    await vi.advanceTimersByTimeAsync(SEARCH_DELAY_MS);
    expect(requests).toHaveLength(2);
  });

  it('ignores a late response to the previous search', async () => {
    const chooser = await openChooser();
    drag(chooser, { ...shanghai, latitude: 31.4 });
    await vi.advanceTimersByTimeAsync(SEARCH_DELAY_MS);
    await requests[1]!.respond({ pois: [chinaPlace('新', 31.4)] });
    // The request from opening the map is answered last. Applying it would put 旧 in the list for a
    // point that the user has left.
    await requests[0]!.respond({ pois: [chinaPlace('旧')] });
    expect(chooser.places.map(({ name }) => name)).toEqual(['新']);
    expect(chooser.result.name).toBe('新');
  });

  it('uses the worldwide service for points outside China', async () => {
    await openChooser(paris);
    // No text was entered, so a default query is sent along with the center and a radius.
    expect(JSON.parse(requests[0]!.body)).toMatchObject({
      textQuery: 'door',
      locationBias: { circle: { center: paris, radius: 5000 } },
    });
  });

  it('lists a place even if its coordinates are missing in the response', async () => {
    const chooser = await openChooser(paris);
    await requests[0]!.respond({ places: [worldPlace('Nowhere'), worldPlace('Gare', paris)] });
    expect(chooser.places).toMatchObject([{ name: 'Nowhere' }, { name: 'Gare', distanceM: 0 }]);
    // Checked separately, because `toMatchObject` ignores additional properties and would accept
    // any distance for the place without coordinates.
    expect(chooser.places[0]!.distanceM).toBeUndefined();
  });
});

describe('a search for a place by its name', () => {
  it('moves the marker to the first result', async () => {
    const chooser = await openChooser();
    // These characters have a meaning in addresses or JSON and must arrive unchanged, while the
    // space at the end is trimmed. The coordinates are sent unrounded, longitude first.
    submit(chooser, 'a&b#"{% ');
    expect(JSON.parse(lastRequest().url.searchParams.get('postStr')!)).toMatchObject({
      keyWord: 'a&b#"{%',
      pointLonlat: '121.4737,31.2304164',
    });
    expect(chooser.isResultPending).toBe(true);
    await lastRequest().respond({ pois: [chinaPlace('远方', 39.9, 116.4)] });
    expect(chooser.isResultPending).toBe(false);
    expect(chooser.result).toMatchObject({ name: '远方', latitude: 39.9 });
  });

  it('selects the first result while the user is still typing', async () => {
    const chooser = await openChooser();
    await type(chooser, '湖');
    await lastRequest().respond({ pois: [chinaPlace('湖边', 31.3), chinaPlace('湖滨', 31.4)] });
    expect(chooser.result).toMatchObject({ name: '湖边', latitude: 31.3 });
  });

  it('stays centered on the map’s initial position, even after a result has moved the map', async () => {
    const chooser = await openChooser();
    await type(chooser, '湖');
    await lastRequest().respond({ pois: [chinaPlace('湖边', 31.3)] });
    await type(chooser, '湖滨');
    // The opening search and one for each text. The last is still centered on 31.2304164 although
    // 湖边 has moved the map to 31.3; otherwise each refinement of the text would shift the area
    // being searched.
    expect(requests).toHaveLength(3);
    expect(lastRequest().url.searchParams.get('postStr')).toContain('121.4737,31.2304164');
  });

  it('isn’t repeated when the user presses the search key after the results have appeared', async () => {
    const chooser = await openChooser();
    await type(chooser, '湖滨');
    await lastRequest().respond({ pois: [chinaPlace('湖滨', 31.4)] });
    chooser.setTyping(false);
    chooser.submit();
    // The opening search and the one sent while typing. The search key adds none, because the text
    // hasn't changed since.
    expect(requests).toHaveLength(2);
    expect(chooser.camera.position.latitude).toBeCloseTo(31.4);
  });

  it('can be retried after a failure', async () => {
    const chooser = await openChooser();
    submit(chooser, '更远');
    await lastRequest().respond({}, 500);
    expect(chooser.search).toMatchObject({ hasFailed: true, found: undefined, isSearching: false });
    chooser.retry();
    // The opening search, the failed one and the retry, which is sent without a delay.
    expect(requests).toHaveLength(3);
  });

  it('still counts as failed while the user moves the map, so that the list doesn’t say “no results”', async () => {
    const chooser = await openChooser();
    await lastRequest().respond({}, 500);
    // The map is still moving, so no new search has begun that could replace the failed state.
    moveMap(chooser, paris);
    expect(chooser.search).toMatchObject({ hasFailed: true, isSearching: false });
  });

  it.each([
    ['found nothing', 200, '未找到相关结果'],
    ['failed', 500, '加载失败'],
  ])('blocks the confirm button with an explanation if it %s', async (_, status, message) => {
    const chooser = await openChooser();
    submit(chooser, '公园');
    // An empty reply with status 200 means that there are no matches, whereas status 500 is a
    // failure. Both leave the typed name without a place to confirm, but the explanations differ.
    await lastRequest().respond({}, status);
    const close = vi.fn();
    chooser.confirm(close);
    expect(close).not.toHaveBeenCalled();
    expect(overlay.toast?.text).toBe(message);
  });

  it('is canceled when the user moves the map', async () => {
    const chooser = await openChooser();
    chooser.changeText('公园');
    // The result is pending from the first change of the text, even before a request is sent. The
    // drag ends this at once, because a point on the map is a complete result without a name.
    expect(chooser.isResultPending).toBe(true);
    drag(chooser, paris);
    expect(chooser.isResultPending).toBe(false);
    expect(chooser.result).toMatchObject(paris);
  });

  it('doesn’t move the marker after the user has pressed the reset button', async () => {
    const chooser = await openChooser();
    submit(chooser, '湖滨');
    await lastRequest().respond({ pois: [chinaPlace('湖滨', 31.4)] });
    chooser.returnToStart();
    // Offers 湖滨 once more after the reset. The result must stay the bare starting point, without a
    // name and not at 31.4.
    await lastRequest().respond({ pois: [chinaPlace('湖滨', 31.4)] });
    expect(chooser.result).toEqual({ name: '', address: '', ...roundedShanghai });
  });
});

describe('when the user clears the search field for places', () => {
  it('the place that was selected before the search is selected again', async () => {
    const chooser = await openChooser();
    await type(chooser, '湖边');
    await lastRequest().respond({ pois: [chinaPlace('湖边', 31.3)] });
    // Clearing the text leads to a new search for nearby places after the usual delay. Its reply
    // only names the original point, so the latitude returns from 31.3 to 31.23042.
    await type(chooser, '');
    await lastRequest().respond({ pois: [chinaPlace('门口', 31.231)] });
    expect(chooser.result).toEqual({ name: '门口', address: '门口 1', ...roundedShanghai });
  });

  it('the map returns to the user’s position, even if the position has changed meanwhile', async () => {
    const { chooser, findAfter } = openAtUser(shanghai);
    // Finishes only after the search by name has come back empty, so the chooser has to remember
    // the new position until the field is cleared.
    findAfter(5000, { ...shanghai, latitude: 31.24 });
    chooser.ready();
    submit(chooser, '公园');
    await lastRequest().respond({});
    await vi.advanceTimersByTimeAsync(5000);
    chooser.changeText('');
    await vi.advanceTimersByTimeAsync(SEARCH_DELAY_MS);
    await lastRequest().respond({ pois: [chinaPlace('门口', 31.2401)] });
    expect(chooser.result).toMatchObject({ name: '门口', latitude: 31.24 });
    // The default tolerance of 0.005 is enough here, because the old latitude of 31.2304 is 0.0096
    // away and would fail.
    expect(chooser.camera.position.latitude).toBeCloseTo(31.24);
  });
});
