import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TrackOnline } from '@/api/client/track';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { startTestApp } from '@/start/startTestApp';
import { deviceKeys } from '../session/deviceKeys';

beforeEach(() => void vi.useFakeTimers({ now: 1_700_000_000_000 }));
afterEach(() => void vi.useRealTimers());

const stored = { location_latitude: 31.2, location_longtitude: 121.4 };

async function startLocation({ isAllowed = true, preferences = {} } = {}) {
  const { services } = await startTestApp({ preferences });
  const fix = { latitude: 39.1234567, longitude: 117.7654321 };
  const phone = {
    isAllowed: vi.fn(async (_: { mayAsk: boolean }): Promise<boolean | undefined> => isAllowed),
    locate: vi.fn(async (): Promise<typeof fix | undefined> => fix),
  };
  Object.assign(services.device.positioning, phone);
  return { location: services.location, store: services.store, phone };
}

test('locates the phone at most once in 15 seconds, and gives all callers the same position', async () => {
  const { location, store, phone } = await startLocation();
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

test('returns the last known position if the phone can’t be located', async () => {
  const { location, phone } = await startLocation({ preferences: stored });
  phone.locate.mockResolvedValue(undefined);
  expect(await location.locate()).toEqual({ latitude: 31.2, longitude: 121.4 });
  expect((await startLocation()).location.position).toBeUndefined();
});

test('sends no position to the server after the user has revoked the permission, before or after the start', async () => {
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
  for (const permission of [false, undefined]) {
    await services.store.setDouble('location_latitude', 31.2);
    Object.assign(positioning, { isAllowed: async () => permission });
    expect(await services.location.checkPermission({ mayAsk: false })).toBe(false);
    await TrackOnline.saveData();
  }
  await start(false);
  await TrackOnline.saveData();
  const noPosition = [0, 0, '0.0', '0.0'];
  expect(reports).toEqual([[31.2, 121.4, '31.2', '121.4'], noPosition, noPosition, noPosition]);
});

test('asks again after a one-time permission has ended, but only when a position is needed', async () => {
  const { location, phone } = await startLocation({ preferences: { permission_location: true } });
  await location.checkPermission();
  const showPermissionDialog = vi.fn(() => false);
  phone.isAllowed.mockImplementation(async ({ mayAsk }) => (mayAsk ? showPermissionDialog() : undefined));
  expect([await location.checkPermission({ mayAsk: false }), location.isAllowed]).toEqual([false, true]);
  expect(showPermissionDialog).not.toHaveBeenCalled();
  await location.locate();
  expect([showPermissionDialog.mock.calls.length, location.isAllowed]).toEqual([1, false]);
  expect([await location.checkPermission({ mayAsk: false }), location.isAllowed]).toEqual([false, false]);
});

test('asks a user who has refused the permission again only if they want to share their position', async () => {
  const { location, phone } = await startLocation({ preferences: { permission_location: true } });
  const showPermissionDialog = vi.fn(() => false);
  phone.isAllowed.mockImplementation(async ({ mayAsk }) => (mayAsk ? showPermissionDialog() : undefined));
  for (const _ of ['start', 'City', 'City again']) await location.locate();
  expect(showPermissionDialog).toHaveBeenCalledTimes(1);
  await location.locateWithTimeout();
  expect(showPermissionDialog).toHaveBeenCalledTimes(2);
});

test('forgets the last known position at a logout', async () => {
  const { location, store, phone } = await startLocation({ preferences: stored });
  phone.locate.mockResolvedValue(undefined);
  await store.removeExcept((key) => deviceKeys.has(key));
  expect(await location.locate()).toBeUndefined();
});

test('returns the last known position if locating takes longer than two seconds', async () => {
  const { location, phone } = await startLocation({ preferences: stored });
  phone.locate.mockReturnValue(new Promise(() => {}));
  const position = location.locateWithTimeout();
  await vi.advanceTimersByTimeAsync(2000);
  expect(await position).toEqual({ latitude: 31.2, longitude: 121.4 });
});
