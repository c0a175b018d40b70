import { ImChannel } from '@/api/client/im';
import { ImriskText } from '@/api/client/imrisk';
import { ImageCheckResult } from '@/api/schema/gen/imrisk/v1/imrisk_pb';
import type { Services } from '@/app/services';
import { isLocalPath } from '@/device/files';
import { compressImageToSize } from '@/device/pictures/pictures';
import { compressVideoToSize } from '@/device/videos/videos';
import { systemAccounts } from '@/im/client/systemAccounts';
import type { OnProgress } from '@/media/upload/objectStore';
import { uploadChatFile } from '@/media/upload/uploadChatFile';
import type { UploadResult } from '../client/messages/ImApi';
import type { MessageRecord } from '../client/store/records';
import {
  BasicImageContent,
  BasicVideoContent,
  BasicVoiceContent,
  ExchangeContent,
  FlameContent,
  ImageContent,
  isMediaContent,
  VideoContent,
  VoiceContent,
} from '../contents';

type Needed = Pick<Services, 'device' | 'store' | 'currentUser' | 'reportError'>;

/** The shorter side of a photo. Nobody sees more of it: it would only take long, and cost its quality. */
const FINEST = 3000;
/** Chats show no photo wider. Panoramas are, and would get stripes in their skies. */
const WIDEST = 4000;
/** The bounds of a picture that is looked at once. */
const BURNING = { width: 1500, height: 1500 };
/** In megabytes. */
const VIDEO_SIZE = 5;
/** Of the whole way, as the user sees it. */
const COMPRESSING = 0.5;
/** A user whose first pictures were fine is trusted. */
const CHECKED = 5;

/**
 * Uploads the files of a chat message. Gives its content with their addresses; fails when one doesn't arrive.
 */
export async function uploadAttachment(
  services: Needed,
  message: MessageRecord,
  onProgress: (share: number) => void = () => {},
  signal?: AbortSignal,
): Promise<UploadResult> {
  const { body } = message;
  if (!isMediaContent(body)) throw new Error('There is no file in it');
  const read = (path: string) => readFile(services, path);
  const onBytes: OnProgress = (sent, total) => onProgress(sent / total);
  const uploadBurning = async (path: string) =>
    uploadChatFile.burnImage(await compressImageToSize(await read(path), 1, BURNING), onBytes, signal);
  switch (body.type) {
    case ImageContent.type: {
      const { width, height, localPath } = body;
      const bounds = {
        width: Math.min(width, FINEST),
        height: Math.min(height, FINEST, Math.round((height * WIDEST) / width)),
      };
      const url = await uploadChatFile.image(
        await compressImageToSize(await read(localPath), 1, bounds),
        onBytes,
        signal,
      );
      // Pictures for the customer service aren't checked.
      if (message.channelId !== systemAccounts.support) checkImage(services, message, url);
      return { content: { ...body, url } };
    }
    case VoiceContent.type:
      return {
        content: { ...body, url: await uploadChatFile.voice(await read(body.localPath), onBytes, signal) },
      };
    case VideoContent.type: {
      // The cover first: it is small, and without it the video would have been sent in vain.
      const coverUrl = await uploadChatFile.image(await read(body.coverLocalPath), undefined, signal);
      const video = await compressVideoToSize(await read(body.localPath), VIDEO_SIZE, {
        onProgress: (share) => onProgress(share * COMPRESSING),
        signal,
      });
      const onVideoBytes: OnProgress = (sent, total) =>
        onProgress(COMPRESSING + (1 - COMPRESSING) * (sent / total));
      const url = await uploadChatFile.video(video, onVideoBytes, signal);
      return { content: { ...body, coverUrl, url } };
    }
    case FlameContent.type: {
      const url = await uploadBurning(body.localPath);
      checkImage(services, message, url);
      return { content: { ...body, url } };
    }
    case ExchangeContent.type: {
      const id = body.id || (await prepareExchange(message.channelId));
      return { content: { ...body, id, url: await uploadBurning(body.localPath) } };
    }
    case BasicImageContent.type:
    case BasicVoiceContent.type:
    case BasicVideoContent.type:
      throw new Error(`The app sends no messages of type ${body.type}`);
  }
}

async function readFile({ device }: Needed, path: string): Promise<Blob> {
  const file = isLocalPath(path) ? await device.files.find(path) : undefined;
  if (!file) throw new Error('The file has left the phone');
  return file;
}

async function prepareExchange(channelId: string): Promise<string> {
  const toUserId = Number(channelId.replace('quon-', ''));
  const exchange = Number.isInteger(toUserId) && (await ImChannel.prepareImageExchange({ toUserId }));
  if (!exchange) throw new Error('The exchange could not begin');
  return exchange.exchangeId;
}

/** Nobody waits for the verdict: it only tells whether the user's next pictures are checked, too. */
async function checkImage(services: Needed, message: MessageRecord, imageUrl: string): Promise<void> {
  const { store, currentUser, reportError } = services;
  const key = currentUser.userKey('_audit_image_times');
  if (store.getInt(key) >= CHECKED) return;
  const { channelId, channelType } = message;
  const detectId = `${currentUser.userId}${Math.floor(Date.now() / 1000)}`;
  try {
    const reply = await ImriskText.checkChatImage({ channelId, channelType, detectId, imageUrl });
    const isFine = reply && ![reply.imageResult, reply.textResult].includes(ImageCheckResult.REJECT);
    if (isFine) await store.setInt(key, store.getInt(key) + 1);
  } catch (error) {
    reportError(error);
  }
}
