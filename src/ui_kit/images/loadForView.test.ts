/*
 * Drives `loadForView` with a promise that the test settles by hand, and checks which handlers run
 * before and after disposal.
 */
import { describe, expect, it, vi } from 'vitest';
import { loadForView } from './loadForView';

const SRC = 'blob:photo';

/**
 * A timer fires only after the pending promise callbacks have run, so the handlers have been
 * called by the time this resolves.
 */
const flushPromises = () => new Promise((resolve) => setTimeout(resolve));

/** Starts to load a file. The test decides when it arrives or fails. */
function startLoading() {
  // Placeholders until `open` runs. `loadForView` calls `open` synchronously, so both are replaced
  // before `startLoading` returns.
  let resolve = (_src: string) => {};
  let reject = (_error: Error) => {};
  const release = vi.fn();
  const cancelRetry = vi.fn();
  const onLoaded = vi.fn();
  const onError = vi.fn((_error: unknown, _retry: () => void) => cancelRetry);
  // Each call makes a new promise and redirects `resolve` and `reject` to it. After a retry,
  // `succeed` therefore settles the second attempt, not the one that failed.
  const open = () => {
    const loaded = new Promise<string>((...settle) => {
      [resolve, reject] = settle;
    });
    return { loaded, release };
  };
  const dispose = loadForView({ open, onLoaded, onError });
  const succeed = async () => {
    resolve(SRC);
    await flushPromises();
  };
  const fail = async () => {
    reject(new Error('offline'));
    await flushPromises();
  };
  return { dispose, succeed, fail, release, cancelRetry, onLoaded, onError };
}

describe('loadForView', () => {
  it('releases a loaded file only when the view is removed', async () => {
    const { dispose, succeed, release, onLoaded } = startLoading();
    await succeed();
    expect(onLoaded).toHaveBeenCalledExactlyOnceWith(SRC);
    expect(release).not.toHaveBeenCalled();
    dispose();
    expect(release).toHaveBeenCalledOnce();
  });

  it('shows the file after a successful retry', async () => {
    const { succeed, fail, onLoaded, onError } = startLoading();
    await fail();
    // The second argument of `onError` is the function that loads again.
    const [, retry] = onError.mock.calls[0]!;
    retry();
    await succeed();
    expect(onLoaded).toHaveBeenCalledExactlyOnceWith(SRC);
  });

  // After a failure, the function that `onError` returned takes the place of `release` as the
  // cleanup, so disposal calls it.
  it('cancels a planned retry when the view is removed', async () => {
    const { dispose, fail, cancelRetry } = startLoading();
    await fail();
    dispose();
    expect(cancelRetry).toHaveBeenCalledOnce();
  });

  const endings = ['succeed', 'fail'] as const;
  // Disposal comes first here, so the promise settles when nobody may be told any more.
  it.each(endings)('calls no handler for downloads that %s after the view is removed', async (end) => {
    const loading = startLoading();
    loading.dispose();
    await loading[end]();
    expect(loading.onLoaded).not.toHaveBeenCalled();
    expect(loading.onError).not.toHaveBeenCalled();
  });
});
