import { expect, it, vi } from 'vitest';
import { LocalFiles } from './files';
import { Gallery } from './gallery';
import { syncServerClock } from './serverClock';
import { MemoryTable } from './storage/MemoryTable';

vi.mock('./pictures/pictures', () => ({
  inspectImage: async (file: Blob) => ({ width: 4, height: 3, thumbnail: file, preview: file }),
}));

function openGallery() {
  const files = new Map<string, Blob>();
  const localFiles = new LocalFiles(new MemoryTable(files));
  return { files, localFiles, gallery: new Gallery(localFiles, new MemoryTable()) };
}

const photo = (name: string) => new File(['a photo'], name, { type: 'image/jpeg', lastModified: 1 });

it('Gallery stores a file once, and tidy deletes the oldest beyond 500 unless a draft needs them', async () => {
  vi.useFakeTimers();
  const { files, gallery } = openGallery();
  const first = await gallery.add(photo('first'));
  for (let other = 0; other < 501; other++) {
    vi.advanceTimersByTime(1);
    await gallery.add(photo(`${other}`));
  }
  vi.advanceTimersByTime(1);
  expect((await gallery.add(photo('first'))).path).toBe(first.path);
  expect((await gallery.list())[0]).toMatchObject({ path: first.path, width: 4, height: 3, kind: 'image' });
  const [inDraft, last] = (await gallery.list()).slice(-2);
  vi.advanceTimersByTime(2 * 24 * 60 * 60 * 1000);
  await gallery.tidy([inDraft!.path]);
  expect(files.size).toBe(3 * 501);
  expect(await gallery.find(inDraft!.path)).toBeDefined();
  expect(await gallery.find(last!.path)).toBeUndefined();
  vi.useRealTimers();
});

it('Gallery.tidy deletes old files that are neither in the gallery nor in a draft', async () => {
  vi.useFakeTimers();
  const { files, localFiles, gallery } = openGallery();
  const { path } = await gallery.add(photo('holiday'));
  const draft = await localFiles.add(new Blob(['draft']));
  await localFiles.add(new Blob(['forgotten']));
  vi.advanceTimersByTime(91 * 24 * 60 * 60 * 1000);
  const chosen = await localFiles.add(new Blob(['chosen just now']));
  await gallery.tidy([draft.path]);
  expect(files.size).toBe(5);
  expect(await gallery.find(path)).toBeDefined();
  for (const kept of [draft, chosen]) expect(await localFiles.find(kept.path)).toBeDefined();
  vi.useRealTimers();
});

it("Gallery.tidy keeps new files when the phone's clock is months ahead", async () => {
  vi.useFakeTimers();
  const { localFiles, gallery } = openGallery();
  const { path } = await localFiles.add(new Blob(['sent yesterday']));
  const today = new Date().toUTCString();
  vi.advanceTimersByTime(200 * 24 * 60 * 60 * 1000);
  syncServerClock(today);
  await gallery.tidy([]);
  expect(await localFiles.find(path)).toBeDefined();
  syncServerClock(new Date().toUTCString());
  vi.useRealTimers();
});

it('clearing the gallery keeps new files, photos taken in the app and files that a draft needs', async () => {
  vi.useFakeTimers();
  const { files, gallery } = openGallery();
  const inDraft = await gallery.add(photo('draft'));
  await gallery.add(photo('old'));
  const taken = await gallery.add(new Blob(['by the camera'], { type: 'image/jpeg' }));
  vi.advanceTimersByTime(2 * 24 * 60 * 60 * 1000);
  const sentNow = await gallery.add(photo('new'));
  expect(await gallery.size([inDraft.path])).toBe(3 * 'a photo'.length);
  await gallery.clear([inDraft.path]);
  expect((await gallery.list()).map(({ path }) => path)).toEqual([sentNow.path, taken.path, inDraft.path]);
  expect([files.size, await gallery.size([inDraft.path])]).toEqual([9, 0]);
  vi.useRealTimers();
});
