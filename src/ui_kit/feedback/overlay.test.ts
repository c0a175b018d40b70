import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { hideLoading, overlay, showLoading, showToast } from './overlay';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
});

it('a new toast replaces the previous one and stays for three seconds', () => {
  showToast('one');
  vi.advanceTimersByTime(2000);
  showToast('two');
  vi.advanceTimersByTime(2999);
  expect(overlay.toast?.text).toBe('two');
  vi.advanceTimersByTime(1);
  expect(overlay.toast).toBeUndefined();
});

it('a toast that appeared before the app was hidden closes on time', () => {
  const onAppHidden = overlay.onAppVisible();
  showToast('read');
  vi.advanceTimersByTime(2000);
  onAppHidden();
  overlay.onAppVisible()();
  vi.advanceTimersByTime(1000);
  expect(overlay.toast).toBeUndefined();
});

it('a toast that appears while the app is hidden stays until three seconds after the user has returned', () => {
  overlay.onAppVisible()();
  showToast('unread');
  vi.advanceTimersByTime(60_000);
  overlay.onAppVisible();
  vi.advanceTimersByTime(2999);
  expect(overlay.toast?.text).toBe('unread');
  vi.advanceTimersByTime(1);
  expect(overlay.toast).toBeUndefined();
});

it('the page is blocked until 800 ms after an action has ended', () => {
  showLoading();
  hideLoading();
  vi.advanceTimersByTime(799);
  expect(overlay.isBlocking).toBe(true);
  vi.advanceTimersByTime(1);
  expect(overlay.isBlocking).toBe(false);
});

it('a toast with the result of an action unblocks the page as soon as the action has ended', () => {
  showLoading();
  showToast('The number is wrong');
  expect(overlay.isBlocking).toBe(true);
  hideLoading();
  expect([overlay.isBlocking, overlay.toast?.text]).toEqual([false, 'The number is wrong']);
});

it('a dialog that an action has opened is not blocked', () => {
  showLoading();
  void navigator.openLayer({ kind: 'dialog' });
  hideLoading();
  expect(overlay.isBlocking).toBe(false);
});

it('a new action closes the toast of the previous one', () => {
  showToast('The number is wrong');
  showLoading();
  expect(overlay.toast).toBeUndefined();
  hideLoading();
});

it('an action shows in the button that started it, and in the middle of the page once that button is removed', () => {
  const getState = () => [overlay.busyButton, overlay.showsLoading, overlay.isBlocking];
  overlay.handleClick('save', showLoading);
  expect(getState()).toEqual(['save', false, true]);
  overlay.forgetButton('save');
  expect(getState()).toEqual([undefined, true, true]);
  hideLoading();
});

it('an action that no button has started shows in the middle of the page', () => {
  overlay.handleClick('open', () => {});
  showLoading();
  expect([overlay.busyButton, overlay.showsLoading]).toEqual([undefined, true]);
  hideLoading();
});

it('the loading indicator stays until all running actions have ended', () => {
  showLoading();
  showLoading();
  hideLoading();
  vi.advanceTimersByTime(5000);
  expect(overlay.showsLoading).toBe(true);
  hideLoading();
  vi.advanceTimersByTime(800);
  expect(overlay.showsLoading).toBe(false);
});
