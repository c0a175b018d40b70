import { ImChannel } from '@/api/client/im';
import { systemAccounts } from '@/api/client/systemAccounts';
import type { Services } from '@/app/services';
import { isLocalPath } from '@/device/files';
import { compressImageToSize } from '@/device/pictures/pictures';
import { compressVideoToSize } from '@/device/videos/videos';
import type { UploadOptions } from '@/media/upload/objectStore';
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
import { checkImage } from './checkImage';

type UploadServices = Pick<Services, 'device' | 'store' | 'currentUser' | 'reportError'>;

/**
 * The maximum length of a photo's shorter side, in pixels. Larger photos wouldn't look better, because they
 * need a stronger compression to stay below `MAX_PICTURE_MB`.
 */
const MAX_SHORTER_SIDE = 3000;
/**
 * The maximum width of a photo, in pixels. Wider panoramas need such a strong compression that stripes appear
 * in the sky.
 */
const MAX_WIDTH = 4000;
const MAX_PICTURE_MB = 1;
const SNAP_BOUNDS = { width: 1500, height: 1500 };
const MAX_VIDEO_MB = 5;
/** The share of the progress bar that shows the compression of a video. The rest shows the upload. */
const COMPRESSION_SHARE = 0.5;

/**
 * Uploads the files of a message. Returns the message's content with the URLs of the files. Rejects if an
 * upload fails.
 */
export async function uploadAttachment(
  services: UploadServices,
  message: MessageRecord,
  onProgress: (share: number) => void,
  signal: AbortSignal,
): Promise<UploadResult> {
  const { body } = message;
  if (!isMediaContent(body)) throw new Error('The message contains no file');
  const read = (path: string) => readFile(services, path);
  const options: UploadOptions = {
    signal,
    onProgress: (sentBytes, totalBytes) => onProgress(sentBytes / totalBytes),
  };
  const uploadSnap = async (path: string) => {
    const picture = await compressImageToSize(await read(path), MAX_PICTURE_MB, SNAP_BOUNDS);
    return uploadChatFile.snap(picture, options);
  };
  switch (body.type) {
    case ImageContent.type: {
      const image = await compressImageToSize(await read(body.localPath), MAX_PICTURE_MB, photoBounds(body));
      const url = await uploadChatFile.image(image, options);
      // Pictures that are sent to customer service aren't checked.
      if (message.channelId !== systemAccounts.support) void checkImage(services, message, url);
      return { content: { ...body, url } };
    }
    case VoiceContent.type:
      return { content: { ...body, url: await uploadChatFile.voice(await read(body.localPath), options) } };
    case VideoContent.type: {
      // Upload the small cover first. If that fails, there is no need to upload the video.
      const coverUrl = await uploadChatFile.image(await read(body.coverLocalPath), { signal });
      const url = await uploadVideo(await read(body.localPath), onProgress, signal);
      return { content: { ...body, coverUrl, url } };
    }
    case FlameContent.type: {
      const url = await uploadSnap(body.localPath);
      void checkImage(services, message, url);
      return { content: { ...body, url } };
    }
    case ExchangeContent.type: {
      const id = body.id || (await prepareExchange(message.channelId));
      return { content: { ...body, id, url: await uploadSnap(body.localPath) } };
    }
    case BasicImageContent.type:
    case BasicVoiceContent.type:
    case BasicVideoContent.type:
      throw new Error(`The app sends no messages of type ${body.type}`);
  }
}

async function uploadVideo(
  file: Blob,
  onProgress: (share: number) => void,
  signal: AbortSignal,
): Promise<string> {
  const video = await compressVideoToSize(file, MAX_VIDEO_MB, {
    onProgress: (share) => onProgress(share * COMPRESSION_SHARE),
    signal,
  });
  return uploadChatFile.video(video, {
    signal,
    onProgress: (sentBytes, totalBytes) =>
      onProgress(COMPRESSION_SHARE + (1 - COMPRESSION_SHARE) * (sentBytes / totalBytes)),
  });
}

/**
 * Returns the minimum size of the compressed photo, in pixels. One side can be longer, because the photo
 * keeps its proportions.
 */
function photoBounds({ width, height }: { width: number; height: number }) {
  const heightAtMaxWidth = Math.round((height * MAX_WIDTH) / width);
  return {
    width: Math.min(width, MAX_SHORTER_SIDE),
    height: Math.min(height, MAX_SHORTER_SIDE, heightAtMaxWidth),
  };
}

async function readFile({ device }: UploadServices, path: string): Promise<Blob> {
  const file = isLocalPath(path) ? await device.files.find(path) : undefined;
  if (!file) throw new Error('The file is no longer on the phone');
  return file;
}

/**
 * Starts a photo swap with the other user of a private chat, and returns its id. The IM uid of a user is "quon-"
 * and the user's id. Groups have other ids, so the swap is refused there.
 */
async function prepareExchange(channelId: string): Promise<string> {
  const toUserId = Number(channelId.replace('quon-', ''));
  const exchange = Number.isInteger(toUserId) && (await ImChannel.prepareImageExchange({ toUserId }));
  if (!exchange) throw new Error('The server did not start the photo swap');
  return exchange.exchangeId;
}
