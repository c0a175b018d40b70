/*
 * Sends clicks at the given times to `addTapListener` and compares the reported taps, in order,
 * with the expected ones.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { addTapListener } from './addTapListener';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each([
  ['one tap as a single tap', { tapTimes: [0], expected: ['single'] }],
  ['two slow taps as single taps', { tapTimes: [0, 400], expected: ['single', 'single'] }],
  ['two quick taps as a double tap', { tapTimes: [0, 150], expected: ['double'] }],
  [
    'each further quick tap as another double tap',
    { tapTimes: [0, 150, 300, 450, 600], expected: ['double', 'double', 'double', 'double'] },
  ],
  [
    'a slow tap after a double tap as a single tap',
    { tapTimes: [0, 150, 600], expected: ['double', 'single'] },
  ],
])('addTapListener reports %s', (_, { tapTimes, expected }) => {
  const element = new EventTarget();
  const reported: string[] = [];
  addTapListener(element as HTMLElement, {
    onTap: () => reported.push('single'),
    onDoubleTap: () => reported.push('double'),
  });

  const start = Date.now();
  for (const time of tapTimes) {
    // Advancing to the time of the tap also fires a timer that is due before it. With taps at 0
    // and 400, the first is reported at 260.
    vi.advanceTimersByTime(start + time - Date.now());
    // The listener compares `timeStamp`, which is read-only and doesn't follow the fake clock, so
    // an own property replaces it.
    const click = Object.defineProperty(new Event('click'), 'timeStamp', { value: time });
    element.dispatchEvent(click);
  }
  // A final single tap is reported only once its timer fires.
  vi.runAllTimers();

  expect(reported).toEqual(expected);
});
