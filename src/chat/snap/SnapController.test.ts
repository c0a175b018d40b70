/*
 * Tests when a snap is covered, visible and closed, without rendering it. `openSnap` creates a
 * controller that is ready to be pressed, and the tests control the server's answer through
 * `requestView` and the time through fake timers.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createDeferred } from '@/app/createDeferred';
import { SnapController } from './SnapController';

/**
 * Shared by all tests and never aborted, so here only `requestView` decides whether a press shows
 * the photo.
 */
const { signal } = new AbortController();
const photo = new Blob(['a photo']);

// The fake clock also replaces `Date.now`, from which `release` computes the time left.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** Opens a snap whose photo is ready to be viewed. */
function openSnap(requestView: () => Promise<boolean>) {
  const close = vi.fn();
  const openMedia = async () => photo;
  // `ready` isn't called here. `onDecoded` alone moves the state from 'loading' to 'covered',
  // which `press` requires.
  const snap = new SnapController({ openMedia }, signal, { local: '', url: 'photo', requestView, close });
  snap.onDecoded();
  return { snap, close };
}

describe('a snap (a photo that can be viewed only once)', () => {
  it('stays covered until the server allows the user to view it', async () => {
    const response = createDeferred<boolean>();
    const { snap } = openSnap(() => response.promise);
    const press = snap.press();
    expect(snap.state).toBe('requesting');
    response.resolve(true);
    await press;
    expect(snap.state).toBe('visible');
    // Clears the countdown interval that the successful press has started.
    snap.close();
  });

  it('opens on a second press if the server has refused the first request', async () => {
    const requestView = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
    const { snap } = openSnap(requestView);
    await snap.press();
    expect(snap.state).toBe('covered');
    await snap.press();
    expect(snap.state).toBe('visible');
    snap.close();
  });

  it('opens on a second press if the first request has failed with an error', async () => {
    const requestView = vi
      .fn()
      .mockRejectedValueOnce(new Error('The storage is full'))
      .mockResolvedValue(true);
    const { snap } = openSnap(requestView);
    // The error reaches the caller, but `press` has already set the state back to 'covered', so
    // the next press can ask again.
    await expect(snap.press()).rejects.toThrow('full');
    await snap.press();
    expect(snap.state).toBe('visible');
    snap.close();
  });

  it('stays visible for at least one second, even after a short tap', async () => {
    const { snap, close } = openSnap(async () => true);
    const press = snap.press();
    // The permission is still pending, so this only records that the finger is up. Once the photo
    // is visible, `startCountdown` calls `release` again, which sets the timer for the full 1000
    // ms.
    snap.release();
    await press;
    await vi.advanceTimersByTimeAsync(900);
    expect(snap.state).toBe('visible');
    expect(close).not.toHaveBeenCalled();
    // 900 + 100 = 1000 ms, so the close timer fires. The countdown has also ticked once, but from
    // 5 to 4, so it doesn't close the snap a second time.
    await vi.advanceTimersByTimeAsync(100);
    expect(close).toHaveBeenCalledOnce();
  });

  it('is downloaded again if its local copy is gone', async () => {
    const openMedia = async (reference: string) => {
      if (reference === 'local:photo') throw new Error('The cache was cleared');
      return photo;
    };
    const options = { local: 'local:photo', url: 'photo', requestView: async () => true, close() {} };
    const snap = new SnapController({ openMedia }, signal, options);
    await snap.ready();
    expect(snap.file).toBe(photo);
    // Having the file isn't enough: the state stays 'loading' until `onDecoded` is called.
    expect(snap.state).toBe('loading');
  });
});
