/*
 * Checks when `openMedia` reads a file directly, takes it from the cache or first asks the server
 * for a signed URL. The fake cache answers a download with a blob that contains the requested URL,
 * so the text of an opened file reveals where it came from. The recorded calls show whether a
 * signature was requested. Each test gets a newly started app, so neither files nor calls carry
 * over.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { Oss } from '@/api/schema/gen/third/v1/third_pb';
import { mediaHosts } from '@/app/addresses';
import type { Services } from '@/app/services';
import type { MediaCache } from '@/device/mediaCache';
import { startTestApp } from '@/test/startTestApp';
import { imageCacheKeyFromUrl } from '@/ui_kit/images/imageCacheKeyFromUrl';

// The host of a URL determines whether the file is protected.
const publicPicture = 'https://cdn.quon.test/picture.jpg';
const pictureUnderReview = `${mediaHosts.underReview}/picture.jpg`;
const chatPicture = `${mediaHosts.chat}/picture.jpg`;
const cachedChatPicture = `${mediaHosts.chat}/cached.jpg`;

/** Returns the URL of a picture under review with a signature that is valid for some time after `signedAt`. */
function signedPicture(signedAt: Date, validSeconds: number): string {
  // Removes hyphens, colons and the fraction of a second: `2020-01-01T00:00:00.000Z` becomes
  // `20200101T000000Z`.
  const date = signedAt.toISOString().replace(/[-:]|\.\d+/g, '');
  return `${pictureUnderReview}?x-oss-date=${date}&x-oss-expires=${validSeconds}&x-oss-signature=a`;
}

/** Like `signedPicture`, but the URL contains only the time when the signature expires. */
const pictureSignedUntil = (unixSeconds: number) =>
  `${pictureUnderReview}?x-oss-expires=${unixSeconds}&x-oss-signature=a`;

describe('openMedia', () => {
  // Both variables are assigned anew before each test, so the helpers below read them when they
  // are called and don't capture them earlier.
  let services: Services;
  let calls: string[];

  /** Starts an app whose cache contains one file. Each download returns its own URL as the file's content. */
  beforeEach(async () => {
    ({ services, calls } = await startTestApp({
      preferences: { token: crypto.randomUUID() },
      backEnd: (router) =>
        router.service(Oss, {
          // The host `signed` occurs in no other URL here, so it proves that a file was loaded
          // through a new signature. The path shows which object key was requested.
          getSignedURL: ({ objectKey }) => ({ signedUrl: `https://signed/${objectKey}` }),
        }),
    }));
    // The key comes from the app's own function, and the content differs from any URL, so a cache
    // hit can't be confused with a download.
    const cached = new Map([[imageCacheKeyFromUrl(cachedChatPicture), new Blob(['cached'])]]);
    const mediaCache: Pick<MediaCache, 'find' | 'load'> = {
      find: async (key) => cached.get(key),
      // Checks the cache first, like a real load would have to for the cached chat picture to open
      // without a download.
      load: async (url, key) => cached.get(key) ?? new Blob([url]),
    };
    // Replaces only these two methods and keeps the object itself, so code that already holds a
    // reference to the cache uses them too.
    Object.assign(services.device.mediaCache, mediaCache);
  });

  const open = async (reference: string) => (await services.openMedia(reference)).text();
  const signatureRequests = () => calls.filter((call) => call === 'GetSignedURL');
  // Calculated once while the tests are being defined, because the tables below need it. The valid
  // signature therefore gets a margin of 60 seconds, whereas the expired one can only get older.
  const nowSeconds = Math.floor(Date.now() / 1000);

  it('reads a local file from the phone', async () => {
    const { path } = await services.device.files.add(new Blob(['on the phone']));
    expect(await open(path)).toBe('on the phone');
  });

  it('rejects if a local file was deleted', async () => {
    await expect(open('local:gone')).rejects.toThrow('The media file was not found');
  });

  // The downloaded URL must equal the given one, including its signature parameters. An unsigned
  // picture under review is also opened as it is.
  it.each([
    ['a public picture', publicPicture],
    ['a picture under review that the server hasn’t signed', pictureUnderReview],
    ['a picture whose signature is still valid', pictureSignedUntil(nowSeconds + 60)],
    ['a picture that was signed just now', signedPicture(new Date(), 60)],
  ])('requests no new signed URL for %s', async (_, url) => {
    expect(await open(url)).toBe(url);
    expect(signatureRequests()).toEqual([]);
  });

  // The chat URL and the upload's object path both lead to the key `picture.jpg`, so the host and
  // the path's first segment aren't part of the key.
  it.each([
    // Signatures expire on pages that stay open for hours.
    ['a picture whose signature has just expired', pictureSignedUntil(nowSeconds - 1)],
    ['a picture that was signed long ago', signedPicture(new Date('2020-01-01'), 3600)],
    ['a picture in a chat', chatPicture],
    ['the object path of an upload', 'quon-audit-test/picture.jpg'],
  ])('requests a new signed URL for %s', async (_, reference) => {
    expect(await open(reference)).toBe('https://signed/picture.jpg');
    expect(signatureRequests()).toHaveLength(1);
  });

  it('requests no signed URL for a chat picture that is already cached', async () => {
    expect(await open(cachedChatPicture)).toBe('cached');
    expect(signatureRequests()).toEqual([]);
  });

  // The cached picture is opened first to show that the option still permits hits. The other one
  // must be rejected, although the fake `load` could deliver it.
  it('throws an error for an uncached file if the caller allows only cached files', async () => {
    const openCached = async (url: string) => (await services.openMedia(url, { fromCacheOnly: true })).text();
    expect(await openCached(cachedChatPicture)).toBe('cached');
    await expect(openCached(chatPicture)).rejects.toThrow('The media file was not found');
  });
});
