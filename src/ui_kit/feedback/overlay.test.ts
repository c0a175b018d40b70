/*
 * Checks how long toasts and the loading indicator stay, and when they block the page. Time is
 * faked, so the tests step to one millisecond before a limit and then onto it. The overlay is new
 * for each test, but the navigator is the one that the app shares.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { Overlay } from './overlay';

const TOAST_MS = 3000;
const LOADING_LINGER_MS = 800;

let overlay: Overlay;

// The clock is faked before the overlay is created, so that none of its timers can run on real
// time.
beforeEach(() => {
  vi.useFakeTimers();
  overlay = new Overlay();
});
afterEach(() => void vi.useRealTimers());

describe('a toast', () => {
  it('stays for three seconds', () => {
    overlay.showToast({ text: 'Saved' });
    vi.advanceTimersByTime(TOAST_MS - 1);
    expect(overlay.toast?.text).toBe('Saved');
    vi.advanceTimersByTime(1);
    expect(overlay.toast).toBeUndefined();
  });

  it('stays for three seconds after replacing another toast', () => {
    overlay.showToast({ text: 'first' });
    vi.advanceTimersByTime(TOAST_MS - 1);
    // The first toast has 1 ms left here. If its timer weren't cancelled, it would remove the
    // second toast long before the check at 5998 ms.
    overlay.showToast({ text: 'second' });
    vi.advanceTimersByTime(TOAST_MS - 1);
    expect(overlay.toast?.text).toBe('second');
  });

  it('closes after three seconds even if the user leaves the app and returns', () => {
    overlay.showToast({ text: 'read' });
    vi.advanceTimersByTime(TOAST_MS - 1);
    // Leaving and returning must not restart the countdown: 2999 ms have passed, so 1 ms more has
    // to be enough.
    overlay.setAppVisible(false);
    overlay.setAppVisible(true);
    vi.advanceTimersByTime(1);
    expect(overlay.toast).toBeUndefined();
  });

  it('that appears while the app is hidden stays for three seconds after the user returns', () => {
    overlay.setAppVisible(false);
    overlay.showToast({ text: 'unread' });
    // A minute is far longer than a toast lasts, so the toast survives only if its countdown waits
    // for the user's return.
    vi.advanceTimersByTime(60_000);
    overlay.setAppVisible(true);
    vi.advanceTimersByTime(TOAST_MS - 1);
    expect(overlay.toast?.text).toBe('unread');
    vi.advanceTimersByTime(1);
    expect(overlay.toast).toBeUndefined();
  });
});

describe('an action with a loading indicator', () => {
  it('blocks the page until 800 ms after the action ends, so that the result can appear', () => {
    overlay.showLoading();
    overlay.hideLoading();
    vi.advanceTimersByTime(LOADING_LINGER_MS - 1);
    expect(overlay.isBlocking).toBe(true);
    vi.advanceTimersByTime(1);
    expect(overlay.isBlocking).toBe(false);
  });

  it('unblocks the page as soon as the action ends if a toast already shows the result', () => {
    overlay.showLoading();
    overlay.showToast({ text: 'The number is wrong' });
    expect(overlay.isBlocking).toBe(true);
    // No time passes after this, so the usual 800 ms must be skipped, not just shortened.
    overlay.hideLoading();
    expect(overlay.isBlocking).toBe(false);
    expect(overlay.toast?.text).toBe('The number is wrong');
  });

  it('blocks the page, but not a dialog that the action opens', () => {
    overlay.showLoading();
    expect(overlay.isBlocking).toBe(true);
    // The indicator compares the id of the top layer with the one it noted at the start, and a
    // newer layer isn't blocked. Nothing here closes the dialog again; later tests still work
    // because each start notes the current top layer.
    void navigator.openLayer({ kind: 'dialog' });
    overlay.hideLoading();
    expect(overlay.isBlocking).toBe(false);
  });

  it('closes the previous action’s toast as soon as the new action starts', () => {
    overlay.showToast({ text: 'The number is wrong' });
    overlay.showLoading();
    expect(overlay.toast).toBeUndefined();
  });
});

describe('the loading indicator', () => {
  it('appears in the button that started the action', () => {
    // The method is passed without its object, so it has to be bound. It must also run during the
    // click handler: handleClick forgets the button as soon as the handler returns.
    overlay.loading.handleClick('save', overlay.showLoading);
    expect(overlay.isButtonBusy('save')).toBe(true);
    expect(overlay).toMatchObject({ showsLoading: false, isBlocking: true });
  });

  it('moves from a button to the middle of the page when the button is removed', () => {
    overlay.loading.handleClick('save', overlay.showLoading);
    // The action is still running, so the page stays blocked and just the place of the spinner
    // changes.
    overlay.loading.forgetButton('save');
    expect(overlay.isButtonBusy('save')).toBe(false);
    expect(overlay).toMatchObject({ showsLoading: true, isBlocking: true });
  });

  it('appears in the middle of the page if the action wasn’t started by a button', () => {
    // The handler starts nothing, so the id of the button must not be left over for the action
    // that starts next.
    overlay.loading.handleClick('open', () => {});
    overlay.showLoading();
    expect(overlay.isButtonBusy('open')).toBe(false);
    expect(overlay.showsLoading).toBe(true);
  });

  it('stays until all running actions have ended', () => {
    overlay.showLoading();
    overlay.showLoading();
    overlay.hideLoading();
    // Two starts and one end leave one action running. The time to linger is over by now, so that
    // action alone keeps the indicator visible.
    vi.advanceTimersByTime(LOADING_LINGER_MS);
    expect(overlay.showsLoading).toBe(true);
    overlay.hideLoading();
    vi.advanceTimersByTime(LOADING_LINGER_MS);
    expect(overlay.showsLoading).toBe(false);
  });
});
