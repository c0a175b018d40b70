import { createHash, createHmac, randomUUID } from 'node:crypto';
import { createReadStream, createWriteStream, existsSync, renameSync } from 'node:fs';
import { mkdir, rename, rm, stat } from 'node:fs/promises';
import type { IncomingHttpHeaders } from 'node:http';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import sharp, { type Metadata } from 'sharp';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { minute } from '../clock';
import { HttpError, type HttpRequest } from '../web/http';
import { fileOf, renditionsOf } from './files';
import { chatBucket, isSeedFile, type Media, seedBucket, uploadBucket } from './media';
import { mayOpen } from './permissions';
import { isSameText } from './uploadCredentials';

const MAX_UPLOAD_BYTES = 500 * 1024 * 1024;
const MAX_PIXELS = 64_000_000;
const MAX_CLOCK_DIFFERENCE = 15 * minute;

/** Stores an uploaded file. The app has signed the request with its credential. */
export async function upload({ backend, request, response, path: key }: HttpRequest, bucket: string) {
  if (request.method !== 'PUT') throw new HttpError(405, 'Uploads are PUT requests');
  if (!isKey(key)) throw new HttpError(400, 'This path can’t be used');
  const { media, reviews, now } = backend;
  const path = `${bucket}/${key}`;
  const owner = checkSignature(media, request.headers, path, now());
  const size = Number(request.headers['content-length']);
  if (!(size >= 0 && size <= MAX_UPLOAD_BYTES))
    throw new HttpError(413, 'Content-Length is missing or too large');

  const file = fileOf(backend, path);
  const unfinished = join(backend.dataFolder, 'objects', `${randomUUID()}.part`);
  await mkdir(dirname(file), { recursive: true });
  try {
    await pipeline(request, createWriteStream(unfinished));
    if ((await stat(unfinished)).size !== size) throw new HttpError(400, 'The file is incomplete');
    await checkDimensions(unfinished);
    const existing = media.objects.get(path);
    if (existing) {
      // The app repeats an upload if the response got lost. A different file must not inherit the approval.
      const isRepeated = existing.owner === owner && (await hashOf(unfinished)) === (await hashOf(file));
      if (!isRepeated) throw new HttpError(409, 'Another file already has this path');
    } else {
      const contentType = request.headers['content-type'] ?? 'application/octet-stream';
      const needsReview = bucket !== chatBucket;
      // Synchronous, so that no other upload can use this path in between.
      renameSync(unfinished, file);
      media.objects.put(path, {
        owner,
        contentType,
        size,
        review: needsReview ? 'waiting' : 'approved',
        restricted: evidenceKeys.test(key),
      });
      if (needsReview) reviews.submit('picture', path);
    }
  } finally {
    await rm(unfinished, { force: true });
  }
  response.writeHead(200).end();
}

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
  const { width = 0, height = 0 } = await sharp(file)
    .metadata()
    .catch(() => ({}) as Partial<Metadata>);
  if (width * height > MAX_PIXELS) throw new HttpError(413, 'This picture has too many pixels');
}

/** Returns the user whose credential signed the request. The signed text has the format of object stores. */
function checkSignature(media: Media, headers: IncomingHttpHeaders, path: string, now: number): number {
  const [, keyId = '', signature = ''] = headers.authorization?.match(/^OSS ([^:]+):(.+)$/) ?? [];
  const credential = media.credentials.check(keyId, String(headers['x-oss-security-token'] ?? ''));
  if (!credential) throw new HttpError(403, 'The credential is not valid, or has expired');
  const date = String(headers['x-oss-date'] ?? headers.date ?? '');
  if (!(Math.abs(Date.parse(date) - now) < MAX_CLOCK_DIFFERENCE))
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

interface RequestedObject {
  path: string;
  isBlurred?: boolean;
  /** The user for whom the URL was signed. */
  viewer?: number;
}

/** Sends a file. Files that aren't public need a signed URL. */
export async function download(web: HttpRequest) {
  const { backend, request, response, query } = web;
  if (request.method !== 'GET' && request.method !== 'HEAD')
    throw new HttpError(405, 'Only GET and HEAD are supported');
  const requested = findObject(web);
  const process = requested.isBlurred ? 'blur' : (query.get('x-oss-process') ?? '');
  const file = await findVersion(backend, requested.path, process);
  const { size } = await stat(file).catch(() => {
    throw new HttpError(404, 'No such file');
  });
  const [start, end] = readRange(request.headers.range, size);
  response.writeHead(request.headers.range ? 206 : 200, {
    'content-type': process ? 'image/jpeg' : contentTypeOf(backend.media, requested.path),
    'content-length': end - start + 1,
    'accept-ranges': 'bytes',
    ...(request.headers.range && { 'content-range': `bytes ${start}-${end}/${size}` }),
    'cache-control': requested.viewer === undefined ? 'public, max-age=604800' : 'private, max-age=3600',
    // Uploaded files must not run code when they are opened as a page: `/control` is on the same origin.
    'content-security-policy': "default-src 'none'; sandbox",
  });
  if (request.method === 'HEAD' || size === 0) response.end();
  else {
    await pipeline(createReadStream(file, { start, end }), response).catch(ignoreAbort);
    if (requested.viewer !== undefined && response.writableFinished && end === size - 1)
      backend.messenger.files.recordDownload(imUidOf(requested.viewer), requested.path);
  }
}

function findObject({ backend, request, path: key, query }: HttpRequest): RequestedObject {
  const { media } = backend;
  const host = request.url?.split('/')[1];
  if (key.startsWith('blurred/')) {
    const path = media.pathOfBlurred(key.slice('blurred/'.length, -'.jpg'.length));
    if (!path) throw new HttpError(404, 'No such picture');
    return { path, isBlurred: true };
  }
  if (isSeedFile(key)) return { path: key };
  const path = `${host === 'media' ? chatBucket : uploadBucket}/${key}`;
  const object = media.objects.get(path);
  if (!object || object.review === 'refused') throw new HttpError(404, 'No such file');
  const isPublic = host === 'cdn' && object.review === 'approved' && !object.restricted;
  if (isPublic) return { path };
  const viewer = media.viewerOf(path, query);
  if (viewer === undefined || !mayOpen(backend, viewer, path))
    throw new HttpError(403, 'This address is not signed, or has expired');
  return { path, viewer };
}

/** Returns the path of a file, or of a scaled or blurred picture, which is created on first use. */
async function findVersion(backend: Backend, path: string, process: string): Promise<string> {
  const original = fileOf(backend, path);
  if (!process || !existsSync(original)) return original;
  const width = Math.min(Number(process.match(/^image\/resize,w_(\d+)$/)?.[1] ?? 0), 4000);
  // The original isn't sent instead, because it may be too large for the phone.
  if (!width && process !== 'blur')
    throw new HttpError(400, 'Pictures can only be resized to a smaller width');
  const rendition = join(renditionsOf(backend, path), `${width || process}.jpg`);
  if (existsSync(rendition)) return rendition;
  const picture = sharp(original).rotate();
  // SVG files are rejected, because they could include files of other users from the same folder.
  const { format } = await picture.metadata().catch(() => ({ format: undefined }));
  if (!format || format === 'svg') throw new HttpError(415, 'This type of file can’t be resized');
  if (width) picture.resize({ width, withoutEnlargement: true });
  else picture.resize({ width: 120 }).blur(9);
  const unfinished = `${rendition}.${randomUUID()}`;
  await mkdir(dirname(rendition), { recursive: true });
  await picture.jpeg({ quality: 82 }).toFile(unfinished);
  await rename(unfinished, rendition);
  return rendition;
}

const seedTypes: Record<string, string> = {
  '.jpg': 'image/jpeg',
  '.mp4': 'video/mp4',
  '.m4a': 'audio/mp4',
};

function contentTypeOf(media: Media, path: string): string {
  const seedType = path.startsWith(`${seedBucket}/`) && seedTypes[path.slice(-4)];
  if (seedType) return seedType;
  return media.objects.get(path)?.contentType ?? 'application/octet-stream';
}

/** Matches photos for face checks and screenshots in reports. Only the users who sent them may open them. */
const evidenceKeys = /^[ir]i\//;

/** Keys consist of letters, digits, "_", ".", "@", "-" and slashes. No part of the path begins with a dot. */
const isKey = (key: string) => /^(?!\.)[\w.@-]+(\/(?!\.)[\w.@-]+)*$/.test(key) && key.length < 500;

function readRange(header: string | undefined, size: number): [start: number, end: number] {
  if (!header) return [0, size - 1];
  const [, from = '', to = ''] = header.match(/^bytes=(\d*)-(\d*)$/) ?? [];
  const start = from ? Number(from) : size - Number(to);
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  if ((!from && !to) || start < 0 || start > end)
    throw new HttpError(416, 'The file doesn’t contain this range');
  return [start, end];
}

/** Ignores aborted downloads: video players abort them when they have buffered enough. */
function ignoreAbort(error: NodeJS.ErrnoException): void {
  if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE' && error.code !== 'ECONNRESET') throw error;
}
