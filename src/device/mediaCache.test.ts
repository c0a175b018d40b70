import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MAX_CACHED_BYTES, MediaCache } from './mediaCache';

/** The parts of the browser's `Cache` that `MediaCache` uses. */
class FakeCache {
  readonly files = new Map<string, Response>();
  put = async (path: string, file: Response) => void this.files.set(path, file);
  delete = async ({ url }: { url: string }) => this.files.delete(new URL(url).pathname);
  keys = async () => [...this.files.keys()].map((path) => ({ url: `https://quon.test${path}` }));
  matchAll = async () => [...this.files.values()];
}

let cache: MediaCache;
const isCached = async (key: string) => (await cache.find(key)) !== undefined;

beforeEach(() => {
  const caches = new Map<string, FakeCache>();
  vi.stubGlobal('caches', {
    keys: async () => [...caches.keys()],
    open: async (name: string) => caches.set(name, caches.get(name) ?? new FakeCache()).get(name),
    match: async (path: string) => [...caches.values()].map(({ files }) => files.get(path)).find(Boolean),
  });
  cache = new MediaCache(() => false);
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it("MediaCache doesn't store a picture that is removed while it is loading", async () => {
  let finishLoading = () => {};
  const load = vi.fn(
    () => new Promise<Blob>((resolve) => (finishLoading = () => resolve(new Blob(['private'])))),
  );
  for (const isRemoved of [false, true]) {
    const picture = cache.findOrCreate('photo.jpg_small', load);
    await vi.waitFor(() => expect(load).toHaveBeenCalled());
    if (isRemoved) await cache.remove('photo.jpg');
    finishLoading();
    await picture;
    expect(await isCached('photo.jpg_small')).toBe(!isRemoved);
    await cache.remove('photo.jpg');
    load.mockClear();
  }
});

it('MediaCache deletes its oldest files when all files together exceed the size limit', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2030-01-09') });
  const add = (key: string) => {
    const file = Object.defineProperty(new Blob(['video']), 'size', { value: MAX_CACHED_BYTES / 4 });
    return cache.findOrCreate(key, async () => file);
  };
  for (const key of ['yesterday 1', 'yesterday 2']) await add(key);
  vi.setSystemTime(new Date('2030-01-10'));
  for (const key of ['today 1', 'today 2']) await add(key);
  expect(await cache.size()).toBe(MAX_CACHED_BYTES);
  await add('today 3');
  await vi.waitFor(async () => expect(await cache.size()).toBe(MAX_CACHED_BYTES));
  const keys = ['yesterday 1', 'yesterday 2', 'today 1', 'today 2', 'today 3'];
  expect(await Promise.all(keys.map(isCached))).toEqual([false, true, true, true, true]);
});
