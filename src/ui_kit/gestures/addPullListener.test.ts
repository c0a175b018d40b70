/*
 * Checks `addWheelPullListener` on a fake clock, so a wheel gesture ends only when a test advances
 * the time. Each test gets its own scroller and mock handlers from `createScroller`, sends wheel
 * events through `scrollUp`, and then checks which calls reached `onPull` and `onRelease`. The
 * scroller is a plain `EventTarget` with a `scrollTop`, because the listener uses nothing else of
 * the element.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { addWheelPullListener } from './addPullListener';

/**
 * Must be longer than the listener's `WHEEL_END_MS` of 120, or advancing by it would not end the
 * gesture.
 */
const PAUSE_MS = 200;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function createScroller({ scrollTop = 0, canPull = (): boolean => true } = {}) {
  const scroller = Object.assign(new EventTarget(), { scrollTop });
  const handlers = { canPull, onPull: vi.fn(), onRelease: vi.fn() };
  const removeListener = addWheelPullListener(scroller as unknown as HTMLElement, handlers);
  /** A positive distance scrolls up, towards the top. */
  const scrollUp = (distance: number) =>
    scroller.dispatchEvent(Object.assign(new Event('wheel'), { deltaY: -distance }));
  return { scroller, handlers, removeListener, scrollUp };
}

describe('addWheelPullListener', () => {
  it('calls `onPull` with the total distance, then `onRelease` when the wheel stops', () => {
    const { handlers, scrollUp } = createScroller();
    scrollUp(30);
    scrollUp(20);
    expect(handlers.onPull).toHaveBeenLastCalledWith(50);
    expect(handlers.onRelease).not.toHaveBeenCalled();
    vi.advanceTimersByTime(PAUSE_MS);
    expect(handlers.onRelease).toHaveBeenCalledOnce();
  });

  it('calls `onPull` with 0 and then `onRelease` if the user reverses the gesture', () => {
    const { handlers, scrollUp } = createScroller();
    scrollUp(30);
    // The distance stops at 0, since 30 - 40 would be negative. It is still defined, so the
    // gesture counts as a pull and `onRelease` follows.
    scrollUp(-40);
    expect(handlers.onPull).toHaveBeenLastCalledWith(0);
    vi.advanceTimersByTime(PAUSE_MS);
    expect(handlers.onRelease).toHaveBeenCalledOnce();
  });

  it('doesn’t report a gesture that only scrolls down', () => {
    const { handlers, scrollUp } = createScroller();
    scrollUp(-30);
    vi.advanceTimersByTime(PAUSE_MS);
    expect(handlers.onPull).not.toHaveBeenCalled();
    expect(handlers.onRelease).not.toHaveBeenCalled();
  });

  it('starts the distance at 0 for each new gesture', () => {
    const { handlers, scrollUp } = createScroller();
    scrollUp(30);
    vi.advanceTimersByTime(PAUSE_MS);
    scrollUp(10);
    expect(handlers.onPull).toHaveBeenLastCalledWith(10);
  });

  it('ignores a gesture that starts while the list isn’t scrolled to the top', () => {
    const { scroller, handlers, scrollUp } = createScroller({ scrollTop: 40 });
    scrollUp(40);
    // No time has passed on the fake clock, so the next event still belongs to the gesture that
    // began at 40 and is ignored even at the top.
    scroller.scrollTop = 0;
    scrollUp(40);
    vi.advanceTimersByTime(PAUSE_MS);
    expect(handlers.onPull).not.toHaveBeenCalled();
    expect(handlers.onRelease).not.toHaveBeenCalled();
    scrollUp(40);
    expect(handlers.onPull).toHaveBeenCalledExactlyOnceWith(40);
  });

  it('ignores all gestures while `canPull` returns false', () => {
    const { handlers, scrollUp } = createScroller({ canPull: () => false });
    scrollUp(30);
    expect(handlers.onPull).not.toHaveBeenCalled();
  });

  it('doesn’t report the end of a gesture after the listener is removed', () => {
    const { handlers, scrollUp, removeListener } = createScroller();
    scrollUp(30);
    // Removing the listener clears the pending end timer, so the open pull is dropped without a
    // release.
    removeListener();
    vi.advanceTimersByTime(PAUSE_MS);
    expect(handlers.onRelease).not.toHaveBeenCalled();
  });
});
