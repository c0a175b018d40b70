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

/** Two pins: one in Hangzhou, which others see, and one that has no place yet. */
async function openPins() {
  const stored = [
    { shadowNumber: 701, valid: true, latitude: 30.25, longitude: 120.16, city: '杭州' },
    { shadowNumber: 702, valid: false, latitude: 0, longitude: 0, city: '' },
  ];
  const server = { refuses: false, isGone: false, requests: [] as string[] };
  const answer = () => {
    if (server.isGone) throw new ConnectError('', Code.Unavailable);
  };
  const change = (shadowNumber: number, changes: Partial<(typeof stored)[0]>) => {
    answer();
    server.requests.push(`${shadowNumber} ${Object.values(changes)}`);
    if (server.refuses) throw new ConnectError('Not now', Code.InvalidArgument);
    Object.assign(stored.find((pin) => pin.shadowNumber === shadowNumber)!, changes);
    return {};
  };
  const { services } = await startTestApp({
    backEnd: (router) =>
      router.service(Product, {
        getShadowList() {
          answer();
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
  const [placed, spare] = pins.list;
  return { pins, placed: placed!, spare: spare!, server };
}

test('a spare pin is placed and seen, a removed one can be placed again', async () => {
  const { pins, placed, spare } = await openPins();
  expect(pins.unplaced).toBe(spare);
  const shanghai = { latitude: 31.23, longitude: 121.47 };
  expect(pins.hasPinNear({ latitude: 30.2505, longitude: 120.16 })).toBe(true);
  expect(pins.hasPinNear(shanghai)).toBe(false);
  expect(await pins.place(spare, shanghai)).toBe(true);
  expect(spare).toMatchObject({ position: shanghai, isOn: true });
  expect(pins.unplaced).toBeUndefined();

  expect(await pins.remove(placed)).toBe(true);
  expect(placed).toMatchObject({ position: undefined, isOn: false });
});

test.each([0, 1])('a spare pin is placed also when the phone only knows %i yet', async (known) => {
  const { pins, spare } = await openPins();
  pins.list = pins.list.slice(0, known);
  const placePin = vi.fn();
  const offered = addPin({ pins, pinCount: 2, placePin } as unknown as HomeController);
  // A second tap meanwhile does nothing.
  expect(overlay.isBlocking).toBe(true);
  await offered;
  expect(placePin).toHaveBeenCalledWith(expect.objectContaining({ number: spare.number }));
});

test('what the server refuses is taken back', async () => {
  const { pins, placed, spare, server } = await openPins();
  server.refuses = true;
  expect(await pins.place(spare, { latitude: 31.23, longitude: 121.47 })).toBe(false);
  expect(spare.position).toBeUndefined();
  expect(await pins.remove(placed)).toBe(false);
  expect(placed.position).toBeDefined();

  pins.setOn(placed, false);
  expect(placed.isOn).toBe(false);
  await vi.advanceTimersByTimeAsync(3000);
  expect(placed.isOn).toBe(true);
});

test('whoever takes a pin away just as the line is gone isn’t told to try again: it holds, and its city follows', async () => {
  vi.stubGlobal('navigator', { userActivation: { isActive: true } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const { pins, placed, server } = await openPins();
  overlay.closeToast();
  server.isGone = true;
  expect(await pins.remove(placed)).toBe(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect([placed.position, overlay.toast]).toEqual([undefined, undefined]);
  server.isGone = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(placed.city).toBe('');
});

test('a switch is sent once, and never again after the pin has got another place', async () => {
  const { pins, placed, spare, server } = await openPins();
  // Whoever doesn't want to be seen there waits for nothing.
  pins.setOn(placed, false);
  await vi.advanceTimersByTimeAsync(100);
  expect(server.requests).toEqual(['701 false']);
  pins.setOn(placed, true);
  pins.setOn(placed, false);
  await vi.advanceTimersByTimeAsync(3000);
  expect(server.requests).toEqual(['701 false']);
  await pins.remove(placed);
  await pins.place(placed, { latitude: 31.23, longitude: 121.47 });
  pins.setOn(spare, true);
  await vi.advanceTimersByTimeAsync(3000);
  expect(server.requests.at(-1)).toBe('702 true');
  expect(placed.isOn).toBe(true);
});
