import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Channel } from '@/api/schema/gen/im/v1/im_pb';
import { ImageCheckResult, Text } from '@/api/schema/gen/imrisk/v1/imrisk_pb';
import { Sts } from '@/api/schema/gen/third/v1/third_pb';
import type { VideoWork } from '@/device/videos/videos';
import { respondToUploads, stubUploads, uploads } from '@/media/upload/fakeUploads';
import { startTestApp } from '@/start/startTestApp';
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

const compressVideoToSize = vi.hoisted(() => vi.fn(async (file: Blob, ..._work: unknown[]) => file));
vi.mock('@/device/videos/videos', () => ({ compressVideoToSize }));
const compressImageToSize = vi.hoisted(() => vi.fn(async (file: Blob, ..._work: unknown[]) => file));
vi.mock('@/device/pictures/pictures', () => ({ compressImageToSize }));

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2025-06-18T08:30:00Z'), toFake: ['Date'] });
  stubUploads();
  respondToUploads();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function startChat() {
  const checkRequests: unknown[] = [];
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
  const { path } = await services.device.files.add(new Blob(['a file'], { type: 'audio/mp4;codecs=mp4a' }));
  const send = async (body: MessageContent, channelId = 'quon-8', signal?: AbortSignal) => {
    const message = { body, channelId, channelType: 1 } as MessageRecord;
    const result = await uploadAttachment(services, message, undefined, signal);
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

const address = (folder: string, ending: string) =>
  expect.stringMatching(
    new RegExp(`^https://media.quon.test/${folder}/20250618/7_\\d{13}_\\d\\d?\\.${ending}$`),
  );

it('uploads the files of all kinds of messages, and returns their URLs', async () => {
  const { path: localPath, send } = await startChat();
  expect(await send(ImageContent.create({ localPath }))).toMatchObject({
    localPath,
    url: address('media', 'jpg'),
  });
  expect(await send(VoiceContent.create({ localPath }))).toMatchObject({
    localPath,
    url: address('media', 'm4a'),
  });
  expect(await send(VideoContent.create({ localPath, coverLocalPath: localPath }))).toMatchObject({
    coverUrl: address('media', 'jpg'),
    url: address('media', 'mp4'),
  });
  expect(await send(FlameContent.create({ localPath }))).toMatchObject({ url: address('flame', 'jpg') });
  expect(await send(ExchangeContent.create({ localPath }))).toMatchObject({
    id: 'exchange with 8',
    url: address('flame', 'jpg'),
  });
});

it('limits the shorter side of photos to 3000 pixels, and the width of panoramas to 4000', async () => {
  const { path: localPath, send } = await startChat();
  compressImageToSize.mockClear();
  await send(ImageContent.create({ localPath, width: 6120, height: 8160 }));
  await send(ImageContent.create({ localPath, width: 16_000, height: 3800 }));
  await send(ImageContent.create({ localPath, width: 1080, height: 20_000 }));
  // A picture is reduced until one side reaches its bound. The other side may be longer.
  expect(compressImageToSize.mock.calls.map(([, , bounds]) => bounds)).toEqual([
    { width: 3000, height: 3000 },
    { width: 3000, height: 950 },
    { width: 1080, height: 3000 },
  ]);
});

it('uploads nothing if the message can’t be sent, such as a photo swap in a group or a video without cover', async () => {
  const { path: localPath, send } = await startChat();
  await expect(send(ExchangeContent.create({ localPath }), 'a group')).rejects.toThrow();
  await expect(send(VideoContent.create({ localPath, coverLocalPath: 'gone' }))).rejects.toThrow();
  expect(uploads).toEqual([]);
});

it('stops the compression of a video when its message is deleted', async () => {
  const { path, send } = await startChat();
  compressVideoToSize.mockClear().mockImplementationOnce((_file, _megabytes, work) => {
    const { signal } = work as VideoWork;
    return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
  });
  const abortController = new AbortController();
  const video = VideoContent.create({ localPath: path, coverLocalPath: path });
  const sent = send(video, 'quon-8', abortController.signal);
  await vi.waitFor(() => expect(compressVideoToSize).toHaveBeenCalled());
  abortController.abort(new Error('Taken back'));
  await expect(sent).rejects.toThrow('Taken back');
});

it('checks pictures until five were accepted, except those for the customer service', async () => {
  const { path: localPath, send, checkRequests, setCheckResult } = await startChat();
  await send(ImageContent.create({ localPath }), 'quon-30');
  expect(checkRequests).toEqual([]);
  const { url } = (await send(ImageContent.create({ localPath })))!;
  const objectKey = url.replace('https://media.quon.test/', '');
  expect(checkRequests).toEqual([
    { objectKey, bucketName: 'quon-im', channelId: 'quon-8', detectId: '71750235400' },
  ]);
  for (let count = 2; count <= 4; count++) await send(FlameContent.create({ localPath }));
  setCheckResult(ImageCheckResult.REJECT);
  await send(ImageContent.create({ localPath }));
  expect(await send(ImageContent.create({ localPath }))).toMatchObject({ url: address('media', 'jpg') });
  expect(checkRequests).toHaveLength(6);
});

it('shows no error if an uploaded photo can’t be checked', async () => {
  const { path: localPath, send, checkRequests, setCheckResult } = await startChat();
  setCheckResult(undefined);
  await send(ImageContent.create({ localPath }));
  await vi.waitFor(() => expect(checkRequests).toHaveLength(1));
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(overlay.toast).toBeUndefined();
});
