import { hmac } from '@noble/hashes/hmac.js';
import { sha1 } from '@noble/hashes/legacy.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { uploadEndpoint } from '@/app/addresses';
import { UploadRefusal, upload } from '@/device/http';
import { serverNow, syncServerClock } from '@/device/serverClock';
import { credentialsFromStore, forgetCredentials, type ObjectStoreCredential } from './credentials';

export type OnProgress = (sentBytes: number, totalBytes: number) => void;

/** An upload of which nothing has moved for so long has failed. */
const IDLE_MS = 60_000;

/** Puts one file into a bucket. Fails unless the store took it. */
export async function putObject(...order: Parameters<typeof put>): Promise<void> {
  try {
    await put(...order);
  } catch (error) {
    if (!(error instanceof UploadRefusal) || !syncServerClock(error.date)) throw error;
    await put(...order);
  }
}

async function put(
  bucket: string,
  key: string,
  file: Blob,
  contentType: string,
  onProgress?: OnProgress,
  signal?: AbortSignal,
): Promise<void> {
  const headers = signRequest(await credentialsFromStore(), `/${bucket}/${key}`, {
    'cache-control': 'public',
    'content-disposition': `attachment; filename=${key.split('/').at(-1)}`,
    'content-encoding': 'utf-8',
    'content-type': contentType,
    'x-oss-forbid-overwrite': 'false',
    'x-oss-object-acl': 'default',
    'x-oss-storage-class': 'Standard',
  });
  const idle = new AbortController();
  const stop = () => idle.abort(new Error('The upload stood still'));
  let timer = setTimeout(stop, IDLE_MS);
  const moveOn: OnProgress = (sent, total) => {
    clearTimeout(timer);
    timer = setTimeout(stop, IDLE_MS);
    onProgress?.(sent, total);
  };
  const address = `https://${bucket}.${uploadEndpoint}/${key}`;
  try {
    const stops = signal ? [idle.signal, signal] : [idle.signal];
    await upload(address, file, { headers, onProgress: moveOn, signal: AbortSignal.any(stops) });
  } catch (error) {
    signal?.throwIfAborted();
    // The store may have refused the credential, and would do so until it expires.
    forgetCredentials();
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

/** The headers of a PUT with those that prove who sends it. Everything that the store acts on is signed. */
export function signRequest(
  { accessKeyId, accessKeySecret, securityToken }: ObjectStoreCredential,
  resource: string,
  headers: Record<string, string>,
): Record<string, string> {
  const date = new Date(serverNow()).toUTCString();
  const dated: Record<string, string> = {
    ...headers,
    'x-oss-date': date,
    'x-oss-security-token': securityToken,
  };
  const storeHeaders = Object.keys(dated)
    .filter((name) => name.startsWith('x-oss-'))
    .sort()
    .map((name) => `${name}:${dated[name]}`);
  // The second line is for a checksum, which the store can do without.
  const text = ['PUT', '', headers['content-type'], date, ...storeHeaders, resource].join('\n');
  const signature = hmac(sha1, utf8ToBytes(accessKeySecret), utf8ToBytes(text));
  return { ...dated, authorization: `OSS ${accessKeyId}:${btoa(String.fromCharCode(...signature))}` };
}
