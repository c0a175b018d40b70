import { apiEnvironment } from '@/api/client/environment';
import { ThirdOss } from '@/api/client/third';
import { isSigned, mediaHosts } from '@/app/addresses';
import { serverNow } from '@/device/serverClock';

const MAX_AGE_MS = 60 * 60 * 1000;
const MAX_URLS = 100;

/** Signed URLs by their unsigned URL, the oldest first. */
const cachedUrls = new Map<string, { url: string; time: number }>();
/** The session to which the cached URLs belong. */
let cacheToken = '';

/**
 * Adds a signature to the URL of a protected file, so that it can be downloaded. Files in chats and files
 * under review are protected. Resolves to undefined if the server refuses the signature.
 */
export async function signUrlIfNeeded(url: string): Promise<string | undefined> {
  if (!needsSigning(url)) return url;
  const { session } = apiEnvironment();
  const { token } = session;
  evictOutdated(token);
  const cached = cachedUrls.get(url);
  if (cached) return cached.url;
  const signedUrl = await requestSignedUrl(url);
  if (signedUrl && session.token === token) {
    // Delete the old entry first, so that the new one moves to the end.
    cachedUrls.delete(url);
    cachedUrls.set(url, { url: signedUrl, time: Date.now() });
    if (cachedUrls.size > MAX_URLS) cachedUrls.delete(cachedUrls.keys().next().value!);
  }
  return signedUrl;
}

/**
 * Whether the URL belongs to a protected file and has no valid signature. Signatures can expire on pages that
 * stay open for hours.
 */
function needsSigning(url: string): boolean {
  if (!isSigned(url)) return url.startsWith(mediaHosts.chat) || url.startsWith(mediaHosts.underReview);
  const { searchParams } = new URL(url);
  const expires = searchParams.get('x-oss-expires');
  return expires !== null && signedAt(searchParams) + Number(expires) * 1000 <= serverNow();
}

/**
 * Returns the time from which `x-oss-expires` counts the seconds, as a Unix timestamp in ms. Without
 * `x-oss-date`, they count from 1970.
 */
function signedAt(query: URLSearchParams): number {
  const date = query.get('x-oss-date');
  return date ? Date.parse(date.replace(/(....)(..)(..T..)(..)(..Z)/, '$1-$2-$3:$4:$5')) : 0;
}

/**
 * Converts the object path of an upload, such as "quon-audit-test/ui/1.jpg", to a URL. Requests pictures in
 * screen size. Returns all other references unchanged.
 */
export function toWebUrl(reference: string): string {
  if (!reference.startsWith('quon-audit')) return reference;
  const url = reference.replace(/^quon-audit[^/]*/, mediaHosts.underReview);
  const isPicture = !/\.(mp4|mov|m4a|aac|mp3|wav)$/i.test(url);
  return isPicture && !url.includes('?') ? `${url}?x-oss-process=image/resize,w_750` : url;
}

export const clearSignedUrls = () => cachedUrls.clear();

/** Removes expired URLs, and all URLs of another session, because each account may see different files. */
function evictOutdated(token: string): void {
  if (token !== cacheToken) cachedUrls.clear();
  cacheToken = token;
  for (const [url, { time }] of cachedUrls) {
    // If the phone's clock was set back, `time` is in the future.
    if (Math.abs(Date.now() - time) >= MAX_AGE_MS) cachedUrls.delete(url);
  }
}

async function requestSignedUrl(url: string): Promise<string | undefined> {
  if (!URL.canParse(url)) return undefined;
  const { pathname, searchParams } = new URL(url);
  const key = pathname.slice(1);
  if (!key) return undefined;
  const bucket = url.startsWith(mediaHosts.chat) ? 'quon-im' : '';
  const [, width = 0] = searchParams.get('x-oss-process')?.match(/w_(\d+)/) ?? [];
  return ThirdOss.getSignedURL(bucket, key, Number(width));
}
