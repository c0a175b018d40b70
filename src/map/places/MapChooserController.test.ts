import { observable, runInAction } from 'mobx';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { texts } from '@/app/texts/texts';
import { overlay } from '@/ui_kit/feedback/overlay';
import { toWorld } from '@/ui_kit/map/mercator';
import { MapChooserController } from './MapChooserController';

const shanghai = { latitude: 31.2304164, longitude: 121.4737 };
const paris = { latitude: 48.85, longitude: 2.35 };

/** The requests to the place searches, and how to answer each. */
const requests: { url: URL; body: string; respond: (value: object, status?: number) => Promise<void> }[] = [];

beforeAll(() => texts.use('zh'));
beforeEach(() => {
  vi.useFakeTimers();
  requests.length = 0;
  vi.stubGlobal('fetch', (proxyUrl: string, { body = '' } = {}) => {
    const url = new URL(new URL(proxyUrl, 'http://app').searchParams.get('url')!);
    return new Promise<Response>((resolve) => {
      const respond = async (value: object, status = 200) => {
        resolve(new Response(JSON.stringify(value), { status }));
        await vi.advanceTimersByTimeAsync(0);
      };
      requests.push({ url, body, respond });
    });
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const poi = (name: string, latitude = shanghai.latitude, longitude = shanghai.longitude) => ({
  name,
  address: `${name} 1`,
  lonlat: `${longitude},${latitude}`,
});

async function openChooser(start = shanghai) {
  const chooser = new MapChooserController(start, { locate: async () => {} });
  chooser.ready();
  await vi.advanceTimersByTimeAsync(0);
  return chooser;
}

const move = ({ camera }: MapChooserController, position: typeof shanghai) =>
  camera.setView({ centre: toWorld(position), zoom: 15 }, 'gesture');

/** Presses the search key of the keyboard, which also takes the focus from the field. */
function submit(chooser: MapChooserController) {
  chooser.setTyping(false);
  chooser.submit();
}

async function drag(chooser: MapChooserController, position: typeof shanghai) {
  move(chooser, position);
  chooser.onMoveEnd();
}

test('returns the ticked place, or the exact point if the user has moved the map', async () => {
  const chooser = await openChooser();
  expect(chooser.result).toMatchObject({ name: '', latitude: 31.23042 });
  await requests[0]!.respond({ pois: [poi('门口', 31.231), poi('公园', 31.25, 121.5)] });
  expect(chooser.result).toMatchObject({ name: '门口', address: '门口 1', latitude: 31.23042 });
  chooser.select(chooser.places[1]!);
  expect(chooser.result).toMatchObject({
    name: '公园',
    address: '公园 1',
    latitude: 31.25,
    longitude: 121.5,
  });
  expect(chooser.camera.position.latitude).toBeCloseTo(31.25);

  await drag(chooser, paris);
  expect(chooser.result).toMatchObject({ name: '', latitude: 48.85, longitude: 2.35 });
  await vi.advanceTimersByTimeAsync(2000);
  const location = { ...paris, latitude: 48.851 };
  await requests.at(-1)!.respond({ places: [{ displayName: { text: 'Gare' }, location }] });
  expect(chooser.result).toEqual({ name: 'Gare', address: '', ...paris });
});

test('snaps the marker to the place nearest to the user until they ask for their exact position', async () => {
  const chooser = new MapChooserController(undefined, { position: shanghai, locate: async () => {} }, true);
  chooser.ready();
  await requests[0]!.respond({ pois: [poi('公园', 31.25), poi('门口', 31.231)] });
  expect(chooser.result).toMatchObject({ name: '门口', latitude: 31.231 });
  expect(chooser.camera.position.latitude).toBeCloseTo(31.231, 5);
  chooser.returnToStart();
  expect(chooser.result).toMatchObject({ name: '门口', latitude: 31.23042 });
  expect(chooser.camera.position.latitude).toBeCloseTo(31.23042, 5);
});

test('selects the point under the marker before the map comes to rest, and keeps a place tapped meanwhile', async () => {
  const chooser = await openChooser();
  await requests[0]!.respond({ pois: [poi('门口', 31.231), poi('公园', 31.25)] });
  move(chooser, paris);
  expect(chooser.result).toMatchObject({ name: '', ...paris });
  chooser.select(chooser.places[1]!);
  chooser.onMoveEnd();
  expect(chooser.result).toMatchObject({ name: '公园', latitude: 31.25 });
});

test('stops waiting for the user’s position or for a name search when the user moves the map', async () => {
  const chooser = new MapChooserController(undefined, { locate: () => new Promise(() => {}) });
  chooser.ready();
  expect(chooser.isResultPending).toBe(true);
  await drag(chooser, paris);
  expect(chooser.isResultPending).toBe(false);
  chooser.changeText('公园');
  expect(chooser.isResultPending).toBe(true);
  await drag(chooser, shanghai);
  expect([chooser.search.isSearching, chooser.isResultPending]).toEqual([true, false]);
});

test('moves to the user’s position when the phone finds it late, unless the user has moved the map', async () => {
  const location = observable<{ position?: typeof shanghai }>({ position: undefined });
  const setPosition = (position: typeof shanghai) => runInAction(() => Object.assign(location, { position }));
  const locate = vi.fn();
  const chooser = new MapChooserController(undefined, Object.assign(location, { locate }));
  locate.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5000));
    setPosition(paris);
  });
  chooser.ready();
  expect(chooser.isResultPending).toBe(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect([chooser.isResultPending, chooser.result]).toMatchObject([false, paris]);
  // A slightly different position causes no new search.
  setPosition({ ...paris, latitude: paris.latitude + 0.0002 });
  expect(requests).toHaveLength(2);
  expect(JSON.parse(requests[1]!.body).locationBias.circle.center).toEqual(paris);

  const oslo = { latitude: 59.91, longitude: 10.75 };
  await drag(chooser, oslo);
  setPosition(shanghai);
  expect(chooser.result).toMatchObject(oslo);
  // Returning to the start locates the user again, because they may have travelled since.
  locate.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5000));
    setPosition(paris);
  });
  chooser.returnToStart();
  expect(chooser.isResultPending).toBe(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect([chooser.isResultPending, chooser.result]).toMatchObject([false, paris]);
});

test('returns no point while the user’s position is unknown and they haven’t selected another one', async () => {
  const location = { isAllowed: false, locate: async () => {} };
  const chooser = new MapChooserController(undefined, location);
  chooser.ready();
  await requests[0]!.respond({ pois: [poi('门口', 31.231)] });
  const close = vi.fn();
  chooser.confirm(close);
  expect([close.mock.calls, overlay.toast?.text]).toEqual([[], '请开启定位权限']);
  overlay.closeToast();
  chooser.returnToStart();
  await vi.advanceTimersByTimeAsync(0);
  expect(overlay.toast?.text).toBe('请开启定位权限');
  overlay.closeToast();
  // The user allows the app to locate them.
  location.locate = async () => {
    await Promise.resolve();
    location.isAllowed = true;
  };
  chooser.returnToStart();
  await vi.advanceTimersByTimeAsync(0);
  expect(overlay.toast).toBeUndefined();
  chooser.confirm(close);
  expect([close.mock.calls, overlay.toast?.text]).toEqual([[], '暂时无法确定你的位置']);

  chooser.changeText('公园');
  submit(chooser);
  await requests.at(-1)!.respond({ pois: [poi('公园', 39.9, 116.4)] });
  chooser.confirm(close);
  chooser.returnToStart();
  await drag(chooser, paris);
  chooser.confirm(close);
  expect(close.mock.calls).toMatchObject([[{ name: '公园', latitude: 39.9 }], [paris]]);
});

test('repeats a name search around the user when the phone finds their position late', async () => {
  const location = observable<{ position?: typeof shanghai }>({ position: undefined });
  const locate = async () => {
    await new Promise((resolve) => setTimeout(resolve, 5000));
    runInAction(() => Object.assign(location, { position: paris }));
  };
  const chooser = new MapChooserController(undefined, Object.assign(location, { locate }));
  chooser.ready();
  chooser.changeText('公园');
  await vi.advanceTimersByTimeAsync(2000);
  await requests.at(-1)!.respond({ pois: [poi('人民公园')] });
  await vi.advanceTimersByTimeAsync(5000);
  expect(JSON.parse(requests.at(-1)!.body)).toMatchObject({
    textQuery: '公园',
    locationBias: { circle: { center: paris } },
  });
  await requests.at(-1)!.respond({ places: [{ displayName: { text: 'Parc' }, location: paris }] });
  // The result stays selected while the user travels on.
  const lyon = { latitude: 45.76, longitude: 4.84 };
  runInAction(() => Object.assign(location, { position: lyon }));
  expect([chooser.isResultPending, chooser.result]).toMatchObject([false, { name: 'Parc', ...paris }]);

  // The typed name doesn't keep the marker from following the user again.
  chooser.returnToStart();
  runInAction(() => Object.assign(location, { position: shanghai }));
  expect(chooser.result).toMatchObject({ latitude: 31.23042 });
});

test('shows why a name search has no result, and selects the user’s position when the name is deleted', async () => {
  const location = observable<{ position?: typeof shanghai }>({ position: shanghai });
  const around = { ...shanghai, latitude: 31.24 };
  const locate = async () => {
    await new Promise((resolve) => setTimeout(resolve, 5000));
    runInAction(() => Object.assign(location, { position: around }));
  };
  const chooser = new MapChooserController(undefined, Object.assign(location, { locate }));
  chooser.ready();
  chooser.changeText('公园');
  submit(chooser);
  await requests.at(-1)!.respond({});
  const close = vi.fn();
  chooser.confirm(close);
  expect([chooser.isResultPending, overlay.toast?.text]).toEqual([false, '未找到相关结果']);
  submit(chooser);
  await requests.at(-1)!.respond({}, 500);
  chooser.confirm(close);
  expect([close.mock.calls, overlay.toast?.text]).toEqual([[], '加载失败']);
  await vi.advanceTimersByTimeAsync(5000);
  chooser.changeText('');
  await vi.advanceTimersByTimeAsync(2000);
  await requests.at(-1)!.respond({ pois: [poi('门口', 31.2401)] });
  expect(chooser.result).toMatchObject({ name: '门口', latitude: 31.24 });
  expect(chooser.camera.position.latitude).toBeCloseTo(31.24);
});

test('searches once after several moves of the map, and ignores outdated responses', async () => {
  const chooser = await openChooser();
  await drag(chooser, { ...shanghai, latitude: 31.3 });
  await vi.advanceTimersByTimeAsync(1500);
  await drag(chooser, { ...shanghai, latitude: 31.4 });
  await vi.advanceTimersByTimeAsync(2000);
  expect(requests).toHaveLength(2);
  await requests[1]!.respond({ pois: [poi('新', 31.4)] });
  await requests[0]!.respond({ pois: [poi('旧')] });
  expect(chooser.places.map(({ name }) => name)).toEqual(['新']);
  expect(chooser.result.name).toBe('新');
});

test('moves the marker to the first result of a name search, and can retry a failed one', async () => {
  const chooser = await openChooser();
  chooser.changeText('a&b#"{% ');
  submit(chooser);
  const request = requests.at(-1)!;
  expect(JSON.parse(request.url.searchParams.get('postStr')!)).toMatchObject({
    keyWord: 'a&b#"{%',
    pointLonlat: '121.4737,31.2304164',
  });
  expect(chooser.isResultPending).toBe(true);
  await request.respond({ pois: [poi('远方', 39.9, 116.4)] });
  expect([chooser.isResultPending, chooser.result]).toMatchObject([false, { name: '远方', latitude: 39.9 }]);

  chooser.changeText('更远');
  submit(chooser);
  await requests.at(-1)!.respond({}, 500);
  expect(chooser.search).toMatchObject({ hasFailed: true, found: undefined, isSearching: false });
  chooser.retry();
  expect(requests).toHaveLength(4);

  // Deleting the name selects the previous point, which is named after the place nearby.
  chooser.changeText('');
  await vi.advanceTimersByTimeAsync(2000);
  await requests.at(-1)!.respond({ pois: [poi('门口', 39.9, 116.4)] });
  expect(chooser.result.name).toBe('门口');
});

test('selects the first result while the user types, until they delete the name or return to the start', async () => {
  const chooser = await openChooser();
  const answerLast = (...pois: object[]) => requests.at(-1)!.respond({ pois });
  chooser.setTyping(true);
  chooser.changeText('湖');
  await vi.advanceTimersByTimeAsync(2000);
  await answerLast(poi('湖边', 31.3), poi('湖滨', 31.4));
  expect(chooser.result).toMatchObject({ name: '湖边', latitude: 31.3 });
  // The next search is still made around the start, not around the first result.
  chooser.changeText('湖滨');
  await vi.advanceTimersByTimeAsync(2000);
  expect(requests.at(-1)!.url.searchParams.get('postStr')).toContain('121.4737,31.2304164');
  await answerLast(poi('湖滨', 31.4));
  submit(chooser);
  expect(requests).toHaveLength(3);
  expect(chooser.camera.position.latitude).toBeCloseTo(31.4);
  expect(chooser.result).toMatchObject({ name: '湖滨', latitude: 31.4 });

  chooser.returnToStart();
  await answerLast(poi('湖滨', 31.4));
  expect(chooser.result).toMatchObject({ name: '', latitude: 31.23042 });
  chooser.changeText('湖边');
  chooser.changeText('');
  await vi.advanceTimersByTimeAsync(2000);
  await answerLast(poi('门口', 31.231));
  expect(chooser.result).toMatchObject({ name: '门口', latitude: 31.23042 });
});

test('uses the worldwide place search outside China, and lists places without a position', async () => {
  const chooser = await openChooser(paris);
  expect(JSON.parse(requests[0]!.body)).toMatchObject({
    textQuery: 'door',
    locationBias: { circle: { center: paris, radius: 5000 } },
  });
  const places = [{ displayName: { text: 'Nowhere' } }, { displayName: { text: 'Gare' }, location: paris }];
  await requests[0]!.respond({ places });
  expect(chooser.places.map(({ name, distanceM }) => [name, distanceM])).toEqual([
    ['Nowhere', undefined],
    ['Gare', 0],
  ]);
});
