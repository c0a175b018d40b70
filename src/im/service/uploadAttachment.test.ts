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
  const asked: unknown[] = [];
  let verdict: ImageCheckResult | undefined = ImageCheckResult.PASS;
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
        asked.push({ objectKey, bucketName, channelId, detectId });
        if (verdict === undefined) throw new ConnectError('审核繁忙', Code.Internal);
        return { imageResult: verdict };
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
    asked,
    path,
    send,
    judge: (result?: ImageCheckResult) => {
      verdict = result;
    },
  };
}

const address = (folder: string, ending: string) =>
  expect.stringMatching(
    new RegExp(`^https://media.quon.test/${folder}/20250618/7_\\d{13}_\\d\\d?\\.${ending}$`),
  );

it('puts the addresses of its files into a message of each kind', async () => {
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

it('sends a huge photo as fine as others see it, and a long screenshot as it is', async () => {
  const { path: localPath, send } = await startChat();
  compressImageToSize.mockClear();
  await send(ImageContent.create({ localPath, width: 6120, height: 8160 }));
  await send(ImageContent.create({ localPath, width: 16_000, height: 3800 }));
  await send(ImageContent.create({ localPath, width: 1080, height: 20_000 }));
  // The picture stays as large as one of the two bounds asks for.
  expect(compressImageToSize.mock.calls.map(([, , bounds]) => bounds)).toEqual([
    { width: 3000, height: 3000 },
    { width: 3000, height: 950 },
    { width: 1080, height: 3000 },
  ]);
});

it('uploads nothing that could not be sent', async () => {
  const { path: localPath, send } = await startChat();
  await expect(send(ExchangeContent.create({ localPath }), 'a group')).rejects.toThrow();
  await expect(send(VideoContent.create({ localPath, coverLocalPath: 'gone' }))).rejects.toThrow();
  expect(uploads).toEqual([]);
});

it('a video that is taken back while it is made smaller holds up no other file', async () => {
  const { path, send } = await startChat();
  compressVideoToSize.mockClear().mockImplementationOnce((_file, _megabytes, work) => {
    const { signal } = work as VideoWork;
    return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
  });
  const withdrawal = new AbortController();
  const video = VideoContent.create({ localPath: path, coverLocalPath: path });
  const sent = send(video, 'quon-8', withdrawal.signal);
  await vi.waitFor(() => expect(compressVideoToSize).toHaveBeenCalled());
  withdrawal.abort(new Error('Taken back'));
  await expect(sent).rejects.toThrow('Taken back');
});

it('has pictures checked until five were fine, but not those for the customer service', async () => {
  const { path: localPath, send, asked, judge } = await startChat();
  await send(ImageContent.create({ localPath }), 'quon-30');
  expect(asked).toEqual([]);
  const { url } = (await send(ImageContent.create({ localPath })))!;
  const objectKey = url.replace('https://media.quon.test/', '');
  expect(asked).toEqual([{ objectKey, bucketName: 'quon-im', channelId: 'quon-8', detectId: '71750235400' }]);
  for (let fine = 2; fine <= 4; fine++) await send(FlameContent.create({ localPath }));
  judge(ImageCheckResult.REJECT);
  await send(ImageContent.create({ localPath }));
  expect(await send(ImageContent.create({ localPath }))).toMatchObject({ url: address('media', 'jpg') });
  expect(asked).toHaveLength(6);
});

it('tells nobody whose photo has gone up that it could not be checked', async () => {
  const { path: localPath, send, asked, judge } = await startChat();
  judge(undefined);
  await send(ImageContent.create({ localPath }));
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(overlay.toast).toBeUndefined();
});
