import { isSigned, mediaHosts } from '@/app/addresses';
import type { Services } from '@/app/services';
import { isLocalPath } from '@/device/files';
import { proxyUrl } from '@/device/http';
import { buildReferer } from '@/ui_kit/images/buildReferer';
import { imageCacheKeyFromUrl } from '@/ui_kit/images/imageCacheKeyFromUrl';
import { signUrlIfNeeded, toWebUrl } from './signedUrls';

/**
 * Loads a picture, voice message or video from the phone, the cache or the web. `reference` is a local path,
 * a URL, or the path of an upload in the object store. With `fromCacheOnly`, nothing is downloaded. Rejects
 * if there is no such file.
 */
export async function openMedia(
  { device, currentUser }: Pick<Services, 'device' | 'currentUser'>,
  reference: string,
  { fromCacheOnly = false } = {},
): Promise<Blob> {
  if (isLocalPath(reference)) return requireFound(await device.files.find(reference));
  const { mediaCache } = device;
  const key = requireFound(imageCacheKeyFromUrl(reference));
  if (fromCacheOnly) return requireFound(await mediaCache.find(key));
  const download = (url: string) => mediaCache.load(url, key, { referer: buildReferer(currentUser.userId) });
  const url = toWebUrl(reference);
  const isPublic = url === reference && !url.startsWith(mediaHosts.chat) && !isSigned(url);
  if (isPublic) return download(url);
  return (await mediaCache.find(key)) ?? download(requireFound(await signUrlIfNeeded(url)));
}

/** Returns a URL from which a video or voice message can be played while it loads. */
export async function streamMedia({ userId }: Services['currentUser'], reference: string): Promise<string> {
  const url = requireFound(await signUrlIfNeeded(toWebUrl(reference)));
  return proxyUrl(url, { referer: buildReferer(userId) });
}

function requireFound<Value>(value: Value | undefined): Value {
  if (value === undefined) throw new Error('The media file was not found');
  return value;
}
