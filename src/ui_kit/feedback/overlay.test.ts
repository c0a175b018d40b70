import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { hideLoading, overlay, showLoading, showToast } from './overlay';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
});

it('shows one message at a time, each for its own three seconds', () => {
  showToast('one');
  vi.advanceTimersByTime(2000);
  showToast('two');
  vi.advanceTimersByTime(2999);
  expect(overlay.toast?.text).toBe('two');
  vi.advanceTimersByTime(1);
  expect(overlay.toast).toBeUndefined();
});

it('keeps what it says while nobody looks for whoever comes back', () => {
  const lookAway = overlay.resumeToast();
  showToast('seen');
  vi.advanceTimersByTime(2000);
  lookAway();
  // He has read it, and not to read it once more.
  overlay.resumeToast()();
  vi.advanceTimersByTime(1000);
  expect(overlay.toast).toBeUndefined();
  showToast('missed');
  vi.advanceTimersByTime(60_000);
  overlay.resumeToast();
  vi.advanceTimersByTime(2999);
  expect(overlay.toast?.text).toBe('missed');
  vi.advanceTimersByTime(1);
  expect(overlay.toast).toBeUndefined();
});

it('keeps the page out of reach while the sign is there; what the work brought can be used at once', async () => {
  const isBlocking = () => overlay.isBlocking;
  showLoading();
  hideLoading();
  vi.advanceTimersByTime(799);
  expect(isBlocking()).toBe(true);
  vi.advanceTimersByTime(1);
  expect(isBlocking()).toBe(false);

  showLoading();
  showToast('The number is wrong');
  expect(isBlocking()).toBe(true);
  hideLoading();
  expect([isBlocking(), overlay.toast?.text]).toEqual([false, 'The number is wrong']);

  showLoading();
  void navigator.openLayer({ kind: 'dialog' });
  hideLoading();
  expect(isBlocking()).toBe(false);
});

it('takes back what it said of the last try when the next one begins', () => {
  showToast('The number is wrong');
  showLoading();
  expect(overlay.toast).toBeUndefined();
  hideLoading();
});

it('shows work in the button that began it, and in the middle once that has gone', () => {
  const shown = () => [overlay.busyButton, overlay.showsLoading, overlay.isBlocking];
  overlay.trackButton('save', showLoading);
  expect(shown()).toEqual(['save', false, true]);
  overlay.forgetButton('save');
  expect(shown()).toEqual([undefined, true, true]);
  hideLoading();
  vi.advanceTimersByTime(800);
  overlay.trackButton('open', () => {});
  showLoading();
  expect(shown()).toEqual([undefined, true, true]);
  hideLoading();
});

it('waits for all that goes on, whichever began first', () => {
  showLoading();
  showLoading();
  hideLoading();
  vi.advanceTimersByTime(5000);
  expect(overlay.showsLoading).toBe(true);
  hideLoading();
  vi.advanceTimersByTime(800);
  expect(overlay.showsLoading).toBe(false);
});
