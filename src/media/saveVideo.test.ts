/*
 * Checks that a saved video's name and type follow its leading bytes, since the blob itself
 * carries no type.
 */
import { expect, it, vi } from 'vitest';
import { saveFile } from '@/device/saveFile';
import { saveVideo } from './saveVideo';

vi.mock('@/device/saveFile', () => ({ saveFile: vi.fn() }));

it.each([
  ['webm', '\x1aE\xdf\xa3'],
  ['mp4', '\0\0\0\x20ftypisom'],
])('a saved video in the format %s gets the matching file extension', async (format, firstBytes) => {
  // Each character becomes exactly one byte. Passing the string to Blob directly would encode it
  // as UTF-8, turning `\xdf` into two bytes.
  const video = new Blob([Uint8Array.from(firstBytes, (character) => character.charCodeAt(0))]);
  const device = { gallery: { add: vi.fn(async () => {}) } };
  await saveVideo({ device, openMedia: async () => video, reportError: vi.fn() } as never, 'a');
  const [file] = vi.mocked(saveFile).mock.lastCall!;
  expect(file).toMatchObject({ name: expect.stringMatching(`\\.${format}$`), type: `video/${format}` });
});
