import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import type { HomeController } from '../home/HomeController';
import { pinsOf } from '../stores';
import { addPin } from './addPin';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** The user has two pins: one that others see in Hangzhou, and one that was never placed. */
async function openPins() {
  const stored = [
    { shadowNumber: 701, valid: true, latitude: 30.25, longitude: 120.16, city: '杭州' },
    { shadowNumber: 702, valid: false, latitude: 0, longitude: 0, city: '' },
  ];
  const server = { refuses: false, isOffline: false, requests: [] as string[] };
  const checkConnection = () => {
    if (server.isOffline) throw new ConnectError('', Code.Unavailable);
  };
  const change = (shadowNumber: number, changes: Partial<(typeof stored)[0]>) => {
    checkConnection();
    server.requests.push(`${shadowNumber} ${Object.values(changes)}`);
    if (server.refuses) throw new ConnectError('Not now', Code.InvalidArgument);
    Object.assign(stored.find((pin) => pin.shadowNumber === shadowNumber)!, changes);
    return {};
  };
  const { services } = await startTestApp({
    backEnd: (router) =>
      router.service(Product, {
        getShadowList() {
          checkConnection();
          return { list: stored };
        },
        updateShadowLocation: ({ shadowNumber, latitude, longitude }) =>
          change(shadowNumber, { latitude, longitude, city: latitude ? '上海' : '' }),
        updateShadowValid: ({ shadowNumber, valid }) => change(shadowNumber, { valid }),
      }),
  });
  services.currentUser.profile.shadowCount = 2;
  const pins = pinsOf(services);
  await pins.load();
  const [placed, unplaced] = pins.list;
  return { pins, placed: placed!, unplaced: unplaced!, server };
}

test('turns a pin on when it is placed, and off when it is removed from the map', async () => {
  const { pins, placed, unplaced } = await openPins();
  expect(pins.unplaced).toBe(unplaced);
  const shanghai = { latitude: 31.23, longitude: 121.47 };
  expect(pins.hasPinNear({ latitude: 30.2505, longitude: 120.16 })).toBe(true);
  expect(pins.hasPinNear(shanghai)).toBe(false);
  expect(await pins.place(unplaced, shanghai)).toBe(true);
  expect(unplaced).toMatchObject({ position: shanghai, isOn: true });
  expect(pins.unplaced).toBeUndefined();

  expect(await pins.remove(placed)).toBe(true);
  expect(placed).toMatchObject({ position: undefined, isOn: false });
});

test.each([0, 1])(
  'loads the missing pins before it places one when only %i of 2 are loaded',
  async (loadedCount) => {
    const { pins, unplaced } = await openPins();
    pins.list = pins.list.slice(0, loadedCount);
    const placePin = vi.fn();
    const adding = addPin({ pins, pinCount: 2, placePin } as unknown as HomeController);
    expect(overlay.isBlocking).toBe(true);
    await adding;
    expect(placePin).toHaveBeenCalledWith(expect.objectContaining({ number: unplaced.number }));
  },
);

test('rolls back changes of a pin that the server refuses', async () => {
  const { pins, placed, unplaced, server } = await openPins();
  server.refuses = true;
  expect(await pins.place(unplaced, { latitude: 31.23, longitude: 121.47 })).toBe(false);
  expect(unplaced.position).toBeUndefined();
  expect(await pins.remove(placed)).toBe(false);
  expect(placed.position).toBeDefined();

  pins.setOn(placed, false);
  expect(placed.isOn).toBe(false);
  await vi.advanceTimersByTimeAsync(3000);
  expect(placed.isOn).toBe(true);
});

test('removes a pin without an error while the phone is offline, and updates its city afterwards', async () => {
  vi.stubGlobal('navigator', { userActivation: { isActive: true } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const { pins, placed, server } = await openPins();
  overlay.closeToast();
  server.isOffline = true;
  expect(await pins.remove(placed)).toBe(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect([placed.position, overlay.toast]).toEqual([undefined, undefined]);
  server.isOffline = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(placed.city).toBe('');
});

test('sends a quickly repeated switch once, and drops it when the pin is moved', async () => {
  const { pins, placed, unplaced, server } = await openPins();
  // Hiding is sent immediately, to protect the user.
  pins.setOn(placed, false);
  await vi.advanceTimersByTimeAsync(100);
  expect(server.requests).toEqual(['701 false']);
  pins.setOn(placed, true);
  pins.setOn(placed, false);
  await vi.advanceTimersByTimeAsync(3000);
  expect(server.requests).toEqual(['701 false']);
  await pins.remove(placed);
  await pins.place(placed, { latitude: 31.23, longitude: 121.47 });
  pins.setOn(unplaced, true);
  await vi.advanceTimersByTimeAsync(3000);
  expect(server.requests.at(-1)).toBe('702 true');
  expect(placed.isOn).toBe(true);
});
