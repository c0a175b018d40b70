import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SnapController } from './SnapController';

const { signal } = new AbortController();

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const photo = new Blob(['a photo']);

/** Opens a snap whose photo is ready to be viewed. */
function openSnap(requestView: () => Promise<boolean>) {
  const close = vi.fn();
  const openMedia = async () => photo;
  const snap = new SnapController({ openMedia }, signal, { local: '', url: 'u', requestView, close });
  snap.onDecoded();
  return { snap, close };
}

it('a snap stays covered until the server allows the view', async () => {
  let respond = (_isGranted: boolean) => {};
  const { snap, close } = openSnap(() => new Promise((resolve) => (respond = resolve)));
  void snap.press();
  snap.release();
  expect(snap.state).toBe('requesting');
  respond(true);
  await vi.advanceTimersByTimeAsync(900);
  expect([snap.state, close.mock.calls.length]).toEqual(['visible', 0]);
  await vi.advanceTimersByTimeAsync(100);
  expect(close).toHaveBeenCalled();
});

it('a snap is downloaded again if its local copy is gone', async () => {
  const openMedia = async (reference: string) => {
    if (reference !== 'u') throw new Error('The cache was cleared');
    return photo;
  };
  const requestView = async () => true;
  const options = { local: 'local:photo', url: 'u', requestView, close() {} };
  const snap = new SnapController({ openMedia }, signal, options);
  await snap.ready();
  expect([snap.file, snap.state]).toEqual([photo, 'loading']);
});

it('a snap stays covered if the server refuses the view, and can be pressed again', async () => {
  const requestView = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  const { snap } = openSnap(requestView);
  await snap.press();
  expect(snap.state).toBe('covered');
  await snap.press();
  expect(snap.state).toBe('visible');
  snap.close();
});
