import { expect, it, vi } from 'vitest';
import { MediaCache } from './mediaCache';

/** As a browser keeps files, by their paths. */
class Box {
  readonly files = new Map<string, Response>();
  put = async (path: string, file: Response) => void this.files.set(path, file);
  delete = async ({ url }: { url: string }) => this.files.delete(new URL(url).pathname);
  keys = async () => [...this.files.keys()].map((path) => ({ url: `https://quon.test${path}` }));
}

it('keeps nothing of a picture that was taken back while it was on its way', async () => {
  const boxes = new Map<string, Box>();
  vi.stubGlobal('caches', {
    keys: async () => [...boxes.keys()],
    open: async (name: string) => boxes.set(name, boxes.get(name) ?? new Box()).get(name),
    match: async (path: string) => [...boxes.values()].map(({ files }) => files.get(path)).find(Boolean),
  });
  const cache = new MediaCache(() => false);
  let arrive = () => {};
  const make = vi.fn(() => new Promise<Blob>((resolve) => (arrive = () => resolve(new Blob(['private'])))));
  const isKept = async () => (await cache.find('photo.jpg_small')) !== undefined;
  for (const isTakenBack of [false, true]) {
    const picture = cache.findOrMake('photo.jpg_small', make);
    await vi.waitFor(() => expect(make).toHaveBeenCalled());
    if (isTakenBack) await cache.remove('photo.jpg');
    arrive();
    await picture;
    expect(await isKept()).toBe(!isTakenBack);
    await cache.remove('photo.jpg');
    make.mockClear();
  }
  vi.unstubAllGlobals();
});
