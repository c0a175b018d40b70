/*
 * Tests when the app shows notifications itself, by moving a fake clock around the 5 seconds that
 * `initPushService` waits before it uploads the push token. `startPush` sets up a back end that
 * answers the upload and a phone that issues a given token; the tests then read
 * `needsLocalNotifications` before and after the upload.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { startTestApp } from '@/test/startTestApp';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** Starts the app on a phone whose push service issues this token. */
async function startPush(token: string) {
  const { services } = await startTestApp({
    backEnd: (router) => router.service(Online, { reportPushToken: () => ({}) }),
  });
  vi.spyOn(services.device.push, 'token').mockResolvedValue(token);
  return services.push;
}

it.each([
  ['shows no notifications itself if the push service can reach the phone', 'push-token', false],
  ['shows notifications itself if the phone has no push service', '', true],
])('the app %s', async (_, token, needsLocalNotifications) => {
  const push = await startPush(token);
  const started = push.initPushService();
  await vi.advanceTimersByTimeAsync(4000);
  // At 4 seconds the upload is still to come, so the flag is true in both cases; at 6 seconds the
  // token decides.
  expect(push.needsLocalNotifications).toBe(true);
  await vi.advanceTimersByTimeAsync(2000);
  await started;
  expect(push.needsLocalNotifications).toBe(needsLocalNotifications);
});

it('after another login, the app shows notifications itself until the push service knows the account', async () => {
  const push = await startPush('push-token');
  const logIn = async (passingMs: number) => {
    // Awaiting here would hang, because the wait inside ends when the next line moves the clock.
    void push.initPushService();
    await vi.advanceTimersByTimeAsync(passingMs);
  };
  await logIn(6000);
  expect(push.needsLocalNotifications).toBe(false);
  await logIn(4000);
  expect(push.needsLocalNotifications).toBe(true);
});
