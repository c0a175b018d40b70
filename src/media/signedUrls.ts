import { apiEnvironment } from '@/api/client/environment';
import { ThirdOss } from '@/api/client/third';
import { isSigned, mediaHosts } from '@/app/addresses';
import { serverNow } from '@/device/serverClock';

const KEPT_MS = 60 * 60 * 1000;
const MAX_URLS = 100;

/** Answers by the address that was asked for, the oldest first. */
const signed = new Map<string, { url: string; time: number }>();
let owner = '';

/**
 * Files that aren't open to everybody have an address that works only with a signature, and a signature for some hours:
 * a page may have been left open for longer.
 */
function needsSigning(url: string): boolean {
  if (!isSigned(url)) return url.startsWith(mediaHosts.chat) || url.startsWith(mediaHosts.underReview);
  const { searchParams } = new URL(url);
  const expires = searchParams.get('x-oss-expires');
  return expires !== null && signedAt(searchParams) + Number(expires) * 1000 <= serverNow();
}

/** From then on the store counts the seconds of a signature; without a date, from 1970. */
function signedAt(query: URLSearchParams): number {
  const date = query.get('x-oss-date');
  return date ? Date.parse(date.replace(/(....)(..)(..T..)(..)(..Z)/, '$1-$2-$3:$4:$5')) : 0;
}

/** The address under which a picture, voice or video can be fetched now; undefined when the back end gives none. */
export async function signUrlIfNeeded(url: string): Promise<string | undefined> {
  if (!needsSigning(url)) return url;
  const { session } = apiEnvironment();
  const { token } = session;
  dropOld(token);
  const known = signed.get(url);
  if (known) return known.url;
  const fresh = await requestSignedUrl(url);
  if (fresh && session.token === token) {
    signed.delete(url);
    signed.set(url, { url: fresh, time: Date.now() });
    if (signed.size > MAX_URLS) signed.delete(signed.keys().next().value!);
  }
  return fresh;
}

/**
 * An upload gives an object path, "quon-audit-test/ui/…": the file waits there for its approval. Pictures come in the
 * size in which they are shown.
 */
export function webAddressOf(reference: string): string {
  if (!reference.startsWith('quon-audit')) return reference;
  const address = reference.replace(/^quon-audit[^/]*/, mediaHosts.underReview);
  const isWhole = address.includes('?') || /\.(mp4|mov|m4a|aac|mp3|wav)$/i.test(address);
  return isWhole ? address : `${address}?x-oss-process=image/resize,w_750`;
}

/** After the files that they led to have left the phone. */
export const forgetSignedUrls = () => signed.clear();

/** What one account may see isn't for the next one. */
function dropOld(token: string): void {
  if (token !== owner) signed.clear();
  owner = token;
  for (const [url, { time }] of signed) if (Math.abs(Date.now() - time) >= KEPT_MS) signed.delete(url);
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
