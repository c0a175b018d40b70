/*
 * Runs `ObjectUrls` on fake timers to check how long an object URL outlives its last view: ten
 * minutes for a picture, 30 seconds for a video, and less for the oldest picture when too many are
 * unused.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ObjectUrls } from './objectUrls';

const MINUTE_MS = 60_000;
const picture = new Blob(['GIF89a']);
/**
 * `ftyp` follows four arbitrary bytes, and `isom` matches none of the more specific patterns, so
 * the type is `video/mp4`.
 */
const video = new Blob(['\0\0\0\0ftypisom']);

describe('ObjectUrls', () => {
  let objectUrls: ObjectUrls;

  beforeEach(() => {
    vi.useFakeTimers();
    // An empty class suffices, because `ObjectUrls` only sets `src` on the image.
    vi.stubGlobal('Image', class {});
    objectUrls = new ObjectUrls();
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  async function showBriefly(key: string, file: Blob): Promise<void> {
    const shown = objectUrls.show(key, async () => file);
    await shown.loaded;
    shown.release();
  }

  it('keeps the URL of an unused picture for several minutes', async () => {
    await showBriefly('picture', picture);
    vi.advanceTimersByTime(5 * MINUTE_MS);
    expect(objectUrls.urlOf('picture')).toBeDefined();
    vi.advanceTimersByTime(5 * MINUTE_MS);
    expect(objectUrls.urlOf('picture')).toBeUndefined();
  });

  it('keeps the URL of a picture while the user looks at the picture again, even for an hour', async () => {
    await showBriefly('picture', picture);
    // This view is never released, so the timer that `show` clears doesn't start again.
    objectUrls.show('picture', async () => picture);
    vi.advanceTimersByTime(60 * MINUTE_MS);
    expect(objectUrls.urlOf('picture')).toBeDefined();
  });

  it('revokes the URL of an unused video within a minute', async () => {
    await showBriefly('video', video);
    expect(objectUrls.urlOf('video')).toBeDefined();
    vi.advanceTimersByTime(MINUTE_MS);
    expect(objectUrls.urlOf('video')).toBeUndefined();
  });

  it('keeps the URL of a picture that finished loading after its view was closed', async () => {
    const shown = objectUrls.show('late', async () => picture);
    // No timer starts here, because the file has no URL yet. It starts when loading ends.
    shown.release();
    await shown.loaded;
    vi.advanceTimersByTime(5 * MINUTE_MS);
    expect(objectUrls.urlOf('late')).toBeDefined();
  });

  it('keeps the URLs of only the 200 most recently shown pictures', async () => {
    // Shows 201 pictures, so the last release drops picture 0.
    for (let number = 0; number <= 200; number++) await showBriefly(`${number}`, picture);
    expect(objectUrls.urlOf('0')).toBeUndefined();
    expect(objectUrls.urlOf('1')).toBeDefined();
  });
});
