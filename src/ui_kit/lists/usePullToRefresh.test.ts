/*
 * Drives `PullToRefresh` without a DOM or React. Wheel events on a fake scroller pull the content,
 * fake time ends the pull, and a deferred promise decides when the refresh finishes. The tests
 * then read the last reported phase and the content's transform.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createDeferred } from '@/app/createDeferred';
import { PullToRefresh } from './usePullToRefresh';

/**
 * A wheel sends no release event, so a pull ends when this much time passes without another one.
 */
const WHEEL_PAUSE_MS = 200;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', new EventTarget());
  // One unit comes out as one pixel, so the 63px expected below equals `HEADER_HEIGHT`.
  vi.stubGlobal('getComputedStyle', () => ({ getPropertyValue: () => '1px' }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Creates a list with fake elements. `showList` returns a function that hides the list. */
function createList() {
  const scroller = Object.assign(new EventTarget(), { scrollTop: 0 }) as unknown as HTMLElement;
  const content = { style: { transform: '' } } as HTMLElement;
  const response = createDeferred<boolean>();
  const refresh = vi.fn(() => response.promise);
  const onPhaseChange = vi.fn();
  const pull = new PullToRefresh(content, onPhaseChange, refresh);
  const pullDown = () => scroller.dispatchEvent(Object.assign(new Event('wheel'), { deltaY: -500 }));
  const release = () => vi.advanceTimersByTime(WHEEL_PAUSE_MS);
  return {
    content,
    response,
    refresh,
    onPhaseChange,
    showList: () => pull.listen(scroller),
    pullDown,
    release,
  };
}

it('pull-to-refresh resets the list if a page covers the list in the middle of a pull', () => {
  const { content, refresh, onPhaseChange, showList, pullDown, release } = createList();
  const hideList = showList();
  pullDown();
  expect(onPhaseChange).toHaveBeenLastCalledWith('pulled');
  // Hiding sets the pulled distance back to 0 before the listeners are removed, so no release can
  // start a refresh.
  hideList();
  release();
  expect(onPhaseChange).toHaveBeenLastCalledWith('rest');
  expect(content.style.transform).toBe('');
  expect(refresh).not.toHaveBeenCalled();
});

it('pull-to-refresh still shows a running refresh, and starts no second one, when the user returns to the list', async () => {
  const { content, response, refresh, onPhaseChange, showList, pullDown, release } = createList();
  const hideList = showList();
  pullDown();
  release();
  hideList();
  // The same object listens again. Its `canPull` returns false until the refresh ends, so the
  // second pull changes nothing.
  showList();
  pullDown();
  release();
  expect(refresh).toHaveBeenCalledOnce();
  expect(onPhaseChange).toHaveBeenLastCalledWith('refreshing');
  expect(content.style.transform).toBe('translateY(63px)');

  response.resolve(true);
  // Also lets the awaits in `runRefresh` continue, which then hides the header.
  await vi.runAllTimersAsync();
  expect(onPhaseChange).toHaveBeenLastCalledWith('rest');
  expect(content.style.transform).toBe('');
});
