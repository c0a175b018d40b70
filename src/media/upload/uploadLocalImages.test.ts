/*
 * Checks which album entries are uploaded, kept or dropped, with real files of the test app but a
 * mocked `uploadImage`.
 */
import { expect, it, vi } from 'vitest';
import { startTestApp } from '@/test/startTestApp';
import { uploadLocalImages } from './uploadLocalImages';

/**
 * Vitest moves `vi.mock` above the imports, so the mock that its factory uses must be hoisted as
 * well.
 */
const uploadImage = vi.hoisted(() => vi.fn());
vi.mock('./uploadImage', () => ({ uploadImage }));

it('uploadLocalImages uploads only local pictures, and skips deleted files', async () => {
  const { services } = await startTestApp();
  const { path } = await services.device.files.add(new Blob(['new']));
  const album = ['quon-audit-test/ui/1.jpg', path, 'local:deleted', 'https://cdn.quon.test/ui/2.jpg'];
  // Just one result is prepared. Another upload would resolve to undefined and show up in the
  // album.
  uploadImage.mockResolvedValueOnce('quon-audit-test/ui/3.jpg');
  expect(await uploadLocalImages(services, album)).toEqual([
    'quon-audit-test/ui/1.jpg',
    'quon-audit-test/ui/3.jpg',
    'https://cdn.quon.test/ui/2.jpg',
  ]);
});

it('uploadLocalImages rejects if an upload fails', async () => {
  const { services } = await startTestApp();
  const { path } = await services.device.files.add(new Blob(['new']));
  uploadImage.mockRejectedValueOnce(new Error('The upload failed'));
  await expect(uploadLocalImages(services, [path])).rejects.toThrow('The upload failed');
});
