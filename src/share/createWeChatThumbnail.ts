import { compressImageToSize } from '@/device/pictures/pictures';

/** WeChat rejects links with a larger thumbnail. */
const MAX_MEGABYTES = 30 / 1024;
const MAX_PIXELS = { width: 200, height: 200 };
const TIMEOUT_MS = 3000;

/** Resolves to undefined if the thumbnail isn't ready in time. The link is then shared without one. */
export function createWeChatThumbnail(image: Promise<Blob>): Promise<Blob | undefined> {
  const thumbnail = image.then((file) => compressImageToSize(file, MAX_MEGABYTES, MAX_PIXELS));
  const timeout = new Promise<undefined>((resolve) => setTimeout(resolve, TIMEOUT_MS));
  return Promise.race([thumbnail, timeout]).catch(() => undefined);
}
