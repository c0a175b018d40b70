/*
 * Tests `startSparkle` and the countdown against a fake server, mostly in cases where the two
 * disagree or a response is late or lost. Several tests use an `isPaid` flag that `startCall`
 * sets, so that the status reply differs before and after the payment.
 */
import { timestampFromMs } from '@bufbuild/protobuf/wkt';
import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { expect, it, vi } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Call, CallDuration } from '@/api/schema/gen/sns/v1/sns_pb';
import { navigator } from '@/app/navigation/Navigator';
import { startTestApp } from '@/test/startTestApp';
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
        // The load before the payment succeeds and the one after it fails, so the remaining time
        // can only come from `countdown.start`.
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
  // A precision of -1 accepts a difference of less than 5 seconds from two hours, which leaves
  // room for time passing during the test.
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
  // Starts the countdown while the request is still open, so the reply `hasCalling: false`
  // describes the time before the start.
  countdown.start(CallDuration.HalfHour);
  // `respond` is set only once the request has reached the fake server.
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
        // The payment is recorded before the error is thrown. The client sees a failure, and only
        // the next status load reveals the running Sparkle.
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
      // Ends in 30 minutes, so the first load already finds a running Sparkle and `startSparkle`
      // returns before paying.
      getCallInfoByUser: () => ({ hasCalling: true, endTime: timestampFromMs(Date.now() + 1_800_000) }),
    });
  const { services } = await startTestApp({ backEnd });
  expect(await startSparkle(services, CallDuration.HalfHour)).toBe(true);
  expect(startCall).not.toHaveBeenCalled();
});

it('starting a Sparkle (a paid promotion) updates the user’s balance', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd(router) {
      router.service(Call, { startCall: () => ({}), getCallInfoByUser: () => ({ hasCalling: false }) });
      router.service(Product, { getCoin: () => ({ coin: 12 }) });
    },
  });
  expect(await startSparkle(services, CallDuration.HalfHour)).toBe(true);
  // `startSparkle` doesn't wait for the balance, so the test polls for it. The key starts with the
  // user ID, 7.
  await expect.poll(() => services.store.getDouble('7_spark_balance')).toBe(12);
});

it('a user who can’t pay for a Sparkle (a paid promotion) is offered more of the app’s currency', async () => {
  const backEnd = (router: ConnectRouter) =>
    router.service(Call, {
      startCall() {
        throw new ConnectError('扣费失败', Code.FailedPrecondition);
      },
      getCallInfoByUser: () => ({ hasCalling: false }),
    });
  const { services } = await startTestApp({ backEnd });
  expect(await startSparkle(services, CallDuration.HalfHour)).toBe(false);
  // The offer is still open here, because `startSparkle` returns without waiting for the answer.
  expect(navigator.top?.kind).toBe('dialog');
  // Answers with `false`, so the page for buying more isn't opened.
  navigator.close(navigator.top!, false);
});
