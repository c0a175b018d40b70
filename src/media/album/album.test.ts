import { when } from 'mobx';
import { beforeEach, expect, it, vi } from 'vitest';
import type { Gallery, GalleryAsset, GalleryEntry } from '@/device/gallery';
import { overlay } from '@/ui_kit/feedback/overlay';
import { AlbumController, type AlbumOptions } from './AlbumController';

const fileDialog = vi.hoisted(() => ({ picked: [] as unknown[] }));
vi.mock('@/device/chooseFiles', () => ({ chooseFiles: async () => fileDialog.picked }));
const browser = vi.hoisted(() => ({ canCompressVideos: true }));
vi.mock('@/device/videos/videos', () => ({ canCompressVideos: () => browser.canCompressVideos }));

const entry = (name: string, kind: 'image' | 'video' = 'image') =>
  ({ path: `local:${name}`, kind, type: `${kind}/` }) as unknown as GalleryEntry;

let galleryEntries: GalleryEntry[];
/** Resolves when the gallery has processed the file "huge". */
let hugeFileAdded: Promise<unknown>;
beforeEach(() => {
  galleryEntries = [entry('a'), entry('b'), entry('film', 'video'), entry('c')];
  fileDialog.picked = [];
  browser.canCompressVideos = true;
});

async function openAlbum(options: AlbumOptions) {
  const gallery = {
    list: async () => galleryEntries,
    find: async (path: string) => galleryEntries.find((existing) => existing.path === path),
    add: async (file: GalleryEntry) => {
      if (file.path === 'local:broken') throw new Error('Not a picture');
      if (file.path === 'local:huge') await hugeFileAdded;
      galleryEntries = [file, ...galleryEntries];
      return file;
    },
  };
  let result: GalleryAsset[] | undefined;
  const leaving = new AbortController();
  const album = new AlbumController(gallery as unknown as Gallery, leaving.signal, options, (chosen) => {
    // The album closes with the first result.
    result ??= chosen;
    leaving.abort();
  });
  await album.ready();
  const names = (entries: readonly GalleryEntry[] = []) =>
    entries.map(({ path }) => path.slice('local:'.length)).join();
  return {
    album,
    leaving,
    /** Taps these entries, and returns the names of all selected ones. */
    choose: async (...chosen: string[]) => {
      for (const name of chosen)
        await album.choose(galleryEntries.find(({ path }) => path === `local:${name}`)!);
      return names(album.selection);
    },
    shown: () => names(album.shown),
    result: () => result && names(result),
  };
}

type OpenAlbum = Awaited<ReturnType<typeof openAlbum>>;

it('the album returns pictures in the order in which they were chosen', async () => {
  const { album, choose, result } = await openAlbum({ max: 9 });
  await choose('b', 'a', 'c');
  await album.confirm();
  expect(result()).toBe('b,a,c');
});

it('the album shows a toast if the user chooses more pictures than allowed', async () => {
  const { choose } = await openAlbum({ max: 2 });
  expect(await choose('b', 'a', 'c')).toBe('b,a');
  expect(overlay.toast?.text).toBe('selectionLimit');
});

it('a second tap on a picture removes it from the selection', async () => {
  const { choose } = await openAlbum({ max: 2 });
  await choose('b', 'a');
  expect(await choose('b', 'c')).toBe('a,c');
});

it('the album waits for all picked files before it returns the selection', async () => {
  const { album, result } = await openAlbum({ max: 9 });
  fileDialog.picked = ['new', 'newer', 'newest'].map((name) => entry(name));
  void album.browse();
  await when(() => album.selection.length === 1);
  await album.confirm();
  expect(result()).toBe('new,newer,newest');
});

it.each([
  ['confirming', 'new,newer', ({ album }: OpenAlbum) => album.confirm()],
  ['leaving', undefined, ({ leaving }: OpenAlbum) => leaving.abort()],
])('%s the album ignores files beyond the maximum', async (_, chosen, leave) => {
  const open = await openAlbum({ max: 2 });
  const { album, result } = open;
  let addHugeFile = () => {};
  hugeFileAdded = new Promise<void>((resolve) => {
    addHugeFile = resolve;
  });
  fileDialog.picked = ['new', 'newer', 'huge', 'broken'].map((name) => entry(name));
  const browsing = album.browse();
  await when(() => album.selection.length === 2);
  await leave(open);
  expect(result()).toBe(chosen);
  overlay.closeToast();
  addHugeFile();
  await browsing;
  expect(overlay.toast).toBeUndefined();
});

it('tapping a video shows an explanation if the browser can’t compress videos', async () => {
  browser.canCompressVideos = false;
  const { choose } = await openAlbum({ max: 9, allowVideo: true });
  expect(await choose('film', 'a')).toBe('a');
  expect(overlay.toast?.text).toBe('videosUnsupported');
});

it('the user can select either several pictures or a single video, but not both', async () => {
  const { choose } = await openAlbum({ max: 9, allowVideo: true });
  expect(await choose('film', 'a')).toBe('film');
  expect(await choose('film')).toBe('');
  expect(await choose('a', 'film')).toBe('a');
});

it('an album for pictures rejects a video file that claims to be a picture', async () => {
  const { album, result } = await openAlbum({ max: 1 });
  fileDialog.picked = [{ ...entry('photo', 'video'), type: 'image/jpeg' }];
  await album.browse();
  expect(result()).toBeUndefined();
  expect(overlay.toast?.text).toBe('imageLoadFailed');
});

it('tapping a picture confirms the selection if only one picture is allowed', async () => {
  const { choose, result, shown } = await openAlbum({ max: 1 });
  expect(shown()).toBe('a,b,c');
  await Promise.all([choose('b'), choose('b')]);
  expect(result()).toBe('b');
});

it.each([
  ['if one is unreadable', ['new', 'broken', 'newer'], 'newer,new', 'imageLoadFailed'],
  ['if there are too many', ['new', 'newer', 'newest'], 'newest,newer,new', 'selectionLimit'],
])(
  'an empty album selects the files from the file dialog and shows a toast %s',
  async (_, names, all, toast) => {
    galleryEntries = [];
    fileDialog.picked = names.map((name) => entry(name));
    const { album, shown } = await openAlbum({ max: 2 });
    expect(shown()).toBe(all);
    expect(album.selection.map(({ path }) => path)).toEqual(['local:new', 'local:newer']);
    expect(overlay.toast?.text).toBe(toast);
    await album.browse();
    expect(album.selection).toHaveLength(2);
  },
);
