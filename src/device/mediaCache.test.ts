import { expect, it, vi } from 'vitest';
import { MediaCache } from './mediaCache';

/** Stands in for the browser's `Cache`. */
class FakeCache {
  readonly files = new Map<string, Response>();
  put = async (path: string, file: Response) => void this.files.set(path, file);
  delete = async ({ url }: { url: string }) => this.files.delete(new URL(url).pathname);
  keys = async () => [...this.files.keys()].map((path) => ({ url: `https://quon.test${path}` }));
}

it("MediaCache doesn't store a picture that is removed while it is loading", async () => {
  const caches = new Map<string, FakeCache>();
  vi.stubGlobal('caches', {
    keys: async () => [...caches.keys()],
    open: async (name: string) => caches.set(name, caches.get(name) ?? new FakeCache()).get(name),
    match: async (path: string) => [...caches.values()].map(({ files }) => files.get(path)).find(Boolean),
  });
  const cache = new MediaCache(() => false);
  let arrive = () => {};
  const make = vi.fn(() => new Promise<Blob>((resolve) => (arrive = () => resolve(new Blob(['private'])))));
  const isCached = async () => (await cache.find('photo.jpg_small')) !== undefined;
  for (const isRemoved of [false, true]) {
    const picture = cache.findOrMake('photo.jpg_small', make);
    await vi.waitFor(() => expect(make).toHaveBeenCalled());
    if (isRemoved) await cache.remove('photo.jpg');
    arrive();
    await picture;
    expect(await isCached()).toBe(!isRemoved);
    await cache.remove('photo.jpg');
    make.mockClear();
  }
  vi.unstubAllGlobals();
});
