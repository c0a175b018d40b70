import { observable, runInAction } from 'mobx';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { texts } from '@/app/texts/texts';
import { overlay } from '@/ui_kit/feedback/overlay';
import { toWorld } from '@/ui_kit/map/mercator';
import { MapChooserController } from './MapChooserController';

const shanghai = { latitude: 31.2304164, longitude: 121.4737 };
const paris = { latitude: 48.85, longitude: 2.35 };

/** What was asked, and how to answer it. */
const questions: { url: URL; body: string; answer: (value: object, status?: number) => Promise<void> }[] = [];

beforeAll(() => texts.use('zh'));
beforeEach(() => {
  vi.useFakeTimers();
  questions.length = 0;
  vi.stubGlobal('fetch', (carried: string, { body = '' } = {}) => {
    const url = new URL(new URL(carried, 'http://app').searchParams.get('url')!);
    return new Promise<Response>((resolve) => {
      const answer = async (value: object, status = 200) => {
        resolve(new Response(JSON.stringify(value), { status }));
        await vi.advanceTimersByTimeAsync(0);
      };
      questions.push({ url, body, answer });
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

/** The key that searches ends the typing. */
function submit(chooser: MapChooserController) {
  chooser.setTyping(false);
  chooser.submit();
}

async function drag(chooser: MapChooserController, position: typeof shanghai) {
  move(chooser, position);
  chooser.onMoveEnd();
}

test('the tick, the mark and the answer are one place', async () => {
  const chooser = await openChooser();
  expect(chooser.result).toMatchObject({ name: '', latitude: 31.23042 });
  await questions[0]!.answer({ pois: [poi('门口', 31.231), poi('公园', 31.25, 121.5)] });
  expect(chooser.result).toMatchObject({ name: '门口', address: '门口 1', latitude: 31.23042 });
  chooser.choose(chooser.places[1]!);
  expect(chooser.result).toMatchObject({
    name: '公园',
    address: '公园 1',
    latitude: 31.25,
    longitude: 121.5,
  });
  expect(chooser.camera.position.latitude).toBeCloseTo(31.25);

  await drag(chooser, paris);
  expect(chooser.result).toMatchObject({ name: '', latitude: 48.85, longitude: 2.35 });
  // Whoever has put the mark somewhere means that point, whatever stands beside it.
  await vi.advanceTimersByTimeAsync(2000);
  const location = { ...paris, latitude: 48.851 };
  await questions.at(-1)!.answer({ places: [{ displayName: { text: 'Gare' }, location }] });
  expect(chooser.result).toEqual({ name: 'Gare', address: '', ...paris });
});

test('whoever tells where he is sends the place next to him, and sees the mark there', async () => {
  const chooser = new MapChooserController(undefined, { position: shanghai, locate: async () => {} }, true);
  chooser.ready();
  await questions[0]!.answer({ pois: [poi('公园', 31.25), poi('门口', 31.231)] });
  expect(chooser.result).toMatchObject({ name: '门口', latitude: 31.231 });
  expect(chooser.camera.position.latitude).toBeCloseTo(31.231, 5);
  // Whoever asks for himself means where he stands.
  chooser.returnToStart();
  expect(chooser.result).toMatchObject({ name: '门口', latitude: 31.23042 });
  expect(chooser.camera.position.latitude).toBeCloseTo(31.23042, 5);
});

test('whoever confirms while the map still glides means what is under the mark by then, or what he has chosen', async () => {
  const chooser = await openChooser();
  await questions[0]!.answer({ pois: [poi('门口', 31.231), poi('公园', 31.25)] });
  move(chooser, paris);
  expect(chooser.result).toMatchObject({ name: '', ...paris });
  chooser.choose(chooser.places[1]!);
  chooser.onMoveEnd();
  expect(chooser.result).toMatchObject({ name: '公园', latitude: 31.25 });
});

test('whoever moves the map waits neither for his own place nor for what he has typed', async () => {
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

test('the map begins where the user is, also when the phone finds that out late', async () => {
  const known = observable<{ position?: typeof shanghai }>({ position: undefined });
  const find = (position: typeof shanghai) => runInAction(() => Object.assign(known, { position }));
  const locate = vi.fn();
  const chooser = new MapChooserController(undefined, Object.assign(known, { locate }));
  locate.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5000));
    find(paris);
  });
  chooser.ready();
  // Until then nobody tells of the place where the map has begun.
  expect(chooser.isResultPending).toBe(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect([chooser.isResultPending, chooser.result]).toMatchObject([false, paris]);
  // Whoever reads what is around isn't disturbed by a better guess.
  find({ ...paris, latitude: paris.latitude + 0.0002 });
  expect(questions).toHaveLength(2);
  expect(JSON.parse(questions[1]!.body).locationBias.circle.center).toEqual(paris);

  const oslo = { latitude: 59.91, longitude: 10.75 };
  await drag(chooser, oslo);
  find(shanghai);
  expect(chooser.result).toMatchObject(oslo);
  // He may have gone on since the page opened, and is looked for again.
  locate.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5000));
    find(paris);
  });
  chooser.returnToStart();
  expect(chooser.isResultPending).toBe(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect([chooser.isResultPending, chooser.result]).toMatchObject([false, paris]);
});

test('nobody tells of the place where the map begins when his phone may not find him, or can’t', async () => {
  const location = { isAllowed: false, locate: async () => {} };
  const chooser = new MapChooserController(undefined, location);
  chooser.ready();
  await questions[0]!.answer({ pois: [poi('门口', 31.231)] });
  const close = vi.fn();
  chooser.confirm(close);
  expect([close.mock.calls, overlay.toast?.text]).toEqual([[], '请开启定位权限']);
  overlay.closeToast();
  chooser.returnToStart();
  await vi.advanceTimersByTimeAsync(0);
  expect(overlay.toast?.text).toBe('请开启定位权限');
  overlay.closeToast();
  // He has just allowed it.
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
  await questions.at(-1)!.answer({ pois: [poi('公园', 39.9, 116.4)] });
  chooser.confirm(close);
  chooser.returnToStart();
  await drag(chooser, paris);
  chooser.confirm(close);
  expect(close.mock.calls).toMatchObject([[{ name: '公园', latitude: 39.9 }], [paris]]);
});

test('whoever types a name before his phone has found him gets what lies around him', async () => {
  const known = observable<{ position?: typeof shanghai }>({ position: undefined });
  const locate = async () => {
    await new Promise((resolve) => setTimeout(resolve, 5000));
    runInAction(() => Object.assign(known, { position: paris }));
  };
  const chooser = new MapChooserController(undefined, Object.assign(known, { locate }));
  chooser.ready();
  chooser.changeText('公园');
  await vi.advanceTimersByTimeAsync(2000);
  await questions.at(-1)!.answer({ pois: [poi('人民公园')] });
  await vi.advanceTimersByTimeAsync(5000);
  expect(JSON.parse(questions.at(-1)!.body)).toMatchObject({
    textQuery: '公园',
    locationBias: { circle: { center: paris } },
  });
  // On a train he looks into another app before he sends what he has found.
  await questions.at(-1)!.answer({ places: [{ displayName: { text: 'Parc' }, location: paris }] });
  const lyon = { latitude: 45.76, longitude: 4.84 };
  runInAction(() => Object.assign(known, { position: lyon }));
  expect([chooser.isResultPending, chooser.result]).toMatchObject([false, { name: 'Parc', ...paris }]);

  // What he has typed still stands there when he wants to be where he is.
  chooser.returnToStart();
  runInAction(() => Object.assign(known, { position: shanghai }));
  expect(chooser.result).toMatchObject({ latitude: 31.23042 });
});

test('whoever looks for a name in vain tells of no place until he gives that up, and is then where his phone has found him', async () => {
  const known = observable<{ position?: typeof shanghai }>({ position: shanghai });
  const around = { ...shanghai, latitude: 31.24 };
  const locate = async () => {
    await new Promise((resolve) => setTimeout(resolve, 5000));
    runInAction(() => Object.assign(known, { position: around }));
  };
  const chooser = new MapChooserController(undefined, Object.assign(known, { locate }));
  chooser.ready();
  chooser.changeText('公园');
  submit(chooser);
  await questions.at(-1)!.answer({});
  const close = vi.fn();
  chooser.confirm(close);
  expect([chooser.isResultPending, overlay.toast?.text]).toEqual([false, '未找到相关结果']);
  submit(chooser);
  await questions.at(-1)!.answer({}, 500);
  chooser.confirm(close);
  expect([close.mock.calls, overlay.toast?.text]).toEqual([[], '加载失败']);
  await vi.advanceTimersByTimeAsync(5000);
  chooser.changeText('');
  await vi.advanceTimersByTimeAsync(2000);
  await questions.at(-1)!.answer({ pois: [poi('门口', 31.2401)] });
  expect(chooser.result).toMatchObject({ name: '门口', latitude: 31.24 });
  expect(chooser.camera.position.latitude).toBeCloseTo(31.24);
});

test('moving on asks once, and an answer that comes late changes nothing', async () => {
  const chooser = await openChooser();
  await drag(chooser, { ...shanghai, latitude: 31.3 });
  await vi.advanceTimersByTimeAsync(1500);
  await drag(chooser, { ...shanghai, latitude: 31.4 });
  await vi.advanceTimersByTimeAsync(2000);
  expect(questions).toHaveLength(2);
  await questions[1]!.answer({ pois: [poi('新', 31.4)] });
  await questions[0]!.answer({ pois: [poi('旧')] });
  expect(chooser.places.map(({ name }) => name)).toEqual(['新']);
  expect(chooser.result.name).toBe('新');
});

test('a search leads to what it finds; one that fails offers to try again', async () => {
  const chooser = await openChooser();
  chooser.changeText('a&b#"{% ');
  submit(chooser);
  const asked = questions.at(-1)!;
  expect(JSON.parse(asked.url.searchParams.get('postStr')!)).toMatchObject({
    keyWord: 'a&b#"{%',
    pointLonlat: '121.4737,31.2304164',
  });
  // Until then the mark stands where its user is, which he doesn't want to tell.
  expect(chooser.isResultPending).toBe(true);
  await asked.answer({ pois: [poi('远方', 39.9, 116.4)] });
  expect([chooser.isResultPending, chooser.result]).toMatchObject([false, { name: '远方', latitude: 39.9 }]);

  chooser.changeText('更远');
  submit(chooser);
  await questions.at(-1)!.answer({}, 500);
  expect(chooser.search).toMatchObject({ hasFailed: true, found: undefined, isSearching: false });
  chooser.retry();
  expect(questions).toHaveLength(4);

  // Whoever gives up his search is where he was, and that has a name.
  chooser.changeText('');
  await vi.advanceTimersByTimeAsync(2000);
  await questions.at(-1)!.answer({ pois: [poi('门口', 39.9, 116.4)] });
  expect(chooser.result.name).toBe('门口');
});

test('whoever only types a name means what is found first, until he gives it up or moves on', async () => {
  const chooser = await openChooser();
  const answerLast = (...pois: object[]) => questions.at(-1)!.answer({ pois });
  chooser.setTyping(true);
  chooser.changeText('湖');
  await vi.advanceTimersByTimeAsync(2000);
  await answerLast(poi('湖边', 31.3), poi('湖滨', 31.4));
  expect(chooser.result).toMatchObject({ name: '湖边', latitude: 31.3 });
  // He goes on typing: what lies around him still comes first.
  chooser.changeText('湖滨');
  await vi.advanceTimersByTimeAsync(2000);
  expect(questions.at(-1)!.url.searchParams.get('postStr')).toContain('121.4737,31.2304164');
  await answerLast(poi('湖滨', 31.4));
  submit(chooser);
  expect(questions).toHaveLength(3);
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

test('the world has another search, and some of its places lie nowhere', async () => {
  const chooser = await openChooser(paris);
  expect(JSON.parse(questions[0]!.body)).toMatchObject({
    textQuery: 'door',
    locationBias: { circle: { center: paris, radius: 5000 } },
  });
  const places = [{ displayName: { text: 'Nowhere' } }, { displayName: { text: 'Gare' }, location: paris }];
  await questions[0]!.answer({ places });
  expect(chooser.places.map(({ name, distance }) => [name, distance])).toEqual([
    ['Nowhere', undefined],
    ['Gare', 0],
  ]);
});
