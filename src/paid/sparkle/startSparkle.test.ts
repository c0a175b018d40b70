import { timestampFromMs } from '@bufbuild/protobuf/wkt';
import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { expect, it, vi } from 'vitest';
import { Call, CallDuration } from '@/api/schema/gen/sns/v1/sns_pb';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { callCountdownOf } from './CallCountdown';
import { startSparkle } from './startSparkle';

it('the countdown of a Sparkle (a paid promotion) starts even if its status can’t be loaded', async () => {
  let isPaid = false;
  const backEnd = (router: ConnectRouter) =>
    router.service(Call, {
      startCall() {
        isPaid = true;
        return {};
      },
      getCallInfoByUser() {
        if (isPaid) throw new ConnectError('坏了', Code.Internal);
        return { hasCalling: false };
      },
    });
  const { services } = await startTestApp({
    preferences: { token: 'token-7', first_open: true },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd,
  });
  expect(await startSparkle(services, CallDuration.TwoHours)).toBe(true);
  expect(callCountdownOf(services).remainingSeconds).toBeCloseTo(7200, -1);
});

it('an outdated server response doesn’t end the countdown of a new Sparkle (a paid promotion)', async () => {
  let respond: (() => void) | undefined;
  const backEnd = (router: ConnectRouter) =>
    router.service(Call, {
      getCallInfoByUser: () => new Promise((resolve) => (respond = () => resolve({ hasCalling: false }))),
    });
  const { services } = await startTestApp({ backEnd });
  const countdown = callCountdownOf(services);
  const request = countdown.load();
  countdown.start(CallDuration.HalfHour);
  await expect.poll(() => respond).toBeDefined();
  respond!();
  await request;
  expect(countdown.isRunning).toBe(true);
});

it('starting a Sparkle (a paid promotion) succeeds even if the server’s response is lost', async () => {
  let isPaid = false;
  const backEnd = (router: ConnectRouter) =>
    router.service(Call, {
      startCall() {
        isPaid = true;
        throw new ConnectError('', Code.DeadlineExceeded);
      },
      getCallInfoByUser: () => ({
        hasCalling: isPaid,
        endTime: timestampFromMs(Date.now() + 1_800_000),
      }),
    });
  const { services } = await startTestApp({ backEnd });
  expect(await startSparkle(services, CallDuration.HalfHour)).toBe(true);
  expect(overlay.toast).toBeUndefined();
});

it('starting a Sparkle (a paid promotion) costs nothing if one is already running', async () => {
  const startCall = vi.fn(() => ({}));
  const backEnd = (router: ConnectRouter) =>
    router.service(Call, {
      startCall,
      getCallInfoByUser: () => ({ hasCalling: true, endTime: timestampFromMs(Date.now() + 1_800_000) }),
    });
  const { services } = await startTestApp({ backEnd });
  expect(await startSparkle(services, CallDuration.HalfHour)).toBe(true);
  expect(startCall).not.toHaveBeenCalled();
});
