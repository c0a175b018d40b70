/*
 * Tests which URLs get a signature and how long a signed one is reused. A fake server records each
 * request and numbers its answers, so the returned text tells whether a result came from the cache
 * or from a new request. Fake timers control the age of cached entries.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { type GetSignedURLRequest, Oss } from '@/api/schema/gen/third/v1/third_pb';
import { signUrlIfNeeded } from './signedUrls';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
/**
 * Repeats the limit in signedUrls.ts, which isn't exported, so both must change together.
 */
const MAX_CACHED_URLS = 100;

/** Returns the URL of a picture under review, which needs a signature. */
const pictureUrl = (name: string | number) => `https://oss.quon.test/ui/${name}.jpg`;

describe('signUrlIfNeeded', () => {
  let requests: Pick<GetSignedURLRequest, 'objectKey' | 'width' | 'bucketName'>[];
  let session: ReturnType<typeof fakeApi>['session'];

  beforeEach(() => {
    vi.useFakeTimers();
    requests = [];
    ({ session } = fakeApi((router) =>
      router.service(Oss, {
        getSignedURL: ({ objectKey, width, bucketName }) => {
          requests.push({ objectKey, width, bucketName });
          // The number counts requests within one test: "signed 2" proves that a second request
          // was made.
          return { signedUrl: `signed ${requests.length}` };
        },
      }),
    ));
    // The module's cache outlives each test. Its keys begin with the token, so a fresh token keeps
    // entries of earlier tests from being found.
    session.token = crypto.randomUUID();
  });
  afterEach(() => void vi.useRealTimers());

  it('requests a signature for a picture under review', async () => {
    await signUrlIfNeeded(`${pictureUrl(1)}?x-oss-process=image/resize,w_750`);
    expect(requests).toEqual([{ objectKey: 'ui/1.jpg', width: 750, bucketName: '' }]);
  });

  it('uses the chat storage bucket when it requests a signature for a chat file', async () => {
    await signUrlIfNeeded('https://media.quon.test/media/20250618/7_1.jpg?x-oss-process=image/blur');
    expect(requests).toEqual([{ objectKey: 'media/20250618/7_1.jpg', width: 0, bucketName: 'quon-im' }]);
  });

  it.each([
    ['a public URL', 'https://cdn.quon.test/ui/1.jpg'],
    ['a signed URL', `${pictureUrl(1)}?x-oss-signature=a`],
    ['an object path', 'quon-audit-test/ui/1.jpg'],
  ])('returns %s unchanged', async (_, url) => {
    expect(await signUrlIfNeeded(url)).toBe(url);
    expect(requests).toEqual([]);
  });

  it('resolves to undefined for a URL without a path', async () => {
    expect(await signUrlIfNeeded('https://oss.quon.test/')).toBeUndefined();
    expect(requests).toEqual([]);
  });

  it('reuses a signed URL for an hour', async () => {
    await signUrlIfNeeded(pictureUrl('a'));
    vi.advanceTimersByTime(59 * MINUTE_MS);
    expect(await signUrlIfNeeded(pictureUrl('a'))).toBe('signed 1');
    // The age is now exactly 60 minutes. The entry must be younger than that to be reused, so this
    // call requests again.
    vi.advanceTimersByTime(MINUTE_MS);
    expect(await signUrlIfNeeded(pictureUrl('a'))).toBe('signed 2');
  });

  it('doesn’t reuse the signed URLs of another account', async () => {
    await signUrlIfNeeded(pictureUrl('a'));
    session.token = 'another account';
    expect(await signUrlIfNeeded(pictureUrl('a'))).toBe('signed 2');
  });

  it('doesn’t reuse a signed URL if the phone’s clock was set back', async () => {
    await signUrlIfNeeded(pictureUrl('a'));
    // The entry now lies 8 hours in the future. A plain difference would be negative and pass as
    // fresh; the absolute one exceeds an hour.
    vi.setSystemTime(Date.now() - 8 * HOUR_MS);
    expect(await signUrlIfNeeded(pictureUrl('a'))).toBe('signed 2');
  });

  it('caches only the newest 100 signed URLs', async () => {
    for (let number = 1; number <= MAX_CACHED_URLS; number++) await signUrlIfNeeded(pictureUrl(number));
    // This hit makes no request and doesn't move the entry, so picture 1 remains the oldest.
    expect(await signUrlIfNeeded(pictureUrl(1))).toBe('signed 1');
    // Request 101 exceeds the limit and evicts picture 1 only. Picture 2 is therefore still
    // cached, and asking for picture 1 again becomes request 102.
    await signUrlIfNeeded(pictureUrl('one more'));
    expect(await signUrlIfNeeded(pictureUrl(2))).toBe('signed 2');
    expect(await signUrlIfNeeded(pictureUrl(1))).toBe(`signed ${MAX_CACHED_URLS + 2}`);
  });
});
