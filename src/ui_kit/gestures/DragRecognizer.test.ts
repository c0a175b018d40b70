/*
 * Tests the recognizer without a real screen: positions are passed in directly, and a fake clock
 * supplies the time between them. `createRecognizer` starts each case with the finger already
 * down, and the mock handlers record what the recognizer reports.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DragRecognizer } from './DragRecognizer';

// Speeds depend on elapsed time, so the clock must be under control before a recognizer is
// created.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function createRecognizer({ isAccepted = true } = {}) {
  const handlers = { onStart: vi.fn(() => isAccepted), onMove: vi.fn(), onEnd: vi.fn() };
  const recognizer = new DragRecognizer(handlers);
  // Must be cancelable, as `preventDefault` would otherwise leave no mark on the event.
  const touchMove = () => new Event('touchmove', { cancelable: true });
  /** Moves the finger to this position within 10 ms. */
  const moveTo = (x: number, event = touchMove()) => {
    // Time passes before the move, so successive positions are 10 ms apart.
    vi.advanceTimersByTime(10);
    recognizer.move(event, x, 0);
  };
  recognizer.press(0, 0);
  return { recognizer, handlers, moveTo, touchMove };
}

describe('DragRecognizer', () => {
  it('reports the distance and speed of a drag', () => {
    const { recognizer, handlers, moveTo } = createRecognizer();
    for (const x of [10, 20, 30]) moveTo(x);
    recognizer.release();
    expect(handlers.onStart).toHaveBeenCalledOnce();
    // Each step is 10 pixels in 10 ms, which is 1000 pixels per second.
    expect(handlers.onEnd).toHaveBeenCalledExactlyOnceWith({ x: 30, y: 0, speedX: 1000, speedY: 0 });
  });

  it.each([
    ['the finger rests before it is lifted', { restMs: 100, end: 'release' }],
    ['the system interrupts the drag', { restMs: 0, end: 'cancel' }],
  ] as const)('reports no speed if %s', (_, { restMs, end }) => {
    const { recognizer, handlers, moveTo } = createRecognizer();
    for (const x of [10, 20, 30]) moveTo(x);
    // With `restMs` 0 the clock stands still, so in the second case only `cancel` can explain the
    // missing speed. The distance is reported in both cases.
    vi.advanceTimersByTime(restMs);
    recognizer[end]();
    expect(handlers.onEnd).toHaveBeenCalledExactlyOnceWith({ x: 30, y: 0, speedX: 0, speedY: 0 });
  });

  it('treats a movement of a few pixels as a tap', () => {
    const { recognizer, handlers, moveTo } = createRecognizer();
    moveTo(5);
    // `false` tells the caller that no drag took place.
    expect(recognizer.release()).toBe(false);
    expect(handlers.onStart).not.toHaveBeenCalled();
  });

  it('ignores a drag that an inner element already handles', () => {
    const { handlers, moveTo, touchMove } = createRecognizer();
    const handledEvent = touchMove();
    handledEvent.preventDefault();
    moveTo(10, handledEvent);
    // This event is not marked as handled, yet it must not start a drag: the first one decides for
    // the whole gesture.
    moveTo(20);
    expect(handlers.onStart).not.toHaveBeenCalled();
  });

  it('ignores the rest of a drag if `onStart` returns false', () => {
    const { recognizer, handlers, moveTo } = createRecognizer({ isAccepted: false });
    moveTo(10);
    moveTo(20);
    expect(recognizer.release()).toBe(false);
    // The second move must not ask again after the refusal.
    expect(handlers.onStart).toHaveBeenCalledOnce();
    expect(handlers.onMove).not.toHaveBeenCalled();
  });
});
