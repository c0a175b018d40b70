import { expect, it, vi } from 'vitest';
import { saveFile } from '@/device/saveFile';
import { saveVideo } from './saveVideo';

vi.mock('@/device/saveFile', () => ({ saveFile: vi.fn() }));

it.each([
  ['webm', '\x1aE\xdf\xa3'],
  ['mp4', '\0\0\0\x20ftypisom'],
])('a saved video is called what it is: %s', async (ending, beginning) => {
  const video = new Blob([Uint8Array.from(beginning, (letter) => letter.charCodeAt(0))]);
  const device = { gallery: { add: vi.fn(async () => {}) } };
  await saveVideo({ device, openMedia: async () => video, reportError: vi.fn() } as never, 'a');
  const [file] = vi.mocked(saveFile).mock.lastCall!;
  expect(file).toMatchObject({ name: expect.stringMatching(`\\.${ending}$`), type: `video/${ending}` });
});
