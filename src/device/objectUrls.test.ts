import { expect, it, vi } from 'vitest';
import { ObjectUrls } from './objectUrls';

const files = { picture: 'GIF89a', video: '\0\0\0\0ftypisom' };

it('ObjectUrls keeps the last 200 unused pictures for several minutes, but no unused videos', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('Image', class {});
  const objectUrls = new ObjectUrls();
  const showBriefly = async (key: string, file: keyof typeof files) => {
    const shown = objectUrls.show(key, async () => new Blob([files[file]]));
    await shown.loaded;
    shown.release();
  };
  await showBriefly('picture', 'picture');
  await showBriefly('video', 'video');
  const late = objectUrls.show('late', async () => new Blob([files.picture]));
  late.release();
  await late.loaded;
  vi.advanceTimersByTime(5 * 60_000);
  expect(objectUrls.urlOf('picture')).toBeDefined();
  expect(objectUrls.urlOf('video')).toBeUndefined();
  expect(objectUrls.urlOf('late')).toBeDefined();

  for (let number = 0; number < 200; number++) await showBriefly(`later ${number}`, 'picture');
  expect(objectUrls.urlOf('picture')).toBeUndefined();
  expect(objectUrls.urlOf('late')).toBeUndefined();
  expect(objectUrls.urlOf('later 0')).toBeDefined();
});
