import { isSigned, mediaHosts } from '@/app/addresses';
import type { Services } from '@/app/services';
import { isLocalPath } from '@/device/files';
import { upstreamAddress } from '@/device/http';
import { buildReferer } from '@/ui_kit/images/buildReferer';
import { imageCacheKeyFromUrl } from '@/ui_kit/images/imageCacheKeyFromUrl';
import { signUrlIfNeeded, webAddressOf } from './signedUrls';

/**
 * Any picture, voice or video, however it is named: by its path on the phone, by its web address, or by the object
 * path that an upload gave. What has been downloaded before comes from the phone, and `fromCacheOnly` asks for nothing
 * else. Fails when it can't be had.
 */
export async function openMedia(
  { device, currentUser }: Pick<Services, 'device' | 'currentUser'>,
  reference: string,
  fromCacheOnly = false,
): Promise<Blob> {
  if (isLocalPath(reference)) return found(await device.files.find(reference));
  const { mediaCache } = device;
  const key = found(imageCacheKeyFromUrl(reference));
  if (fromCacheOnly) return found(await mediaCache.find(key));
  const download = (url: string) => mediaCache.load(url, key, { referer: buildReferer(currentUser.userId) });
  // The back end has signed everything else that this user may see: an address under review without a signature
  // is a picture that others wait for, too.
  const url = webAddressOf(reference);
  if (url === reference && !url.startsWith(mediaHosts.chat) && !isSigned(url)) return download(url);
  return (await mediaCache.find(key)) ?? download(found(await signUrlIfNeeded(url)));
}

/** The same for a video or sound that plays while it loads: an address for the player. */
export async function streamMedia({ userId }: Services['currentUser'], reference: string): Promise<string> {
  const url = found(await signUrlIfNeeded(webAddressOf(reference)));
  return upstreamAddress(url, { referer: buildReferer(userId) });
}

function found<Value>(value: Value | undefined): Value {
  if (value === undefined) throw new Error('This file can’t be had');
  return value;
}
