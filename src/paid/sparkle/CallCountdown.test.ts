import { create } from '@bufbuild/protobuf';
import { timestampFromMs } from '@bufbuild/protobuf/wkt';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { GetCallInfoByUserReplySchema } from '@/api/schema/gen/sns/v1/sns_pb';
import { CallCountdown, formatCountdown } from './CallCountdown';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const device = { lifecycle: { listen: () => () => {} } } as unknown as ConstructorParameters<
  typeof CallCountdown
>[0]['device'];

const sparkleFor = (seconds: number) =>
  create(GetCallInfoByUserReplySchema, {
    hasCalling: true,
    endTime: timestampFromMs(Date.now() + seconds * 1000),
  });

it.each([
  [5, '00:05'],
  [3599, '59:59'],
  [3600, '01:00:00'],
  [86_400, '24:00:00'],
])('formatCountdown formats %i seconds as %s', (seconds, text) => {
  expect(formatCountdown(seconds)).toBe(text);
});

it('the countdown is correct after the phone has slept, and a new Sparkle can start when it reaches 0', () => {
  const countdown = new CallCountdown({ device });
  expect(countdown.canStart).toBe(false);
  countdown.applyCallInfo(sparkleFor(100));
  expect(countdown).toMatchObject({ countdownText: '01:40', canStart: false });
  vi.setSystemTime(Date.now() + 90_000);
  vi.advanceTimersByTime(1000);
  expect(countdown.countdownText).toBe('00:09');
  vi.advanceTimersByTime(9000);
  expect(countdown).toMatchObject({ countdownText: '', canStart: true });
  expect(vi.getTimerCount()).toBe(0);
});
