import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { startTestApp } from '@/start/startTestApp';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it.each([
  ['shows no notifications itself if the push service can reach the phone', 'push-token', false],
  ['shows notifications itself if the phone has no push service', '', true],
])('the app %s', async (_, token, needsLocalNotifications) => {
  const { services } = await startTestApp({
    backEnd: (router) => router.service(Online, { reportPushToken: () => ({}) }),
  });
  const { push, device } = services;
  vi.spyOn(device.push, 'token').mockResolvedValue(token);
  const started = push.initPushService();
  await vi.advanceTimersByTimeAsync(4000);
  expect(push.needsLocalNotifications).toBe(true);
  await vi.advanceTimersByTimeAsync(2000);
  await started;
  expect(push.needsLocalNotifications).toBe(needsLocalNotifications);
});
