import { hmac } from '@noble/hashes/hmac.js';
import { sha1 } from '@noble/hashes/legacy.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { uploadEndpoint } from '@/app/addresses';
import { UploadRefusal, upload } from '@/device/fileTransfers';
import { serverNow, syncServerClock } from '@/device/serverClock';
import { credentialsFromStore, discardCredential, type ObjectStoreCredential } from './credentials';

export type OnProgress = (sentBytes: number, totalBytes: number) => void;

export interface UploadOptions {
  /**
   * Aborted when the user logs out. Get the signal before you compress the file, because another user may log
   * in during the compression.
   */
  signal: AbortSignal;
  onProgress?: OnProgress;
}

interface StoredObject {
  bucket: string;
  /** The object's path within the bucket. */
  key: string;
  file: Blob;
  contentType: string;
}

/** Uploads a file to a bucket of the object store. */
export async function putObject(object: StoredObject, options: UploadOptions): Promise<void> {
  try {
    await put(object, options);
  } catch (error) {
    if (!(error instanceof UploadRefusal)) throw error;
    // The object store refuses requests with a wrong time. If the phone's clock was wrong, try again with the
    // corrected time.
    const wasClockWrong = syncServerClock(error.date);
    if (!wasClockWrong) throw error;
    await put(object, options);
  }
}

async function put({ bucket, key, file, contentType }: StoredObject, options: UploadOptions): Promise<void> {
  options.signal.throwIfAborted();
  const headers = signRequest(await credentialsFromStore(), `/${bucket}/${key}`, {
    'cache-control': 'public',
    'content-disposition': `attachment; filename=${key.split('/').at(-1)}`,
    'content-encoding': 'utf-8',
    'content-type': contentType,
    'x-oss-forbid-overwrite': 'false',
    'x-oss-object-acl': 'default',
    'x-oss-storage-class': 'Standard',
  });
  try {
    await upload(`https://${bucket}.${uploadEndpoint}/${key}`, file, { headers, ...options });
  } catch (error) {
    // Discard the credential, because the store may have refused it.
    if (!options.signal.aborted) discardCredential();
    throw error;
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
  // The signed text has an empty second line, which is reserved for an optional checksum.
  const text = ['PUT', '', headers['content-type'], date, ...storeHeaders, resource].join('\n');
  const signature = hmac(sha1, utf8ToBytes(accessKeySecret), utf8ToBytes(text));
  return { ...dated, authorization: `OSS ${accessKeyId}:${btoa(String.fromCharCode(...signature))}` };
}
