import { apiEnvironment } from '@/api/client/environment';
import { ThirdOss } from '@/api/client/third';
import { isSigned, mediaHosts } from '@/app/addresses';
import { serverNow } from '@/device/serverClock';

const MAX_AGE_MS = 60 * 60 * 1000;
const MAX_URLS = 100;

/**
 * Signed URLs, the oldest first. The key consists of the session's token and the unsigned URL, because each
 * account may see different files.
 */
const cachedUrls = new Map<string, { url: string; time: number }>();

/**
 * Adds a signature to the URL of a protected file, so that it can be downloaded. Files in chats and files
 * under review are protected. Resolves to undefined if the server refuses the signature.
 */
export async function signUrlIfNeeded(url: string): Promise<string | undefined> {
  if (!needsSigning(url)) return url;
  const key = `${apiEnvironment().session.token} ${url}`;
  const cached = cachedUrls.get(key);
  // Use the absolute difference: if the phone's clock was set back, the time of the cached URL is in the
  // future.
  if (cached && Math.abs(Date.now() - cached.time) < MAX_AGE_MS) return cached.url;
  const signedUrl = await requestSignedUrl(url);
  if (signedUrl) cacheUrl(key, signedUrl);
  return signedUrl;
}

function cacheUrl(key: string, url: string): void {
  // Delete the old entry first. Otherwise, the new URL would keep the old entry's position in the map, and
  // would be evicted too early.
  cachedUrls.delete(key);
  cachedUrls.set(key, { url, time: Date.now() });
  const [oldestKey] = cachedUrls.keys();
  if (oldestKey && cachedUrls.size > MAX_URLS) cachedUrls.delete(oldestKey);
}

/** Whether the URL belongs to a protected file and has no valid signature. */
function needsSigning(url: string): boolean {
  if (isSigned(url)) return hasExpired(new URL(url).searchParams);
  return url.startsWith(mediaHosts.chat) || url.startsWith(mediaHosts.underReview);
}

/** Signatures can expire on pages that stay open for hours. */
function hasExpired(signature: URLSearchParams): boolean {
  const expires = signature.get('x-oss-expires');
  if (expires === null) return false;
  // `x-oss-expires` is the number of seconds after `x-oss-date`, or a Unix time if there is no such date.
  const date = signature.get('x-oss-date');
  const signedAt = date ? parseSignatureDate(date) : 0;
  return signedAt + Number(expires) * 1000 <= serverNow();
}

/** Converts a date such as "20250618T083000Z" to a Unix time in ms. */
const parseSignatureDate = (date: string) =>
  Date.parse(date.replace(/(....)(..)(..T..)(..)(..Z)/, '$1-$2-$3:$4:$5'));

/**
 * Converts the path of an upload in the object store, such as "quon-audit-test/ui/1.jpg", to a URL. Requests
 * pictures in screen size. Returns all other references unchanged.
 */
export function toWebUrl(reference: string): string {
  if (!reference.startsWith('quon-audit')) return reference;
  const url = reference.replace(/^quon-audit[^/]*/, mediaHosts.underReview);
  const isPicture = !/\.(mp4|mov|m4a|aac|mp3|wav)$/i.test(url);
  return isPicture && !url.includes('?') ? `${url}?x-oss-process=image/resize,w_750` : url;
}

export const clearSignedUrls = () => cachedUrls.clear();

async function requestSignedUrl(url: string): Promise<string | undefined> {
  if (!URL.canParse(url)) return undefined;
  const { pathname, searchParams } = new URL(url);
  const key = pathname.slice(1);
  if (!key) return undefined;
  // Without a name, the server uses the bucket for files under review.
  const bucket = url.startsWith(mediaHosts.chat) ? 'quon-im' : '';
  const [, width = 0] = searchParams.get('x-oss-process')?.match(/w_(\d+)/) ?? [];
  return ThirdOss.getSignedURL(bucket, key, Number(width));
}
