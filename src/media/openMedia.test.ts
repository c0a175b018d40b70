import { expect, it } from 'vitest';
import { Oss } from '@/api/schema/gen/third/v1/third_pb';
import type { MediaCache } from '@/device/mediaCache';
import { startTestApp } from '@/start/startTestApp';

it('openMedia accepts all kinds of references, and requests a signature only for files that need one', async () => {
  const { services, calls } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
    backEnd: (router) =>
      router.service(Oss, {
        getSignedURL: ({ objectKey }) => ({ signedUrl: `https://signed/${objectKey}` }),
      }),
  });
  const { device, openMedia } = services;
  const cached = new Map<string, Blob>([['chat/flame/cached.jpg', new Blob(['cached'])]]);
  device.mediaCache = {
    find: async (key: string) => cached.get(key),
    load: async (url: string, key: string) => cached.get(key) ?? new Blob([url]),
  } as unknown as MediaCache;
  const open = async (reference: string) => (await openMedia(reference)).text();
  const { path } = await device.files.add(new Blob(['on the phone']));

  expect(await open(path)).toBe('on the phone');
  await expect(open('local:gone')).rejects.toThrow();
  expect(await open('https://cdn.quon.test/pi/1.jpg')).toBe('https://cdn.quon.test/pi/1.jpg');
  expect(await open('https://oss.quon.test/pi/2.jpg')).toBe('https://oss.quon.test/pi/2.jpg');
  expect(await open('https://media.quon.test/flame/cached.jpg')).toBe('cached');
  const openFromCache = (name: string) =>
    openMedia(`https://media.quon.test/flame/${name}`, { fromCacheOnly: true });
  expect(await (await openFromCache('cached.jpg')).text()).toBe('cached');
  await expect(openFromCache('3.jpg')).rejects.toThrow();
  const signed = (name: number, query: string) =>
    `https://cdn.quon.test/ci/${name}.jpg?${query}&x-oss-signature=a`;
  const now = Math.floor(Date.now() / 1000);
  const today = new Date().toISOString().replace(/[-:]|\.\d+/g, '');
  for (const query of [`x-oss-expires=${now + 60}`, `x-oss-date=${today}&x-oss-expires=60`])
    expect(await open(signed(5, query))).toBe(signed(5, query));
  expect(calls.filter((call) => call === 'getSignedURL')).toEqual([]);
  // Signatures expire on pages that stay open for hours.
  expect(await open(signed(5, `x-oss-expires=${now - 1}`))).toBe('https://signed/ci/5.jpg');
  expect(await open(signed(6, 'x-oss-date=20260514T080000Z&x-oss-expires=3600'))).toBe(
    'https://signed/ci/6.jpg',
  );
  expect(await open('https://media.quon.test/flame/3.jpg')).toBe('https://signed/flame/3.jpg');
  expect(await open('quon-audit-test/ui/4.jpg')).toBe('https://signed/ui/4.jpg');
});
