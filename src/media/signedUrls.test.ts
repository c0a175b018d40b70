import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { type GetSignedURLRequest, Oss } from '@/api/schema/gen/third/v1/third_pb';
import { signUrlIfNeeded } from './signedUrls';

const picture = (name: string | number) => `https://oss.quon.test/ui/${name}.jpg`;

function startApp() {
  const requests: Omit<GetSignedURLRequest, '$typeName' | '$unknown'>[] = [];
  const { session } = fakeApi((router) =>
    router.service(Oss, {
      getSignedURL: ({ objectKey, width, bucketName }) => {
        requests.push({ objectKey, width, bucketName });
        return { signedUrl: `signed ${requests.length}` };
      },
    }),
  );
  session.token = crypto.randomUUID();
  return { requests, session };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it('signUrlIfNeeded requests signatures only for protected files, with the size from their address', async () => {
  const { requests } = startApp();
  await signUrlIfNeeded(`${picture(1)}?x-oss-process=image/resize,w_750`);
  await signUrlIfNeeded('https://media.quon.test/media/20250618/7_1.jpg?x-oss-process=image/blur');
  expect(requests).toEqual([
    { objectKey: 'ui/1.jpg', width: 750, bucketName: '' },
    { objectKey: 'media/20250618/7_1.jpg', width: 0, bucketName: 'quon-im' },
  ]);
  const usableUrls = [
    'https://cdn.quon.test/ui/1.jpg',
    `${picture(1)}?x-oss-signature=a`,
    'quon-audit-test/ui/1.jpg',
  ];
  expect(await Promise.all(usableUrls.map(signUrlIfNeeded))).toEqual(usableUrls);
  expect(await signUrlIfNeeded('https://oss.quon.test/')).toBeUndefined();
  expect(requests).toHaveLength(2);
});

it('signUrlIfNeeded caches at most 100 signed URLs, for an hour and for one account', async () => {
  const { requests, session } = startApp();
  const sign = async (name: string | number) => {
    await signUrlIfNeeded(picture(name));
    return requests.length;
  };
  expect(await sign('a')).toBe(1);
  vi.advanceTimersByTime(59 * 60_000);
  expect(await sign('a')).toBe(1);
  vi.advanceTimersByTime(60_000);
  expect(await sign('a')).toBe(2);
  session.token = 'somebody else';
  expect(await sign('a')).toBe(3);
  for (let other = 0; other < 99; other++) await sign(other);
  expect(await sign('a')).toBe(102);
  expect(await sign('b')).toBe(103);
  expect(await sign('a')).toBe(104);
  // The user can set the phone's clock back.
  vi.setSystemTime(Date.now() - 8 * 60 * 60_000);
  expect(await sign('a')).toBe(105);
});
