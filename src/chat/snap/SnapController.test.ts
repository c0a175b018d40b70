import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SnapController } from './SnapController';

const { signal } = new AbortController();

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function openSnap(spend: () => Promise<boolean>) {
  const close = vi.fn();
  const openMedia = async () => new Blob();
  return { snap: new SnapController({ openMedia }, signal, { local: '', url: 'u', spend, close }), close };
}

it('stays covered until it is granted, and then shows for a second at least', async () => {
  let grant = (_: boolean) => {};
  const { snap, close } = openSnap(() => new Promise((resolve) => (grant = resolve)));
  void snap.hold();
  snap.release();
  expect([snap.isAsking, snap.isUncovered]).toEqual([true, false]);
  grant(true);
  await vi.advanceTimersByTimeAsync(900);
  expect([snap.isUncovered, close.mock.calls.length]).toEqual([true, 0]);
  await vi.advanceTimersByTimeAsync(100);
  expect(close).toHaveBeenCalled();
});

it('of which the phone has no copy any more comes back from the server', async () => {
  const photo = new Blob(['a photo']);
  const openMedia = async (reference: string) => {
    if (reference !== 'u') throw new Error('The cache was cleared');
    return photo;
  };
  const spend = async () => true;
  const snap = new SnapController({ openMedia }, signal, {
    local: 'local:photo',
    url: 'u',
    spend,
    close() {},
  });
  await snap.ready();
  expect([snap.file, snap.hasFailed]).toEqual([photo, false]);
});

it('stays covered when it is refused, and can be asked for again', async () => {
  const spend = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  const { snap } = openSnap(spend);
  await snap.hold();
  expect(snap.isUncovered).toBe(false);
  await snap.hold();
  expect(snap.isUncovered).toBe(true);
  snap.close();
});
