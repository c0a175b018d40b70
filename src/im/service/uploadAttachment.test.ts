/*
 * Tests the upload of message attachments with the real `uploadAttachment`, but with fake uploads,
 * a fake backend and compressors that return their input. `startChat` starts the app for one test,
 * stores a file and returns a `send` function that uploads a message body and gives back the
 * resulting content. The tests then compare that content, the arguments of the compressors, the
 * recorded uploads and the moderation requests that reached the backend.
 */
import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ImriskText } from '@/api/client/imrisk';
import { systemAccounts } from '@/api/client/systemAccounts';
import { Channel } from '@/api/schema/gen/im/v1/im_pb';
import { ImageCheckResult, Text } from '@/api/schema/gen/imrisk/v1/imrisk_pb';
import { Sts } from '@/api/schema/gen/third/v1/third_pb';
import type { VideoWork } from '@/device/videos/videos';
import { respondToUploads, stubUploads, uploads } from '@/media/upload/fakeUploads';
import { startTestApp } from '@/test/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import type { MessageRecord } from '../client/store/records';
import {
  ExchangeContent,
  FlameContent,
  ImageContent,
  type MessageContent,
  VideoContent,
  VoiceContent,
} from '../contents';
import { uploadAttachment } from './uploadAttachment';

/**
 * Vitest moves `vi.mock` above the imports, so the mock must be created by `vi.hoisted` to exist
 * when the module factory runs. The rest parameter lets tests read the further arguments of a
 * call.
 */
const compressVideoToSize = vi.hoisted(() => vi.fn(async (file: Blob, ..._work: unknown[]) => file));
vi.mock('@/device/videos/videos', () => ({ compressVideoToSize }));
const compressImageToSize = vi.hoisted(() => vi.fn(async (file: Blob, ..._work: unknown[]) => file));
vi.mock('@/device/pictures/pictures', () => ({ compressImageToSize }));

beforeEach(() => {
  // Only `Date` is faked, so the URLs and detect ids are predictable while real timers still run.
  // `send` would hang if `setTimeout` were faked too.
  vi.useFakeTimers({ now: new Date('2025-06-18T08:30:00Z'), toFake: ['Date'] });
  stubUploads();
  respondToUploads();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * Signs in user 7 and keeps the moderation state local to the call, so tests don't affect each
 * other's requests or results.
 */
async function startChat() {
  const checkRequests: unknown[] = [];
  // While this is undefined, the moderation request fails instead of returning a result.
  let checkResult: ImageCheckResult | undefined = ImageCheckResult.PASS;
  const backEnd = (router: ConnectRouter) => {
    router.service(Sts, {
      getAliCredential: () => ({
        accessKeyId: 'a',
        accessKeySecret: 'b',
        securityToken: 'c',
        expiration: '2030-01-01',
      }),
    });
    router.service(Channel, {
      prepareImageExchange: ({ toUserId }) => ({ exchangeId: `exchange with ${toUserId}` }),
    });
    router.service(Text, {
      checkChatImage: ({ objectKey, bucketName, channelId, detectId }) => {
        // Recorded before the possible error, so failed checks are counted too.
        checkRequests.push({ objectKey, bucketName, channelId, detectId });
        if (checkResult === undefined) throw new ConnectError('审核繁忙', Code.Internal);
        return { imageResult: checkResult };
      },
    });
  };
  const { services } = await startTestApp({
    preferences: { token: 'token-1' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd,
  });
  // This one file serves as photo, voice message, video and cover. The expected endings still
  // differ, so the ending isn't simply taken from the blob's type.
  const { path } = await services.device.files.add(new Blob(['a file'], { type: 'audio/mp4;codecs=mp4a' }));
  const send = async (body: MessageContent, channelId = 'quon-8', { signal } = new AbortController()) => {
    const message = { body, channelId, channelType: 1 } as MessageRecord;
    const result = await uploadAttachment(services, message, () => {}, signal);
    // The moderation check isn't awaited by `uploadAttachment`. This pause gives it time to reach
    // the fake backend before a test looks at the requests.
    await new Promise((resolve) => setTimeout(resolve));
    return 'content' in result ? result.content : undefined;
  };
  return {
    checkRequests,
    path,
    send,
    setCheckResult: (result?: ImageCheckResult) => {
      checkResult = result;
    },
  };
}

/**
 * The name starts with the user's id, 7. The digits after it vary, so only their number is
 * checked.
 */
const urlIn = (folder: 'media' | 'flame', ending: string) =>
  expect.stringMatching(
    new RegExp(`^https://media.quon.test/${folder}/20250618/7_\\d{13}_\\d\\d?\\.${ending}$`),
  );

describe('uploadAttachment', () => {
  // The contents are made by functions because the path is known only after `startChat` has stored
  // the file.
  it.each<[string, (path: string) => MessageContent, object]>([
    ['photo', (localPath) => ImageContent.create({ localPath }), { url: urlIn('media', 'jpg') }],
    ['voice message', (localPath) => VoiceContent.create({ localPath }), { url: urlIn('media', 'm4a') }],
    [
      'video and its cover',
      (localPath) => VideoContent.create({ localPath, coverLocalPath: localPath }),
      { coverUrl: urlIn('media', 'jpg'), url: urlIn('media', 'mp4') },
    ],
    ['snap', (localPath) => FlameContent.create({ localPath }), { url: urlIn('flame', 'jpg') }],
    [
      'photo to swap',
      (localPath) => ExchangeContent.create({ localPath }),
      { id: 'exchange with 8', url: urlIn('flame', 'jpg') },
    ],
  ])('uploads a %s, and returns the URL', async (_, makeContent, expected) => {
    const { path, send } = await startChat();
    expect(await send(makeContent(path))).toMatchObject({ localPath: path, ...expected });
  });

  // For the panorama, the height at the maximum width of 4000 is 3800 * 4000 / 16,000 = 950, which
  // is below 3000 and becomes the height bound. For the photo that value is 5333, so 3000 applies
  // to both sides. The screenshot is narrower than 3000 and keeps its width as the bound.
  it.each([
    ['a photo', { width: 6120, height: 8160 }, { width: 3000, height: 3000 }],
    ['a panorama', { width: 16_000, height: 3800 }, { width: 3000, height: 950 }],
    ['a long screenshot', { width: 1080, height: 20_000 }, { width: 1080, height: 3000 }],
  ])('limits the size of %s', async (_, size, bounds) => {
    const { path: localPath, send } = await startChat();
    compressImageToSize.mockClear();
    await send(ImageContent.create({ localPath, ...size }));
    // A picture is reduced until one side reaches its bound. The other side may be longer.
    expect(compressImageToSize.mock.calls.map(([, , used]) => used)).toEqual([bounds]);
  });

  it('doesn’t upload a photo for a photo swap in a group, where swaps aren’t possible', async () => {
    const { path: localPath, send } = await startChat();
    // "a group" doesn't convert to an integer, so the swap is refused without a request, and
    // before the file is read.
    const sent = send(ExchangeContent.create({ localPath }), 'a group');
    await expect(sent).rejects.toThrow('The server did not start the photo swap');
    expect(uploads).toEqual([]);
  });

  it('doesn’t upload a video whose cover image is missing', async () => {
    const { path: localPath, send } = await startChat();
    // The cover is read before the video, so the missing cover stops the work before anything is
    // compressed or uploaded.
    const sent = send(VideoContent.create({ localPath, coverLocalPath: 'deleted' }));
    await expect(sent).rejects.toThrow('The file is no longer on the phone');
    expect(uploads).toEqual([]);
  });

  it('stops compressing a video when the user deletes the message', async () => {
    const { path, send } = await startChat();
    // This compression settles only when its signal is aborted, so the test passes only if
    // `uploadAttachment` hands the signal on.
    compressVideoToSize.mockClear().mockImplementationOnce((_file, _megabytes, work) => {
      const { signal } = work as VideoWork;
      return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
    });
    const abortController = new AbortController();
    const video = VideoContent.create({ localPath: path, coverLocalPath: path });
    const sent = send(video, 'quon-8', abortController);
    // The cover is uploaded first. An abort before the compression starts would come too early for
    // the listener above.
    await vi.waitFor(() => expect(compressVideoToSize).toHaveBeenCalled());
    abortController.abort(new Error('Taken back'));
    await expect(sent).rejects.toThrow('Taken back');
  });

  it('requests a moderation check for a sent photo', async () => {
    const { path: localPath, send, checkRequests } = await startChat();
    const { url } = (await send(ImageContent.create({ localPath })))!;
    const objectKey = url.replace('https://media.quon.test/', '');
    const userId = 7;
    // With the fixed clock this is "7" followed by the whole seconds, "71750235400".
    const detectId = `${userId}${Date.now() / 1000}`;
    expect(checkRequests).toEqual([{ objectKey, bucketName: 'quon-im', channelId: 'quon-8', detectId }]);
  });

  it('requests no moderation check for a photo that is sent to customer service', async () => {
    const { path: localPath, send, checkRequests } = await startChat();
    await send(ImageContent.create({ localPath }), systemAccounts.support);
    expect(checkRequests).toEqual([]);
  });

  it('skips the moderation check for users who have already sent five accepted pictures', async () => {
    const { path: localPath, send, checkRequests, setCheckResult } = await startChat();
    const sendSnaps = async (count: number) => {
      // Sent one at a time, so that each check can finish before the next picture is sent.
      for (let n = 1; n <= count; n++) await send(FlameContent.create({ localPath }));
    };
    await sendSnaps(4);
    setCheckResult(ImageCheckResult.REJECT);
    await sendSnaps(1);
    setCheckResult(ImageCheckResult.PASS);
    await sendSnaps(2);
    // The rejected picture doesn't count, so only the seventh picture is sent without a check.
    expect(checkRequests).toHaveLength(6);
  });

  it('finishes the upload of a photo without waiting for the moderation check', async () => {
    const { path: localPath, send } = await startChat();
    // This check never settles, so awaiting it would make the test time out.
    vi.spyOn(ImriskText, 'checkChatImage').mockReturnValueOnce(new Promise(() => {}));
    expect(await send(ImageContent.create({ localPath }))).toMatchObject({ url: urlIn('media', 'jpg') });
  });

  it('finishes the upload of a photo that the moderation check rejects', async () => {
    const { path: localPath, send, setCheckResult } = await startChat();
    setCheckResult(ImageCheckResult.REJECT);
    expect(await send(ImageContent.create({ localPath }))).toMatchObject({ url: urlIn('media', 'jpg') });
  });

  it('shows no error if the server can’t run the moderation check of a photo', async () => {
    const { path: localPath, send, checkRequests, setCheckResult } = await startChat();
    setCheckResult(undefined);
    const check = vi.spyOn(ImriskText, 'checkChatImage');
    await send(ImageContent.create({ localPath }));
    // Waits until the failed check has settled, without throwing its error here. Otherwise the
    // toast could be examined too early.
    await Promise.allSettled(check.mock.results.map(({ value }) => value));
    expect(checkRequests).toHaveLength(1);
    expect(overlay.toast).toBeUndefined();
  });
});
