/*
 * Exercises the gallery together with real local files on top of in-memory tables. Every test
 * starts with an empty `storedFiles` map behind the file table, so counting its blobs shows what
 * was really stored or deleted. Age rules are driven by moving a fake clock, and image inspection
 * is replaced by a stub.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { LocalFiles } from './files';
import { Gallery } from './gallery';
import { syncServerClock } from './serverClock';
import { MemoryTable } from './storage/MemoryTable';

// The stub returns the file itself as thumbnail and preview. Each picture therefore takes three
// blobs of equal size, 3 × 7 = 21 bytes for `CONTENT`.
vi.mock('./pictures/pictures', () => ({
  inspectImage: async (file: Blob) => ({ width: 4, height: 3, thumbnail: file, preview: file }),
}));

const DAY_MS = 24 * 60 * 60 * 1000;
/** Each picture is stored with its thumbnail and preview. */
const FILES_PER_PICTURE = 3;
const CONTENT = 'a photo';

/**
 * With content and `lastModified` fixed, the name alone decides whether two photos count as the
 * same file: `first` always gives the source `first 7 1`.
 */
const photo = (name: string) => new File([CONTENT], name, { type: 'image/jpeg', lastModified: 1 });

describe('the gallery', () => {
  let storedFiles: Map<string, Blob>;
  let localFiles: LocalFiles;
  let gallery: Gallery;

  beforeEach(() => {
    vi.useFakeTimers();
    storedFiles = new Map();
    localFiles = new LocalFiles(new MemoryTable(storedFiles));
    gallery = new Gallery(localFiles, new MemoryTable());
  });
  afterEach(() => {
    // The server clock is shared by all tests in this module. Without this reset, the wrong clock
    // of one test would distort file ages in the next.
    syncServerClock(new Date().toUTCString());
    vi.useRealTimers();
  });

  async function addPhotos(count: number): Promise<void> {
    for (let number = 1; number <= count; number++) {
      vi.advanceTimersByTime(1);
      await gallery.add(photo(`${number}`));
    }
  }

  it('moves a picture to the front if the user adds it again, instead of storing a copy', async () => {
    const first = await gallery.add(photo('first'));
    await addPhotos(2);
    const again = await gallery.add(photo('first'));
    expect(again.path).toBe(first.path);
    expect(storedFiles.size).toBe(3 * FILES_PER_PICTURE);
    expect((await gallery.list())[0]).toMatchObject({ path: first.path, width: 4, height: 3, kind: 'image' });
  });

  it('stores nothing if the phone has no space for the preview of a picture', async () => {
    const table = new MemoryTable(storedFiles);
    const { write } = table;
    table.write = async (files) => {
      // Fails as soon as a write would bring the total to three files. Writing the files one by
      // one would leave the original and thumbnail behind; a single write of all three is refused
      // as a whole.
      if (storedFiles.size + files.size >= FILES_PER_PICTURE)
        throw new DOMException('', 'QuotaExceededError');
      await write(files);
    };
    const fullGallery = new Gallery(new LocalFiles(table), new MemoryTable());
    await expect(fullGallery.add(photo('holiday'))).rejects.toThrow(DOMException);
    expect(storedFiles.size).toBe(0);
  });

  it('keeps only the newest 500 pictures and those used in drafts', async () => {
    await addPhotos(502);
    const [oldest, inDraft] = (await gallery.list()).reverse();
    // Pictures younger than 24 hours are never deleted, so without this step `tidy` would keep all
    // 502.
    vi.advanceTimersByTime(2 * DAY_MS);
    await gallery.tidy([inDraft!.path]);
    // The two oldest pictures are beyond the limit, at index 500 and 501 of the newest-first list.
    // One is in a draft, so 501 remain.
    expect(storedFiles.size).toBe(501 * FILES_PER_PICTURE);
    expect(await gallery.find(inDraft!.path)).toBeDefined();
    expect(await gallery.find(oldest!.path)).toBeUndefined();
  });

  it('also deletes files outside the gallery after 90 days, except files in drafts', async () => {
    const inGallery = await gallery.add(photo('holiday'));
    const draft = await localFiles.add(new Blob(['draft']));
    const forgotten = await localFiles.add(new Blob(['forgotten']));
    // Makes the first three files older than 90 days. Only `forgotten` is in neither the gallery
    // nor a draft.
    vi.advanceTimersByTime(91 * DAY_MS);
    const recent = await localFiles.add(new Blob(['chosen just now']));
    await gallery.tidy([draft.path]);
    expect(await localFiles.find(forgotten.path)).toBeUndefined();
    for (const { path } of [inGallery, draft, recent]) expect(await localFiles.find(path)).toBeDefined();
    expect(storedFiles.size).toBe(FILES_PER_PICTURE + 2);
  });

  it('doesn’t mistake new files for old ones if the phone’s clock is wrong', async () => {
    const { path } = await localFiles.add(new Blob(['sent yesterday']));
    const today = new Date().toUTCString();
    vi.advanceTimersByTime(200 * DAY_MS);
    // The path contains the server's time at creation. The phone now claims that 200 days have
    // passed, but the server still says `today`, so the file's age stays near zero.
    syncServerClock(today);
    await gallery.tidy([]);
    expect(await localFiles.find(path)).toBeDefined();
  });

  it('when cleared, deletes only old copies of the phone’s pictures that no draft uses', async () => {
    const inDraft = await gallery.add(photo('draft'));
    await gallery.add(photo('old'));
    // A plain `Blob` has no name and thus no source, so it never counts as a copy that `clear` may
    // delete.
    const taken = await gallery.add(new Blob(['by the camera'], { type: 'image/jpeg' }));
    vi.advanceTimersByTime(2 * DAY_MS);
    const recent = await gallery.add(photo('new'));
    // Only `old` can be freed: `draft` is needed, the camera photo has no source, and `new` is too
    // recent.
    expect(await gallery.size([inDraft.path])).toBe(FILES_PER_PICTURE * CONTENT.length);

    await gallery.clear([inDraft.path]);

    const paths = (await gallery.list()).map(({ path }) => path);
    expect(paths).toEqual([recent.path, taken.path, inDraft.path]);
    expect(storedFiles.size).toBe(3 * FILES_PER_PICTURE);
    expect(await gallery.size([inDraft.path])).toBe(0);
  });
});
