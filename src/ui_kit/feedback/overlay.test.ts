import { afterEach, beforeEach, expect, it, vi } from 'vitest';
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

it('keeps the page out of reach until 800 ms after the wait, and lets a message about it stay', () => {
  showLoading();
  hideLoading();
  showToast('The number is wrong');
  vi.advanceTimersByTime(799);
  expect(overlay.loading).toBe(true);
  vi.advanceTimersByTime(1);
  expect(overlay.loading).toBe(false);
  expect(overlay.toast?.text).toBe('The number is wrong');
});

it('takes back what it said of the last try when the next one begins', () => {
  showToast('The number is wrong');
  showLoading();
  expect(overlay.toast).toBeUndefined();
  hideLoading();
});

it('does not end a wait that began after the one it was asked to end', () => {
  showLoading();
  hideLoading();
  vi.advanceTimersByTime(500);
  showLoading();
  vi.advanceTimersByTime(5000);
  expect(overlay.loading).toBe(true);
  hideLoading();
  vi.advanceTimersByTime(800);
  expect(overlay.loading).toBe(false);
});
