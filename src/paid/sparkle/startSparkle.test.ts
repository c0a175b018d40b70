import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { expect, it } from 'vitest';
import { Call, CallDuration } from '@/api/schema/gen/sns/v1/sns_pb';
import { startTestApp } from '@/start/testApp';
import { callCountdownOf } from './CallCountdown';
import { startSparkle } from './startSparkle';

it('a Sparkle that was paid runs, though the server can’t tell of it', async () => {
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
