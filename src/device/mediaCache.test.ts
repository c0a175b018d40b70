/*
 * Tests the media cache against a fake of the browser's cache storage. Each test gets empty
 * storage and a new `MediaCache`; a second instance shares the storage but not the first one's
 * memory, and so acts as another window. Tests about age set the date by hand, while timers keep
 * running normally.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MAX_CACHED_BYTES, MediaCache } from './mediaCache';

/** The parts of the browser's `Cache` that `MediaCache` uses. */
class FakeCache {
  readonly files = new Map<string, Response>();
  put = async (path: string, file: Response) => void this.files.set(path, file);
  /**
   * The browser lists requests with full URLs, so the origin is removed again here. `pathname` is
   * percent-encoded: a file put under a path with a raw space would never be found.
   */
  delete = async ({ url }: { url: string }) => this.files.delete(new URL(url).pathname);
  keys = async () => [...this.files.keys()].map((path) => ({ url: `https://quon.test${path}` }));
  matchAll = async () => [...this.files.values()];
}

const openMediaCache = () => new MediaCache(() => false);

let cache: MediaCache;
const isCached = async (key: string) => (await cache.find(key)) !== undefined;

beforeEach(() => {
  const caches = new Map<string, FakeCache>();
  vi.stubGlobal('caches', {
    keys: async () => [...caches.keys()],
    delete: async (name: string) => caches.delete(name),
    open: async (name: string) => caches.set(name, caches.get(name) ?? new FakeCache()).get(name),
    // Searches all caches, as the browser does, but returns the stored `Response` itself, whose
    // body can be read only once.
    match: async (path: string) => [...caches.values()].map(({ files }) => files.get(path)).find(Boolean),
  });
  cache = openMediaCache();
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it('MediaCache loads a picture only once in seven days', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2030-01-01') });
  const load = vi.fn(async () => new Blob(['private']));
  const showPicture = () => cache.findOrCreate('photo.jpg_small', load);
  await showPicture();
  vi.setSystemTime(new Date('2030-01-07'));
  expect(await (await showPicture()).text()).toBe('private');
  expect(load).toHaveBeenCalledTimes(1);

  // On 7 January the picture is six days old and still valid. Now it is exactly seven days old and
  // has to be loaded again.
  vi.setSystemTime(new Date('2030-01-08'));
  await showPicture();
  expect(load).toHaveBeenCalledTimes(2);
});

it.each([
  ['that was deleted', () => cache.remove('photo.jpg')],
  ['whose user logged out', () => cache.clear()],
])('MediaCache doesn’t store a picture %s before it finished loading', async (_, removePicture) => {
  let finishLoading = (_picture: Blob) => {};
  const loading = new Promise<Blob>((resolve) => {
    finishLoading = resolve;
  });
  const load = vi.fn(() => loading);
  const picture = cache.findOrCreate('photo.jpg_small', load);
  // Removal has to happen while the picture is loading. If it came before `load` was called,
  // storing the picture afterwards would be correct.
  await vi.waitFor(() => expect(load).toHaveBeenCalled());
  await removePicture();
  finishLoading(new Blob(['private']));
  await picture;
  expect(await isCached('photo.jpg_small')).toBe(false);
});

it('MediaCache stores new pictures after another window has cleared the cache', async () => {
  await cache.findOrCreate('old.jpg', async () => new Blob(['old']));
  // This deletes the storage behind the back of `cache`. If `cache` kept writing to the deleted
  // one, `new.jpg` could not be found.
  await openMediaCache().clear();
  await cache.findOrCreate('new.jpg', async () => new Blob(['new']));
  expect(await isCached('old.jpg')).toBe(false);
  expect(await isCached('new.jpg')).toBe(true);
});

it('MediaCache deletes its oldest files when all files together exceed the size limit', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2030-01-09') });
  const addQuarterOfLimit = (key: string) => {
    // Only the reported size is large, so the test needs no real memory for it.
    const file = Object.defineProperty(new Blob(['video']), 'size', { value: MAX_CACHED_BYTES / 4 });
    return cache.findOrCreate(key, async () => file);
  };
  await addQuarterOfLimit('yesterday 1');
  await addQuarterOfLimit('yesterday 2');
  vi.setSystemTime(new Date('2030-01-10'));
  await addQuarterOfLimit('today 1');
  await addQuarterOfLimit('today 2');
  // Four quarters reach the limit exactly, which doesn't exceed it, so nothing is deleted yet.
  expect(await cache.size()).toBe(MAX_CACHED_BYTES);

  await addQuarterOfLimit('today 3');

  // `findOrCreate` may return before the clean-up is done, so the test waits. Of five quarters,
  // one has to go: the file added first on the older day.
  await vi.waitFor(async () => expect(await cache.size()).toBe(MAX_CACHED_BYTES));
  expect(await isCached('yesterday 1')).toBe(false);
  for (const key of ['yesterday 2', 'today 1', 'today 2', 'today 3']) expect(await isCached(key)).toBe(true);
});
