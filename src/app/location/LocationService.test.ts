import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TrackOnline } from '@/api/client/track';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { startTestApp } from '@/start/testApp';
import { deviceKeys } from '../session/deviceKeys';

beforeEach(() => void vi.useFakeTimers({ now: 1_700_000_000_000 }));
afterEach(() => void vi.useRealTimers());

const stored = { location_latitude: 31.2, location_longtitude: 121.4 };

async function openPhone({ isAllowed = true, preferences = {} } = {}) {
  const { services } = await startTestApp({ preferences });
  const fix = { latitude: 39.1234567, longitude: 117.7654321 };
  const phone = {
    isAllowed: vi.fn(async (_: { mayAsk: boolean }): Promise<boolean | undefined> => isAllowed),
    locate: vi.fn(async (): Promise<typeof fix | undefined> => fix),
  };
  Object.assign(services.device.positioning, phone);
  return { location: services.location, store: services.store, phone };
}

test('the phone is asked once in fifteen seconds, whoever wants to know', async () => {
  const { location, store, phone } = await openPhone();
  const rounded = { latitude: 39.123457, longitude: 117.765432 };
  expect(await Promise.all([location.locate(), location.locate()])).toEqual([rounded, rounded]);
  await vi.advanceTimersByTimeAsync(14_000);
  expect(await location.locate()).toEqual(rounded);
  expect(phone.locate).toHaveBeenCalledTimes(1);
  expect(store.getDouble('location_longtitude')).toBe(117.765432);
  await vi.advanceTimersByTimeAsync(1000);
  await location.locate();
  expect(phone.locate).toHaveBeenCalledTimes(2);
});

test('a phone that finds no place keeps the last one', async () => {
  const { location, phone } = await openPhone({ preferences: stored });
  phone.locate.mockResolvedValue(undefined);
  expect(await location.locate()).toEqual({ latitude: 31.2, longitude: 121.4 });
  expect((await openPhone()).location.position).toBeUndefined();
});

test('whoever has taken back his leave, between two starts or since, is nowhere in what is told', async () => {
  const reports: object[] = [];
  const start = (isLocatable: boolean) =>
    startTestApp({
      isLocatable,
      preferences: { ...stored, permission_location: true },
      backEnd: (router) =>
        router.service(Online, {
          saveData({ lat, lng }, { requestHeader }) {
            reports.push([lat, lng, requestHeader.get('x-lat'), requestHeader.get('x-lng')]);
            return {};
          },
        }),
    });
  const { services } = await start(true);
  await TrackOnline.saveData();
  const { positioning } = services.device;
  for (const leave of [false, undefined]) {
    await services.store.setDouble('location_latitude', 31.2);
    Object.assign(positioning, { isAllowed: async () => leave });
    expect(await services.location.checkPermission({ mayAsk: false })).toBe(false);
    await TrackOnline.saveData();
  }
  await start(false);
  await TrackOnline.saveData();
  const nowhere = [0, 0, '0.0', '0.0'];
  expect(reports).toEqual([[31.2, 121.4, '31.2', '121.4'], nowhere, nowhere, nowhere]);
});

test('leave for one time only is asked for again once its user wants to be found, not as he comes back', async () => {
  const { location, phone } = await openPhone({ preferences: { permission_location: true } });
  await location.checkPermission();
  const answer = vi.fn(() => false);
  phone.isAllowed.mockImplementation(async ({ mayAsk }) => (mayAsk ? answer() : undefined));
  expect([await location.checkPermission({ mayAsk: false }), location.isAllowed]).toEqual([false, true]);
  expect(answer).not.toHaveBeenCalled();
  await location.locate();
  expect([answer.mock.calls.length, location.isAllowed]).toEqual([1, false]);
  expect([await location.checkPermission({ mayAsk: false }), location.isAllowed]).toEqual([false, false]);
});

test('whoever refuses is asked again only once he wants to show where he is', async () => {
  const { location, phone } = await openPhone({ preferences: { permission_location: true } });
  const answer = vi.fn(() => false);
  phone.isAllowed.mockImplementation(async ({ mayAsk }) => (mayAsk ? answer() : undefined));
  for (const _ of ['start', 'City', 'City again']) await location.locate();
  expect(answer).toHaveBeenCalledTimes(1);
  await location.locateWithTimeout();
  expect(answer).toHaveBeenCalledTimes(2);
});

test('the next account isn’t taken to be where the last one was', async () => {
  const { location, store, phone } = await openPhone({ preferences: stored });
  phone.locate.mockResolvedValue(undefined);
  await store.removeExcept((key) => deviceKeys.has(key));
  expect(await location.locate()).toBeUndefined();
});

test('whoever waits for a page waits two seconds for the phone', async () => {
  const { location, phone } = await openPhone({ preferences: stored });
  phone.locate.mockReturnValue(new Promise(() => {}));
  const position = location.locateWithTimeout();
  await vi.advanceTimersByTimeAsync(2000);
  expect(await position).toEqual({ latitude: 31.2, longitude: 121.4 });
});
