import { beforeEach, describe, expect, it } from 'vitest';
import { Oss } from '@/api/schema/gen/third/v1/third_pb';
import type { Services } from '@/app/services';
import type { MediaCache } from '@/device/mediaCache';
import { startTestApp } from '@/test/startTestApp';

describe('openMedia', () => {
  let services: Services;
  let calls: string[];

  /** Starts an app whose cache contains one file. Each download returns its own URL as the file's content. */
  beforeEach(async () => {
    ({ services, calls } = await startTestApp({
      preferences: { token: crypto.randomUUID() },
      backEnd: (router) =>
        router.service(Oss, {
          getSignedURL: ({ objectKey }) => ({ signedUrl: `https://signed/${objectKey}` }),
        }),
    }));
    const cached = new Map<string, Blob>([['chat/flame/cached.jpg', new Blob(['cached'])]]);
    const mediaCache: Pick<MediaCache, 'find' | 'load'> = {
      find: async (key) => cached.get(key),
      load: async (url, key) => cached.get(key) ?? new Blob([url]),
    };
    Object.assign(services.device.mediaCache, mediaCache);
  });

  const open = async (reference: string) => (await services.openMedia(reference)).text();
  const signatureRequests = () => calls.filter((call) => call === 'GetSignedURL');

  const now = Math.floor(Date.now() / 1000);
  const today = new Date().toISOString().replace(/[-:]|\.\d+/g, '');
  const signed = (query: string) => `https://cdn.quon.test/ci/5.jpg?${query}&x-oss-signature=a`;

  it('reads a local file from the phone', async () => {
    const { path } = await services.device.files.add(new Blob(['on the phone']));
    expect(await open(path)).toBe('on the phone');
  });

  it('rejects if a local file was deleted', async () => {
    await expect(open('local:gone')).rejects.toThrow('The media file was not found');
  });

  it.each([
    ['a public picture', 'https://cdn.quon.test/pi/1.jpg'],
    ['a picture under review that the server hasn’t signed', 'https://oss.quon.test/pi/2.jpg'],
    ['a picture whose signature is still valid', signed(`x-oss-expires=${now + 60}`)],
    ['a picture that was signed just now', signed(`x-oss-date=${today}&x-oss-expires=60`)],
  ])('requests no new signed URL for %s', async (_, url) => {
    expect(await open(url)).toBe(url);
    expect(signatureRequests()).toEqual([]);
  });

  it.each([
    // Signatures expire on pages that stay open for hours.
    [
      'a picture whose signature has just expired',
      signed(`x-oss-expires=${now - 1}`),
      'https://signed/ci/5.jpg',
    ],
    [
      'a picture that was signed long ago',
      signed('x-oss-date=20260514T080000Z&x-oss-expires=3600'),
      'https://signed/ci/5.jpg',
    ],
    ['a file in a chat', 'https://media.quon.test/flame/3.jpg', 'https://signed/flame/3.jpg'],
    ['the object path of an upload', 'quon-audit-test/ui/4.jpg', 'https://signed/ui/4.jpg'],
  ])('requests a new signed URL for %s', async (_, reference, signedUrl) => {
    expect(await open(reference)).toBe(signedUrl);
    expect(signatureRequests()).toHaveLength(1);
  });

  it('requests no signed URL for a chat file that is already cached', async () => {
    expect(await open('https://media.quon.test/flame/cached.jpg')).toBe('cached');
    expect(signatureRequests()).toEqual([]);
  });

  it('throws an error for an uncached file if the caller allows only cached files', async () => {
    const openCached = (name: string) =>
      services.openMedia(`https://media.quon.test/flame/${name}`, { fromCacheOnly: true });
    expect(await (await openCached('cached.jpg')).text()).toBe('cached');
    await expect(openCached('3.jpg')).rejects.toThrow('The media file was not found');
  });
});
