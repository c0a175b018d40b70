/*
 * Tests the album's controller without rendering anything, against a gallery in memory and a fake
 * file dialog. `openAlbum` creates a controller and waits until it is ready; the tests then tap,
 * browse or confirm, and compare names and toasts. The gallery's entries, the picked files, the
 * video support and the toast are shared between tests, so they are reset before each one.
 */
import { when } from 'mobx';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { LocalPath } from '@/device/files';
import type { Gallery, GalleryAsset, GalleryEntry } from '@/device/gallery';
import { overlay } from '@/ui_kit/feedback/overlay';
import { AlbumController, type AlbumOptions } from './AlbumController';

/**
 * `vi.mock` is moved above the imports, so its factories need values that `vi.hoisted` creates
 * just as early. The mocks read the fields when they are called, which lets a test change them at
 * any time.
 */
const fileDialog = vi.hoisted(() => ({ picked: [] as File[] }));
vi.mock('@/device/chooseFiles', () => ({ chooseFiles: async () => fileDialog.picked }));
const browser = vi.hoisted(() => ({ canCompressVideos: true }));
vi.mock('@/device/videos/videos', () => ({ canCompressVideos: () => browser.canCompressVideos }));

/** Creates a gallery entry. Its name determines its kind: a film is a video, everything else a picture. */
function entry(name: string): GalleryEntry {
  const path: LocalPath = `local:${name}`;
  const kind = name === 'film' ? 'video' : 'image';
  return { path, kind, width: 4, height: 3, duration: 0, thumbnail: path, preview: path, time: 0 };
}

const nameOf = ({ path }: GalleryEntry) => path.slice('local:'.length);
/**
 * `join` puts commas between the names, so an expected list reads like 'b,a,c' and an empty one is
 * ''.
 */
const namesOf = (entries: readonly GalleryEntry[]) => entries.map(nameOf).join();

/** Sets the files that the user will pick in the phone's file dialog. All of them claim to be pictures. */
function setPickedFiles(...names: string[]): void {
  fileDialog.picked = names.map((name) => new File([], name, { type: 'image/jpeg' }));
}

let galleryEntries: GalleryEntry[];
/** The gallery adds the file "huge" only after this promise has resolved. */
let hugeFileRead: Promise<unknown>;

/** Adding the file "broken" fails. */
const gallery: Pick<Gallery, 'list' | 'find' | 'add'> = {
  list: async () => galleryEntries,
  // An unknown path gives undefined, which `confirm` leaves out of its result.
  async find(path) {
    const found = galleryEntries.find((existing) => existing.path === path);
    return found && { ...found, file: new Blob() };
  },
  async add(file) {
    const { name } = file as File;
    // In an async method this becomes a rejected promise, which the controller turns into a toast.
    if (name === 'broken') throw new Error('Not a picture');
    if (name === 'huge') await hugeFileRead;
    // New entries go to the front, since the album lists the newest first. Assigning a new array
    // leaves lists that were handed out before unchanged.
    galleryEntries = [entry(name), ...galleryEntries];
    return { ...entry(name), file };
  },
};

async function openAlbum(options: AlbumOptions) {
  // Stays undefined until the controller finishes, so a test can tell leaving without a result
  // from confirming.
  let result: GalleryAsset[] | undefined;
  const leaving = new AbortController();
  const album = new AlbumController(gallery, leaving.signal, options, (chosen) => {
    // The album closes with the first result.
    result ??= chosen;
    // The page's signal aborts when the user leaves. Doing the same here silences toasts that come
    // after the result.
    leaving.abort();
  });
  // With an empty gallery and no `files` option this already goes through the file dialog, so
  // picked files must be set before the call.
  await album.ready();
  return {
    album,
    leave: () => leaving.abort(),
    /** Taps these entries, and returns the names of all selected ones. */
    async choose(...names: string[]) {
      // The taps run one after another, each with a newly created entry, so the controller has to
      // recognise entries by path.
      for (const name of names) await album.choose(entry(name));
      return namesOf(album.selection);
    },
    result: () => result && namesOf(result),
  };
}

type OpenAlbum = Awaited<ReturnType<typeof openAlbum>>;

describe('the album', () => {
  beforeEach(() => {
    galleryEntries = ['a', 'b', 'film', 'c'].map(entry);
    setPickedFiles();
    browser.canCompressVideos = true;
    // The overlay outlives a single test, and an old toast could satisfy or break the next check.
    overlay.closeToast();
  });

  it('returns pictures in the order in which they were chosen', async () => {
    const { album, choose, result } = await openAlbum({ max: 9 });
    await choose('b', 'a', 'c');
    await album.confirm();
    expect(result()).toBe('b,a,c');
  });

  it('shows a toast if the user chooses more pictures than allowed', async () => {
    const { choose } = await openAlbum({ max: 2 });
    // 'b' and 'a' fill both places, so 'c' is blocked and the selection stays as it was.
    expect(await choose('b', 'a', 'c')).toBe('b,a');
    expect(overlay.toast?.text).toBe('selectionLimit');
  });

  it('removes a picture from the selection after a second tap', async () => {
    const { choose } = await openAlbum({ max: 2 });
    await choose('b', 'a');
    // The second tap on 'b' leaves only 'a', and this frees a place for 'c' at the end.
    expect(await choose('b', 'c')).toBe('a,c');
  });

  it('lets the user select either several pictures or a single video, but not both', async () => {
    const { choose } = await openAlbum({ max: 9, allowVideo: true });
    // The selected film blocks 'a'. Tapping the film again empties the selection, after which 'a'
    // can be chosen and blocks the film in turn.
    expect(await choose('film', 'a')).toBe('film');
    expect(await choose('film')).toBe('');
    expect(await choose('a', 'film')).toBe('a');
  });

  it('explains why a video can’t be chosen if the browser can’t compress videos', async () => {
    browser.canCompressVideos = false;
    const { choose } = await openAlbum({ max: 9, allowVideo: true });
    // The film is refused before it enters the selection, so it doesn't block the picture that
    // follows.
    expect(await choose('film', 'a')).toBe('a');
    expect(overlay.toast?.text).toBe('videosUnsupported');
  });

  it('confirms the selection after the first tap if only one picture is allowed', async () => {
    const { choose, result } = await openAlbum({ max: 1 });
    // Both taps start before either has finished. Each sets the selection to 'b'; if they toggled
    // it, the second would remove it before the assets are looked up.
    await Promise.all([choose('b'), choose('b')]);
    expect(result()).toBe('b');
  });

  it('shows no videos if only pictures are allowed', async () => {
    const { album } = await openAlbum({ max: 1 });
    // The film is dropped when the entries are loaded, and the others keep their order.
    expect(namesOf(album.shown)).toBe('a,b,c');
  });

  describe('when the user picks files in the phone’s file dialog', () => {
    it('waits for all files before it returns the selection', async () => {
      const { album, result } = await openAlbum({ max: 9 });
      setPickedFiles('new', 'newer', 'newest');
      void album.browse();
      // Confirm while just the first file is selected. All three names can then only appear if
      // `confirm` waits until the adding has ended.
      await when(() => album.selection.length === 1);
      await album.confirm();
      expect(result()).toBe('new,newer,newest');
    });

    it.each([
      ['confirms the selection', 'new,newer', ({ album }: OpenAlbum) => album.confirm()],
      ['leaves', undefined, ({ leave }: OpenAlbum) => leave()],
    ])('ignores files beyond the maximum once the user %s', async (_, chosen, closeAlbum) => {
      // Two places are filled by 'new' and 'newer' while 'huge' is still being read. The full
      // selection lets `confirm` go ahead, although `isAdding` is still true.
      const open = await openAlbum({ max: 2 });
      let finishReading = () => {};
      hugeFileRead = new Promise<void>((resolve) => {
        finishReading = resolve;
      });
      setPickedFiles('new', 'newer', 'huge', 'broken');
      const browsing = open.album.browse();
      await when(() => open.album.selection.length === 2);
      await closeAlbum(open);
      expect(open.result()).toBe(chosen);
      // Remove any earlier toast, so that the last check covers just what happens after the album
      // has closed: 'huge' finds no free place and 'broken' fails, and both must stay silent.
      overlay.closeToast();
      finishReading();
      await browsing;
      expect(overlay.toast).toBeUndefined();
    });

    it('rejects a video that claims to be a picture if only pictures are allowed', async () => {
      const { album, result } = await openAlbum({ max: 1 });
      setPickedFiles('film');
      // The file's type says picture, but the gallery reports a video, and the controller goes by
      // the gallery. Nothing gets selected, so the single choice isn't confirmed either.
      await album.browse();
      expect(result()).toBeUndefined();
      expect(overlay.toast?.text).toBe('imageLoadFailed');
    });
  });

  it.each([
    ['one of the picked files is unreadable', ['new', 'broken', 'newer'], 'newer,new', 'imageLoadFailed'],
    ['the user picks too many files', ['new', 'newer', 'newest'], 'newest,newer,new', 'selectionLimit'],
  ])('opens the file dialog if it is empty, and shows a toast if %s', async (_, picked, shown, toast) => {
    // An empty gallery makes `ready` open the file dialog by itself, so `openAlbum` returns after
    // the picked files have been handled.
    galleryEntries = [];
    setPickedFiles(...picked);
    const { album } = await openAlbum({ max: 2 });
    // The grid lists the newest first, while the selection keeps the order of picking. A file
    // beyond the maximum still lands in the gallery: with three picked files all three are shown,
    // but only two are selected.
    expect(namesOf(album.shown)).toBe(shown);
    expect(namesOf(album.selection)).toBe('new,newer');
    expect(overlay.toast?.text).toBe(toast);
  });

  it('doesn’t select a picked file twice', async () => {
    const { album } = await openAlbum({ max: 9 });
    setPickedFiles('new');
    await album.browse();
    // The second pick yields the same path. It has to be skipped, because choosing it again would
    // toggle it off and leave the selection empty.
    await album.browse();
    expect(namesOf(album.selection)).toBe('new');
  });
});
