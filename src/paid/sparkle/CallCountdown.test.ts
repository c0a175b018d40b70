/*
 * Checks the countdown and its text format under fake timers, which also replace `Date`, so time
 * moves only when a test moves it. Most tests pass a status straight to `applyCallInfo`; the last
 * group goes through `load` with a mocked request, to control when and in which order responses
 * arrive.
 */
import { create } from '@bufbuild/protobuf';
import { timestampFromMs } from '@bufbuild/protobuf/wkt';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { SnsCall } from '@/api/client/sns';
import { type GetCallInfoByUserReply, GetCallInfoByUserReplySchema } from '@/api/schema/gen/sns/v1/sns_pb';
import { CallCountdown, formatCountdown } from './CallCountdown';

beforeEach(() => void vi.useFakeTimers());
// Also discards timers that are still scheduled, so a countdown left running can't affect
// `getTimerCount` in the next test.
afterEach(() => void vi.useRealTimers());

/** The app stays visible in these tests. */
const lifecycle = { listen: () => () => {} };

/** The status of a Sparkle that ends after this time. */
const sparkleFor = (seconds: number) =>
  create(GetCallInfoByUserReplySchema, {
    hasCalling: true,
    endTime: timestampFromMs(Date.now() + seconds * 1000),
  });

// 3599 and 3600 lie on either side of the point where the hours appear. Hours don't wrap into
// days, so 86,400 seconds give 24.
it.each([
  [5, '00:05'],
  [3599, '59:59'],
  [3600, '01:00:00'],
  [86_400, '24:00:00'],
])('formatCountdown formats %i seconds as %s', (seconds, text) => {
  expect(formatCountdown(seconds)).toBe(text);
});

describe('a Sparkle (a paid promotion with a countdown)', () => {
  it('can’t be started until the server has reported whether another Sparkle is running', () => {
    expect(new CallCountdown(lifecycle).canStart).toBe(false);
  });

  it('shows the correct remaining time after the phone has slept', () => {
    const countdown = new CallCountdown(lifecycle);
    countdown.applyCallInfo(sparkleFor(100));
    expect(countdown.countdownText).toBe('01:40');
    // Simulate a sleeping phone: its clock continues, but timers pause.
    vi.setSystemTime(Date.now() + 90_000);
    // One tick is enough: 90 + 1 seconds have passed, so 100 - 91 = 9 remain. Subtracting one
    // second per tick would show 01:39.
    vi.advanceTimersByTime(1000);
    expect(countdown.countdownText).toBe('00:09');
  });

  it('can be started again when the countdown reaches 0', () => {
    const countdown = new CallCountdown(lifecycle);
    countdown.applyCallInfo(sparkleFor(10));
    expect(countdown.canStart).toBe(false);
    vi.advanceTimersByTime(10_000);
    expect(countdown).toMatchObject({ countdownText: '', canStart: true });
    // The tick that reaches 0 must also clear the interval.
    expect(vi.getTimerCount()).toBe(0);
  });

  describe('with a slow server', () => {
    /** Requests the status. Returns a function that delivers the response. `undefined` is a failed request. */
    function load(countdown: CallCountdown) {
      // The promise below replaces this placeholder synchronously, before `load` returns.
      let respond = (_info?: GetCallInfoByUserReply) => {};
      vi.spyOn(SnsCall, 'getCallInfoByUser').mockReturnValueOnce(
        new Promise((resolve) => {
          respond = resolve;
        }),
      );
      const loaded = countdown.load();
      return async (info?: GetCallInfoByUserReply) => {
        respond(info);
        // Waits until `load` has processed the response, so that the caller can check the result
        // right away.
        await loaded;
      };
    }

    it('doesn’t start its timer if the response arrives after the logout', async () => {
      const countdown = new CallCountdown(lifecycle);
      const respond = load(countdown);
      // Raises `requestedAt` to infinity, so the response below counts as outdated.
      countdown.end();
      await respond(sparkleFor(100));
      expect(vi.getTimerCount()).toBe(0);
    });

    it('reports no failure if an older request fails after a newer one has succeeded', async () => {
      const countdown = new CallCountdown(lifecycle);
      const respondToFirst = load(countdown);
      const respondToSecond = load(countdown);
      await respondToSecond(sparkleFor(100));
      // This request has the earlier logical time, so `onLoadFailed` ignores its failure.
      await respondToFirst(undefined);
      expect(countdown.hasFailed).toBe(false);
    });
  });
});
