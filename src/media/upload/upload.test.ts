/*
 * Drives uploads through a fake API that issues credentials and a stub in which a test answers the
 * requests to the object store. The clock stands at 08:30:00, one minute before the credential
 * expires, so dates, names and expiry are predictable. Credential ids count up from `id-1`, and
 * the id in the authorization header shows whether a credential was reused or fetched again. The
 * offset that `storeClock` learns is module state shared by these tests, so those that expect
 * 08:30 or an unexpired credential come before the one that moves it.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { Sts } from '@/api/schema/gen/third/v1/third_pb';
import { nextUpload, respondToUploads, stubUploads, uploads } from './fakeUploads';
import { signRequest } from './objectStore';
import { uploadCompressed, uploadVideo } from './uploadImage';

const file = new Blob(['a picture']);
const { signal } = new AbortController();
const credential = {
  accessKeyId: 'id-1',
  accessKeySecret: 'secret-1',
  expiration: '2025-06-18T08:31:00Z',
  securityToken: 'token-1',
};

/**
 * The counter belongs to one app, so each test starts again at `id-1`. Each call to the API
 * returns the next id with the same expiration.
 */
function startApp() {
  let issued = 0;
  const getAliCredential = () => ({ ...credential, accessKeyId: `id-${++issued}` });
  return fakeApi((router) => router.service(Sts, { getAliCredential }));
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2025-06-18T08:30:00Z') });
  stubUploads();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// The signature covers the date, so the expected value holds only at the fixed time of 08:30:00
// and while the store's clock offset is zero. A change to the credential's secret or the path
// needs a newly computed signature too.
it('signRequest adds the signature that the object store’s documentation prescribes', () => {
  const headers = {
    'content-type': 'image/jpeg',
    'x-oss-storage-class': 'Standard',
    'x-oss-forbid-overwrite': 'false',
    'x-oss-object-acl': 'default',
  };
  // The expected signature was created with openssl.
  expect(signRequest(credential, '/quon-im/media/7.jpg', headers)).toEqual({
    ...headers,
    'x-oss-date': 'Wed, 18 Jun 2025 08:30:00 GMT',
    'x-oss-security-token': 'token-1',
    authorization: 'OSS id-1:gxSRsgctOQAHpY7zKrK6kdeq6zo=',
  });
});

// The uploads start while the clock stands still, yet the expected times end in 000, 001 and 002:
// a name moves on by a millisecond rather than repeat one. `ci` is the letter of the comment kind
// plus `i`, and `pv` is the fixed folder of videos.
it('the path of an upload contains its kind, month and owner, and is unique', async () => {
  startApp();
  respondToUploads();
  const paths = await Promise.all([
    uploadCompressed(file, 'comment', { signal }),
    uploadCompressed(file, 'comment', { signal }),
    uploadVideo(file, { signal }),
  ]);
  expect(paths).toEqual([
    expect.stringMatching(/^quon-audit-test\/ci\/2025-06\/7_1750235400000_\d\d?\.jpg$/),
    expect.stringMatching(/^quon-audit-test\/ci\/2025-06\/7_1750235400001_\d\d?\.jpg$/),
    expect.stringMatching(/^quon-audit-test\/pv\/2025-06\/7_1750235400002_\d\d?\.mp4$/),
  ]);
});

it('an upload request contains the file’s path, type and name', async () => {
  startApp();
  respondToUploads();
  const path = await uploadVideo(file, { signal });
  // The returned path starts with the bucket, but in the request's URL the bucket is part of the
  // host.
  const video = path.replace('quon-audit-test/', '');
  expect(uploads[0]).toMatchObject({
    url: `https://quon-audit-test.oss.quon.test/${video}`,
    headers: {
      'content-type': 'video/mp4',
      'content-disposition': `attachment; filename=${video.split('/').at(-1)}`,
    },
  });
});

describe('the upload credential', () => {
  /** Uploads a file, and returns the id of the credential that signed the request. */
  const usedId = async () => {
    // Awaiting the upload here would hang, because it settles only after the test has answered its
    // request.
    const upload = uploadVideo(file, { signal });
    const request = await nextUpload();
    request.respond(200);
    await upload;
    return request.headers.authorization!.match(/OSS (.*):/)![1];
  };

  // The expiration itself still counts as valid: at 08:31:00 the first credential signs the
  // request, and one second later a new one is fetched.
  it('is reused until it expires', async () => {
    startApp();
    expect(await usedId()).toBe('id-1');
    vi.setSystemTime(credential.expiration);
    expect(await usedId()).toBe('id-1');
    vi.advanceTimersByTime(1000);
    expect(await usedId()).toBe('id-2');
  });

  // `Date.parse('tomorrow')` is NaN, and comparisons with NaN are false, so a plain check for
  // "already expired" would keep such a credential for good.
  it.each([
    [
      'has an invalid expiration date',
      (stored: Map<string, unknown>) => stored.set('oss_expiration', 'tomorrow'),
    ],
    ['is incomplete', (stored: Map<string, unknown>) => stored.delete('oss_key_secret')],
  ])('is replaced if the stored credential %s', async (_, damage) => {
    const { stored } = startApp();
    expect(await usedId()).toBe('id-1');
    // The damage happens after a successful upload, so the test also shows that the next upload
    // reads the stored values again.
    damage(stored);
    expect(await usedId()).toBe('id-2');
  });

  it('is replaced after the object store has refused it', async () => {
    startApp();
    const upload = uploadVideo(file, { signal });
    // This refusal carries no date, so there is no retry with another time: the upload rejects,
    // and the new credential serves the next upload.
    (await nextUpload()).respond(403);
    await expect(upload).rejects.toThrow('403');
    expect(await usedId()).toBe('id-2');
  });

  it('shows no error if it can’t be fetched, because the upload’s caller shows one', async () => {
    const getAliCredential = () => {
      throw new ConnectError('', Code.Unavailable);
    };
    const { ui, toasts } = fakeApi((router) => router.service(Sts, { getAliCredential }));
    ui.isWaiting = true;
    await expect(uploadVideo(file, { signal })).rejects.toThrow(ConnectError);
    expect(toasts).toEqual([]);
  });

  it('isn’t stored if the user logs out before the credential arrives', async () => {
    const { session, stored } = startApp();
    const upload = uploadVideo(file, { signal });
    // `uploadVideo` has run only up to its first wait, so the token disappears while the
    // credential is still on its way. The upload itself completes; just the storing is skipped.
    session.token = '';
    (await nextUpload()).respond(200);
    await upload;
    expect([...stored.keys()]).toEqual([]);
  });
});

it('an upload is retried with the server’s time if the phone’s clock is wrong', async () => {
  startApp();
  const upload = uploadVideo(file, { signal });
  // The store's date is 3,600,000 ms ahead of the phone's, far beyond the 60,000 ms that
  // `learnTime` tolerates, so the refusal leads to a second attempt.
  (await nextUpload()).respond(403, 'Wed, 18 Jun 2025 09:30:00 GMT');
  const secondAttempt = await nextUpload();
  expect(secondAttempt.headers['x-oss-date']).toBe('Wed, 18 Jun 2025 09:30:00 GMT');
  expect(secondAttempt.headers.authorization).toContain('OSS id-2:');
  secondAttempt.respond(200);
  await upload;
  // According to the store's clock, this credential has expired.
  void uploadVideo(file, { signal });
  // The phone's clock still says 08:30, before the expiration at 08:31. The learned hour makes it
  // 09:30, so `id-2` isn't reused.
  expect((await nextUpload()).headers.authorization).toContain('OSS id-3:');
});

it('an upload fails after 60 seconds without progress', async () => {
  startApp();
  const progress: number[] = [];
  const upload = uploadVideo(file, { signal, onProgress: (sentBytes) => progress.push(sentBytes) });
  // The expectation is attached before the timers advance. Otherwise, the rejection would occur
  // without a handler, and the test run would report it as an error.
  const failure = expect(upload).rejects.toThrow('stalled');
  const request = await nextUpload();
  // The three steps take 177 seconds in total, but each pause is shorter than 60 seconds, so the
  // limit must start again with each progress event. Only the silence after the last event ends
  // the upload.
  for (const loaded of [1, 2, 3]) {
    await vi.advanceTimersByTimeAsync(59_000);
    request.upload.onprogress!({ loaded, total: 9 });
  }
  await vi.advanceTimersByTimeAsync(60_000);
  await failure;
  expect(progress).toEqual([1, 2, 3]);
});
