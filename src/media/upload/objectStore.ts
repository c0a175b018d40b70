import { hmac } from '@noble/hashes/hmac.js';
import { sha1 } from '@noble/hashes/legacy.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { uploadEndpoint } from '@/app/addresses';
import { UploadRefusal, upload } from '@/device/http';
import { serverNow, syncServerClock } from '@/device/serverClock';
import { credentialsFromStore, forgetCredentials, type ObjectStoreCredential } from './credentials';

export type OnProgress = (sentBytes: number, totalBytes: number) => void;

/** An upload without progress for this long has failed. */
const IDLE_TIMEOUT_MS = 60_000;

/** Uploads a file to a bucket. */
export async function putObject(...upload: Parameters<typeof put>): Promise<void> {
  try {
    await put(...upload);
  } catch (error) {
    // The store refuses requests with a wrong time. If the phone's clock was wrong, try again.
    if (!(error instanceof UploadRefusal) || !syncServerClock(error.date)) throw error;
    await put(...upload);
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
  const timeout = new AbortController();
  const abort = () => timeout.abort(new Error('The upload has stalled'));
  let timer = setTimeout(abort, IDLE_TIMEOUT_MS);
  const restartTimeout: OnProgress = (sent, total) => {
    clearTimeout(timer);
    timer = setTimeout(abort, IDLE_TIMEOUT_MS);
    onProgress?.(sent, total);
  };
  const address = `https://${bucket}.${uploadEndpoint}/${key}`;
  try {
    const signals = signal ? [timeout.signal, signal] : [timeout.signal];
    await upload(address, file, { headers, onProgress: restartTimeout, signal: AbortSignal.any(signals) });
  } catch (error) {
    signal?.throwIfAborted();
    // The store may have refused the credential.
    forgetCredentials();
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

/** Adds the authorization to the headers of a PUT request. The signature covers all `x-oss-` headers. */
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
  // The empty second line is for an optional checksum.
  const text = ['PUT', '', headers['content-type'], date, ...storeHeaders, resource].join('\n');
  const signature = hmac(sha1, utf8ToBytes(accessKeySecret), utf8ToBytes(text));
  return { ...dated, authorization: `OSS ${accessKeyId}:${btoa(String.fromCharCode(...signature))}` };
}
