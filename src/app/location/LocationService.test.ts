/*
 * Runs the location service inside a started test app, with a fake clock and a phone whose answers
 * each test decides. It covers how often the phone is located and what is stored, what position
 * reaches the server, and when the phone's permission dialog appears. The groups differ in where
 * they look: at the service and its store, at the requests that a fake back end receives, or at
 * the calls to the mocked phone.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { TrackOnline } from '@/api/client/track';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { startTestApp } from '@/test/startTestApp';
import { createDeferred } from '../createDeferred';
import { survivesLogout } from '../session/deviceKeys';

// The clock stands still unless a test moves it, so limits can be checked to the millisecond. It
// must be installed before a test starts the app.
beforeEach(() => void vi.useFakeTimers({ now: 1_700_000_000_000 }));
afterEach(() => void vi.useRealTimers());

const storedPosition = { latitude: 31.2, longitude: 121.4 };
/**
 * The same position as the app stores it. The keys must be spelled exactly like this, because the
 * service reads the position under them.
 */
const storedPreferences = { location_latitude: 31.2, location_longtitude: 121.4 };

async function startLocation(preferences = {}) {
  const { services } = await startTestApp({ preferences });
  // Seven decimals, one more than is stored, so that rounding shows: the latitude goes up to
  // 39.123457, the longitude down to 117.765432.
  const found = { latitude: 39.1234567, longitude: 117.7654321 };
  const phone = {
    isAllowed: vi.fn(async (_: { mayAsk: boolean }): Promise<boolean | undefined> => true),
    locate: vi.fn(async (): Promise<typeof found | undefined> => found),
  };
  // The app is running by now, so the methods are replaced on its existing positioning object
  // rather than passing in a new one.
  Object.assign(services.device.positioning, phone);
  return { location: services.location, store: services.store, phone };
}

describe('the user’s position', () => {
  it('is requested from the phone at most once in 15 seconds', async () => {
    const { location, phone } = await startLocation();
    // The second call starts while the first is still waiting, and must not locate the phone
    // again.
    await Promise.all([location.locate(), location.locate()]);
    await vi.advanceTimersByTimeAsync(14_000);
    await location.locate();
    expect(phone.locate).toHaveBeenCalledTimes(1);

    // Now exactly 15 seconds have passed since the first request, which is enough for a new one.
    await vi.advanceTimersByTimeAsync(1000);
    await location.locate();
    expect(phone.locate).toHaveBeenCalledTimes(2);
  });

  it('is requested again if the phone’s clock was set back', async () => {
    const { location, phone } = await startLocation();
    await location.locate();
    // The last request now lies an hour in the future. If only "less than 15 seconds ago" were
    // checked, the negative age would block locating for more than an hour.
    vi.setSystemTime(Date.now() - 60 * 60_000);
    await location.locate();
    expect(phone.locate).toHaveBeenCalledTimes(2);
  });

  it('is rounded before it is stored', async () => {
    const { location, store } = await startLocation();
    expect(await location.locate()).toEqual({ latitude: 39.123457, longitude: 117.765432 });
    expect(store.getDouble('location_latitude')).toBe(39.123457);
    expect(store.getDouble('location_longtitude')).toBe(117.765432);
  });

  it('falls back to the last known position if the phone can’t be located', async () => {
    const { location, phone } = await startLocation(storedPreferences);
    phone.locate.mockResolvedValue(undefined);
    expect(await location.locate()).toEqual(storedPosition);
  });

  it('falls back to the last known position if locating takes longer than two seconds', async () => {
    const { location, phone } = await startLocation(storedPreferences);
    // This promise never settles, so only the timeout can end the wait.
    phone.locate.mockReturnValue(createDeferred<undefined>().promise);
    // Not awaited yet: the clock has to be advanced while the call is pending, or it would never
    // finish.
    const position = location.locateWithTimeout();
    await vi.advanceTimersByTimeAsync(2000);
    expect(await position).toEqual(storedPosition);
  });

  it('is undefined if the phone has never been located', async () => {
    expect((await startLocation()).location.position).toBeUndefined();
  });

  it('is deleted at a logout', async () => {
    const { location, store, phone } = await startLocation(storedPreferences);
    // Since the phone finds nothing, a position could only come from what the logout left behind.
    phone.locate.mockResolvedValue(undefined);
    await store.removeExcept(survivesLogout({ userId: 7, imUid: 'quon-7', reason: 'requested' }));
    expect(await location.locate()).toBeUndefined();
  });
});

describe('the data that the app sends to the server', () => {
  /** Starts the app with a stored position. `reportPosition` returns what the server then receives. */
  async function startReporting({ isLocatable }: { isLocatable: boolean }) {
    const received: object[] = [];
    const { services } = await startTestApp({
      isLocatable,
      preferences: { ...storedPreferences, permission_location: true },
      backEnd: (router) =>
        router.service(Online, {
          saveData({ lat, lng }, { requestHeader }) {
            // The position travels twice, in the message and in the request headers, so both are
            // recorded and both must be empty without permission.
            const headers = { lat: requestHeader.get('x-lat'), lng: requestHeader.get('x-lng') };
            received.push({ lat, lng, headers });
            return {};
          },
        }),
    });
    const reportPosition = async () => {
      // No position is passed here: the app adds it by itself, which is what these tests are
      // about.
      await TrackOnline.saveData();
      return received.at(-1);
    };
    return { services, reportPosition };
  }
  // Zeros stand for a missing position, written as "0.0" in the headers.
  const withoutPosition = { lat: 0, lng: 0, headers: { lat: '0.0', lng: '0.0' } };

  it('contains the user’s position only while the app has the location permission', async () => {
    const { services, reportPosition } = await startReporting({ isLocatable: true });
    const withPosition = { lat: 31.2, lng: 121.4, headers: { lat: '31.2', lng: '121.4' } };
    expect(await reportPosition()).toEqual(withPosition);

    // The position has been sent once already, so this also shows that a known position is
    // withheld as soon as a check finds the permission gone.
    Object.assign(services.device.positioning, { isAllowed: async () => false });
    expect(await services.location.checkPermission({ mayAsk: false })).toBe(false);
    expect(await reportPosition()).toEqual(withoutPosition);
  });

  it('contains no position after a one-time location permission has expired', async () => {
    const { services, reportPosition } = await startReporting({ isLocatable: true });
    // Undefined means that the phone can't tell without asking the user. For sending the position,
    // that counts as no permission.
    Object.assign(services.device.positioning, { isAllowed: async () => undefined });
    expect(await services.location.checkPermission({ mayAsk: false })).toBe(false);
    expect(await reportPosition()).toEqual(withoutPosition);
  });

  it('contains no position after the user has revoked the permission in the browser’s settings', async () => {
    const { services, reportPosition } = await startReporting({ isLocatable: true });
    const { positioning } = services.device;
    // The spy still calls the real method. It has to be in place before the service starts, to
    // catch the callback that is registered then.
    const onPermissionChange = vi.spyOn(positioning, 'onPermissionChange');
    await services.location.start();
    vi.spyOn(positioning, 'isAllowed').mockResolvedValue(false);
    // Calls the registered callback as the browser would. Awaiting it lets the service finish its
    // new check before the next report.
    await onPermissionChange.mock.calls[0]![0]();
    expect(await reportPosition()).toEqual(withoutPosition);
  });

  it('contains no position if the user revoked the permission while the app was closed', async () => {
    // Position and consent are both stored from an earlier run, and nothing here calls for a
    // check: starting the app must be enough to withhold the position.
    const { reportPosition } = await startReporting({ isLocatable: false });
    expect(await reportPosition()).toEqual(withoutPosition);
  });
});

describe('the dialog that asks for the location permission', () => {
  it('appears even if the app is just checking the permission in the background', async () => {
    const { location, phone } = await startLocation({ permission_location: true });
    const answer = createDeferred<boolean>();
    phone.isAllowed.mockImplementation(async ({ mayAsk }) => (mayAsk ? answer.promise : undefined));
    // Starts first and is still running when the next check begins. If that one shared this
    // result, it would get false and the dialog would never appear.
    const silentCheck = location.checkPermission({ mayAsk: false });
    const check = location.checkPermission();
    expect(await silentCheck).toBe(false);
    expect(location.isRequestingPermission).toBe(true);

    answer.resolve(true);
    expect(await check).toBe(true);
    expect(location.isRequestingPermission).toBe(false);
  });

  /** The user has agreed to the app's own notice, but refuses in the phone's dialog. */
  async function startWithRefusal() {
    const { location, phone } = await startLocation({ permission_location: true });
    // Counts how often the dialog is shown; returning false is the user's refusal.
    const showPermissionDialog = vi.fn(() => false);
    // A separate step, so that a test can first obtain the permission from the default mock, which
    // allows everything.
    const refuse = () =>
      phone.isAllowed.mockImplementation(async ({ mayAsk }) => (mayAsk ? showPermissionDialog() : undefined));
    return { location, refuse, showPermissionDialog };
  }

  it('appears again after a one-time permission has expired', async () => {
    const { location, refuse, showPermissionDialog } = await startWithRefusal();
    await location.checkPermission();
    refuse();
    // A silent check reports false, but since the phone hasn't refused, the service keeps
    // `isAllowed` true and may ask again at the next attempt to locate.
    expect(await location.checkPermission({ mayAsk: false })).toBe(false);
    expect(location.isAllowed).toBe(true);
    expect(showPermissionDialog).not.toHaveBeenCalled();

    // Locating may ask, so the dialog appears now, and its refusal is what turns `isAllowed` off.
    await location.locate();
    expect(showPermissionDialog).toHaveBeenCalledTimes(1);
    expect(location.isAllowed).toBe(false);
  });

  it('doesn’t reappear after a refusal until the user tries to share their location', async () => {
    const { location, refuse, showPermissionDialog } = await startWithRefusal();
    refuse();
    // The first call asks and is refused; the second must respect that and stay silent.
    await location.locate();
    await location.locate();
    expect(showPermissionDialog).toHaveBeenCalledTimes(1);

    // Unlike `locate`, this asks again in spite of the earlier refusal.
    await location.locateWithTimeout();
    expect(showPermissionDialog).toHaveBeenCalledTimes(2);
  });
});
