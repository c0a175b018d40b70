import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { addTapListener } from './addTapListener';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each([
  ['reports one tap as a single tap', [0], ['once']],
  ['reports two slow taps as single taps', [0, 400], ['once', 'once']],
  ['reports two quick taps as a double tap', [0, 150], ['twice']],
  ['reports more quick taps as double taps', [0, 150, 300, 450, 600], ['twice', 'twice', 'twice', 'twice']],
  ['reports a slow tap after a double tap as a single tap', [0, 150, 600], ['twice', 'once']],
])('%s', (_, times, expected) => {
  const element = new EventTarget();
  const calls: string[] = [];
  addTapListener(element as HTMLElement, {
    onTap: () => calls.push('once'),
    onDoubleTap: () => calls.push('twice'),
  });
  const start = Date.now();
  for (const time of times) {
    vi.advanceTimersByTime(start + time - Date.now());
    element.dispatchEvent(Object.defineProperty(new Event('click'), 'timeStamp', { value: time }));
  }
  vi.advanceTimersByTime(1000);
  expect(calls).toEqual(expected);
});
