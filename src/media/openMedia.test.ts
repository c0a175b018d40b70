import { expect, it } from 'vitest';
import { Oss } from '@/api/schema/gen/third/v1/third_pb';
import type { MediaCache } from '@/device/mediaCache';
import { startTestApp } from '@/start/startTestApp';

it('finds a file by every name that the app has for it, and asks for a signature only where one opens it', async () => {
  const { services, calls } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
    backEnd: (router) =>
      router.service(Oss, {
        getSignedURL: ({ objectKey }) => ({ signedUrl: `https://signed/${objectKey}` }),
      }),
  });
  const { device, openMedia } = services;
  const kept = new Map<string, Blob>([['chat/flame/kept.jpg', new Blob(['kept'])]]);
  device.mediaCache = {
    find: async (key: string) => kept.get(key),
    load: async (url: string, key: string) => kept.get(key) ?? new Blob([url]),
  } as unknown as MediaCache;
  const open = async (reference: string) => (await openMedia(reference)).text();
  const { path } = await device.files.add(new Blob(['on the phone']));

  expect(await open(path)).toBe('on the phone');
  await expect(open('local:gone')).rejects.toThrow();
  expect(await open('https://cdn.quon.test/pi/1.jpg')).toBe('https://cdn.quon.test/pi/1.jpg');
  expect(await open('https://oss.quon.test/pi/2.jpg')).toBe('https://oss.quon.test/pi/2.jpg');
  expect(await open('https://media.quon.test/flame/kept.jpg')).toBe('kept');
  const old = (name: string) => openMedia(`https://media.quon.test/flame/${name}`, true);
  expect(await (await old('kept.jpg')).text()).toBe('kept');
  await expect(old('3.jpg')).rejects.toThrow();
  const signed = (name: number, query: string) =>
    `https://cdn.quon.test/ci/${name}.jpg?${query}&x-oss-signature=a`;
  const now = Math.floor(Date.now() / 1000);
  const today = new Date().toISOString().replace(/[-:]|\.\d+/g, '');
  for (const query of [`x-oss-expires=${now + 60}`, `x-oss-date=${today}&x-oss-expires=60`])
    expect(await open(signed(5, query))).toBe(signed(5, query));
  expect(calls.filter((call) => call === 'getSignedURL')).toEqual([]);
  // They stood on a page that was left open for hours.
  expect(await open(signed(5, `x-oss-expires=${now - 1}`))).toBe('https://signed/ci/5.jpg');
  expect(await open(signed(6, 'x-oss-date=20260514T080000Z&x-oss-expires=3600'))).toBe(
    'https://signed/ci/6.jpg',
  );
  expect(await open('https://media.quon.test/flame/3.jpg')).toBe('https://signed/flame/3.jpg');
  expect(await open('quon-audit-test/ui/4.jpg')).toBe('https://signed/ui/4.jpg');
});
