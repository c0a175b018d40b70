/*
 * Checks when `LikeCommitter` sends taps and what it shows after the answer. Fake timers stand in
 * for the delay, and each request stays open until the test answers it, so a tap can be placed
 * before, during or after a request. `requests` tells what was sent, and `shown` tells what the
 * committer displayed once a like was settled.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { LikeCommitter } from './LikeCommitter';

const POST = 1;

/** Likes of a post that wasn't liked, at a server that answers when the test says so. */
function likes() {
  const sent: { like: boolean; answer: (accepted: boolean) => void }[] = [];
  const shown: boolean[] = [];
  const committer = new LikeCommitter({
    send: (_id, like) => new Promise((answer) => sent.push({ like, answer })),
    show: (_id, like) => shown.push(like),
  });
  const tap = (like: boolean) => committer.toggle(POST, like);
  const requests = () => sent.map(({ like }) => like);
  // Answers the latest request. Advancing by 0 ms lets the promise callbacks run, so the committer
  // has handled the answer when this resolves.
  const answer = async (accepted: boolean) => {
    sent.at(-1)!.answer(accepted);
    await vi.advanceTimersByTimeAsync(0);
  };
  return { committer, tap, requests, answer, shown };
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

describe('the likes that the server has yet to hear of', () => {
  it('go out as one request, two seconds after the last tap', async () => {
    const { tap, requests } = likes();
    for (const like of [true, false, true]) {
      tap(like);
      vi.advanceTimersByTime(1900);
    }
    // 5700 ms have passed since the first tap but only 1900 since the last, because each tap
    // restarts the wait.
    expect(requests()).toEqual([]);
    vi.advanceTimersByTime(100);
    expect(requests()).toEqual([true]);
  });

  it('cost nothing when the user ends where he began', async () => {
    const { committer, tap, requests } = likes();
    tap(true);
    // The first tap sets the starting value to its opposite, false. This tap returns to it, so
    // there is nothing to send.
    tap(false);
    await vi.advanceTimersByTimeAsync(2000);
    expect(requests()).toEqual([]);
    expect(committer.isPending(POST)).toBe(false);
  });

  it('are taken back when the server refuses', async () => {
    const { tap, answer, shown } = likes();
    tap(true);
    vi.advanceTimersByTime(2000);
    await answer(false);
    expect(shown).toEqual([false]);
  });

  it('are not taken back under a newer tap, which is measured against what the server has', async () => {
    const { committer, tap, requests, answer, shown } = likes();
    tap(true);
    vi.advanceTimersByTime(2000);
    tap(false);
    tap(true);
    await answer(false);
    // The refusal settles nothing while a newer tap is waiting. The server still has false and the
    // user wants true, so a second request with true follows.
    expect(shown).toEqual([]);
    await vi.advanceTimersByTimeAsync(2000);
    expect(requests()).toEqual([true, true]);
    await answer(true);
    expect(shown).toEqual([true]);
    expect(committer.isPending(POST)).toBe(false);
  });

  it('wait for each other, also when a page that closes sends them at once', async () => {
    const { committer, tap, requests, answer } = likes();
    tap(true);
    const left = committer.flushAll();
    tap(false);
    void committer.flushAll();
    // The second flush must not overtake the open request, or the server could end up with the
    // older like.
    expect(requests()).toEqual([true]);
    await answer(true);
    expect(requests()).toEqual([true, false]);
    await answer(true);
    await left;
    expect(committer.isPending(POST)).toBe(false);
  });
});
