import { when } from 'mobx';
import { beforeEach, expect, it, vi } from 'vitest';
import type { Gallery, GalleryAsset, GalleryEntry } from '@/device/gallery';
import { overlay } from '@/ui_kit/feedback/overlay';
import { AlbumController, type AlbumOptions } from './AlbumController';

const chosenFiles = vi.hoisted(() => ({ next: [] as unknown[] }));
vi.mock('@/device/chooseFiles', () => ({ chooseFiles: async () => chosenFiles.next }));
const browser = vi.hoisted(() => ({ canCompressVideos: true }));
vi.mock('@/device/videos/videos', () => ({ canCompressVideos: () => browser.canCompressVideos }));

const entry = (name: string, kind: 'image' | 'video' = 'image') =>
  ({ path: `local:${name}`, kind, type: `${kind}/` }) as unknown as GalleryEntry;

let library: GalleryEntry[];
let hugeArrives: Promise<unknown>;
beforeEach(() => {
  library = [entry('a'), entry('b'), entry('film', 'video'), entry('c')];
  chosenFiles.next = [];
  browser.canCompressVideos = true;
});

async function openAlbum(options: AlbumOptions) {
  const gallery = {
    list: async () => library,
    find: async (path: string) => library.find((known) => known.path === path),
    add: async (file: GalleryEntry) => {
      if (file.path === 'local:broken') throw new Error('Not a picture');
      if (file.path === 'local:huge') await hugeArrives;
      library = [file, ...library];
      return file;
    },
  };
  let result: GalleryAsset[] | undefined;
  const leaving = new AbortController();
  const album = new AlbumController(gallery as unknown as Gallery, leaving.signal, options, (chosen) => {
    // It closes with the first.
    result ??= chosen;
    leaving.abort();
  });
  await album.ready();
  const names = (entries: readonly GalleryEntry[] = []) =>
    entries.map(({ path }) => path.slice('local:'.length)).join();
  return {
    album,
    leaving,
    choose: async (...chosen: string[]) => {
      for (const name of chosen) await album.choose(library.find(({ path }) => path === `local:${name}`)!);
      return names(album.selection);
    },
    shown: () => names(album.shown),
    result: () => result && names(result),
  };
}

type OpenAlbum = Awaited<ReturnType<typeof openAlbum>>;

it('keeps the order in which photos were chosen, up to the most', async () => {
  const { album, choose, result } = await openAlbum({ max: 2 });
  expect(await choose('b', 'a', 'c')).toBe('b,a');
  expect(overlay.toast?.text).toBe('selectionLimit');
  expect(await choose('b', 'c')).toBe('a,c');
  await album.confirm();
  expect(result()).toBe('a,c');
});

it('is done with all that the user has brought, also when he is quicker than his photos', async () => {
  const { album, result } = await openAlbum({ max: 9 });
  chosenFiles.next = ['new', 'newer', 'newest'].map((name) => entry(name));
  void album.browse();
  await when(() => album.selection.length === 1);
  await album.confirm();
  expect(result()).toBe('new,newer,newest');
});

it.each([
  ['is done', 'new,newer', ({ album }: OpenAlbum) => album.confirm()],
  ['goes back', undefined, ({ leaving }: OpenAlbum) => leaving.abort()],
])('whoever %s waits for no photo that has no room any more, nor hears of it', async (_, chosen, leave) => {
  const open = await openAlbum({ max: 2 });
  const { album, result } = open;
  let arrive = () => {};
  hugeArrives = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  chosenFiles.next = ['new', 'newer', 'huge', 'broken'].map((name) => entry(name));
  const browsing = album.browse();
  await when(() => album.selection.length === 2);
  await leave(open);
  expect(result()).toBe(chosen);
  overlay.closeToast();
  arrive();
  await browsing;
  expect(overlay.toast).toBeUndefined();
});

it('explains that a browser without WebCodecs can’t send videos', async () => {
  browser.canCompressVideos = false;
  const { choose } = await openAlbum({ max: 9, videos: true });
  expect(await choose('film', 'a')).toBe('a');
  expect(overlay.toast?.text).toBe('videosUnsupported');
});

it('takes photos or one video', async () => {
  const { choose } = await openAlbum({ max: 9, videos: true });
  expect(await choose('film', 'a')).toBe('film');
  expect(await choose('film', 'a', 'film')).toBe('a');
});

it('takes no video for a photo, whatever its file is called', async () => {
  const { album, result } = await openAlbum({ max: 1 });
  chosenFiles.next = [{ ...entry('photo', 'video'), type: 'image/jpeg' }];
  await album.browse();
  expect([result(), overlay.toast?.text]).toEqual([undefined, 'imageLoadFailed']);
});

it('is done with the first photo where one is wanted, also when it is tapped twice', async () => {
  const { choose, result, shown } = await openAlbum({ max: 1 });
  expect(shown()).toBe('a,b,c');
  await Promise.all([choose('b'), choose('b')]);
  expect(result()).toBe('b');
});

it.each([
  ['can’t be read', ['new', 'broken', 'newer'], 'newer,new', 'imageLoadFailed'],
  ['are too many', ['new', 'newer', 'newest'], 'newest,newer,new', 'selectionLimit'],
])(
  'lets the user bring files at once when it is empty, and says when some %s',
  async (_, names, all, toast) => {
    library = [];
    chosenFiles.next = names.map((name) => entry(name));
    const { album, shown } = await openAlbum({ max: 2 });
    expect(shown()).toBe(all);
    expect(album.selection.map(({ path }) => path)).toEqual(['local:new', 'local:newer']);
    expect(overlay.toast?.text).toBe(toast);
    await album.browse();
    expect(album.selection).toHaveLength(2);
  },
);
