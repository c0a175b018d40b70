import { createHash, createHmac, randomUUID } from 'node:crypto';
import { createReadStream, createWriteStream, renameSync } from 'node:fs';
import { mkdir, rm, stat } from 'node:fs/promises';
import type { IncomingHttpHeaders } from 'node:http';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import sharp, { type Metadata } from 'sharp';
import type { Backend } from '../backend';
import { MINUTE } from '../clock';
import { HttpError, type HttpRequest } from '../web/http';
import { fileOf } from './files';
import { chatBucket, type Media, type StoredObject, splitPath } from './media';
import { isSameText } from './uploadCredentials';

const MAX_UPLOAD_BYTES = 500 * 1024 * 1024;
const MAX_PIXELS = 64_000_000;
const MAX_CLOCK_DIFFERENCE_MS = 15 * MINUTE;

/**
 * Matches the keys of photos for face checks ("ii/…") and of screenshots in reports ("ri/…"). Only the users
 * who sent them may open them.
 */
const evidenceKeys = /^(ii|ri)\//;

/** Keys consist of letters, digits, "_", ".", "@", "-" and slashes. No part of the path begins with a dot. */
const isKey = (key: string) => /^(?!\.)[\w.@-]+(\/(?!\.)[\w.@-]+)*$/.test(key) && key.length < 500;

/** Stores an uploaded file. The app has signed the request with its credential. */
export async function upload({ backend, request, response, path: key }: HttpRequest, bucket: string) {
  if (request.method !== 'PUT') throw new HttpError(405, 'Uploads are PUT requests');
  if (!isKey(key)) throw new HttpError(400, 'This path can’t be used');
  const path = `${bucket}/${key}`;
  const owner = checkSignature(backend.media, request.headers, path, backend.now());
  const size = Number(request.headers['content-length']);
  if (!(size >= 0 && size <= MAX_UPLOAD_BYTES))
    throw new HttpError(413, 'Content-Length is missing or too large');

  const received = join(backend.dataFolder, 'objects', `${randomUUID()}.part`);
  await mkdir(dirname(fileOf(backend, path)), { recursive: true });
  try {
    await pipeline(request, createWriteStream(received));
    if ((await stat(received)).size !== size) throw new HttpError(400, 'The file is incomplete');
    await checkDimensions(received);
    const existing = backend.media.objects.get(path);
    if (!existing) {
      const contentType = request.headers['content-type'] ?? 'application/octet-stream';
      addObject(backend, received, path, { owner, contentType, size });
    } else if (existing.owner !== owner || !(await isSameFile(received, fileOf(backend, path)))) {
      // A different file must not inherit the approval. The same file is accepted again,
      // because the app repeats an upload if the response got lost.
      throw new HttpError(409, 'Another file already has this path');
    }
  } finally {
    await rm(received, { force: true });
  }
  response.writeHead(200).end();
}

/** Moves a received file to its path. This is synchronous, so that no other upload can take the path. */
function addObject(
  backend: Backend,
  received: string,
  path: string,
  object: Pick<StoredObject, 'owner' | 'contentType' | 'size'>,
): void {
  const [bucket, key] = splitPath(path);
  const needsReview = bucket !== chatBucket;
  renameSync(received, fileOf(backend, path));
  backend.media.objects.put(path, {
    ...object,
    review: needsReview ? 'waiting' : 'approved',
    restricted: evidenceKeys.test(key),
  });
  if (needsReview) backend.reviews.submit('picture', path);
}

const isSameFile = async (one: string, other: string) => (await hashOf(one)) === (await hashOf(other));

async function hashOf(file: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(file), hash);
  return hash.digest('hex');
}

/**
 * Throws an error if a picture has too many pixels. A file of a few kilobytes can contain a picture that
 * needs a gigabyte of memory when it is displayed.
 */
async function checkDimensions(file: string): Promise<void> {
  // By default, sharp can't read the size of the largest pictures, and they would pass this check. Files that
  // sharp can't read at all, such as voice messages, are accepted.
  const { width = 0, height = 0 } = await sharp(file, { limitInputPixels: false })
    .metadata()
    .catch(() => ({}) as Partial<Metadata>);
  if (width * height > MAX_PIXELS) throw new HttpError(413, 'This picture has too many pixels');
}

/**
 * Returns the user whose credential signed the request. The signed text follows the object store's protocol.
 */
function checkSignature(media: Media, headers: IncomingHttpHeaders, path: string, now: number): number {
  const [, keyId = '', signature = ''] = headers.authorization?.match(/^OSS ([^:]+):(.+)$/) ?? [];
  const credential = media.credentials.check(keyId, String(headers['x-oss-security-token'] ?? ''));
  if (!credential) throw new HttpError(403, 'The credential is not valid, or has expired');
  const date = String(headers['x-oss-date'] ?? headers.date ?? '');
  if (!(Math.abs(Date.parse(date) - now) < MAX_CLOCK_DIFFERENCE_MS))
    throw new HttpError(403, 'The request is too old');
  const signedHeaders = Object.keys(headers)
    .filter((name) => name.startsWith('x-oss-'))
    .sort()
    .map((name) => `${name}:${headers[name]}`);
  const { 'content-md5': md5 = '', 'content-type': type = '' } = headers;
  const text = ['PUT', md5, type, date, ...signedHeaders, `/${path}`].join('\n');
  const expected = createHmac('sha1', credential.secret).update(text).digest('base64');
  if (!isSameText(expected, signature)) throw new HttpError(403, 'The signature does not match');
  return credential.userId;
}
