/*
 * Replays clicks at scripted times on fake timers and checks which are reported as single taps and
 * which as double.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { followTaps } from './followTaps';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each([
  ['one tap', [0], ['once']],
  ['two slow ones', [0, 400], ['once', 'once']],
  ['two quick ones', [0, 150], ['twice']],
  ['quick ones without end', [0, 150, 300, 450, 600], ['twice', 'twice', 'twice', 'twice']],
  ['a slow one after two quick ones', [0, 150, 600], ['twice', 'once']],
])('%s', (_, times, meant) => {
  const element = new EventTarget();
  const calls: string[] = [];
  followTaps(element as HTMLElement, {
    taps: () => calls.push('once'),
    tapsTwice: () => calls.push('twice'),
  });
  const start = Date.now();
  for (const time of times) {
    vi.advanceTimersByTime(start + time - Date.now());
    // The double-tap check compares time stamps, while single taps wait on a timer, so both clocks
    // must agree.
    element.dispatchEvent(Object.defineProperty(new Event('click'), 'timeStamp', { value: time }));
  }
  // A lone last tap is reported only after its 260 ms wait.
  vi.advanceTimersByTime(1000);
  expect(calls).toEqual(meant);
});
