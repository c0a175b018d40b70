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
import { chatBucket, isSeedFile, type Media, sameText, seedBucket, uploadBucket } from './media';
import { mayOpen } from './permissions';

const largestUpload = 500 * 1024 * 1024;
const mostPixels = 64_000_000;
const clocksDiffer = 15 * minute;

/** Takes one file that a phone signed with its credential. */
export async function upload({ backend, request, response, path: key }: HttpRequest, bucket: string) {
  if (request.method !== 'PUT') throw new HttpError(405, 'Uploads are PUT requests');
  if (!isKey(key)) throw new HttpError(400, 'This key can’t be used');
  const { media, reviews, now } = backend;
  const path = `${bucket}/${key}`;
  const owner = checkSignature(media, request.headers, path, now());
  const size = Number(request.headers['content-length']);
  if (!(size >= 0 && size <= largestUpload))
    throw new HttpError(413, 'Content-Length is missing or too large');

  const file = fileOf(backend, path);
  const unfinished = join(backend.dataFolder, 'objects', `${randomUUID()}.part`);
  await mkdir(dirname(file), { recursive: true });
  try {
    await pipeline(request, createWriteStream(unfinished));
    if ((await stat(unfinished)).size !== size) throw new HttpError(400, 'The file is incomplete');
    await checkDimensions(unfinished);
    const before = media.objects.get(path);
    if (before) {
      // Whoever missed the answer sends the same again. Another picture in its place would have the approval, the badge
      // and the swap that this one got.
      const isRepeated = before.owner === owner && (await hashOf(unfinished)) === (await hashOf(file));
      if (!isRepeated) throw new HttpError(409, 'There is such a file already');
    } else {
      const contentType = request.headers['content-type'] ?? 'application/octet-stream';
      const forChat = bucket === chatBucket;
      // Without a pause, in which another upload could take the name.
      renameSync(unfinished, file);
      const review = forChat ? 'approved' : 'waiting';
      media.objects.put(path, { owner, contentType, size, review, restricted: isEvidence.test(key) });
      if (!forChat) reviews.submit('picture', path);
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

/** A few kilobytes can hold a picture that takes a gigabyte once it is drawn. */
async function checkDimensions(file: string): Promise<void> {
  const { width = 0, height = 0 } = await sharp(file)
    .metadata()
    .catch(() => ({}) as Partial<Metadata>);
  if (width * height > mostPixels) throw new HttpError(413, 'This picture is too large to be drawn');
}

/** Whose credential signed the request. The string to sign is that of the object store's header signature. */
function checkSignature(media: Media, headers: IncomingHttpHeaders, path: string, now: number): number {
  const [, keyId = '', signature = ''] = headers.authorization?.match(/^OSS ([^:]+):(.+)$/) ?? [];
  const credential = media.checkCredential(keyId, String(headers['x-oss-security-token'] ?? ''));
  if (!credential) throw new HttpError(403, 'The credential is not valid, or has expired');
  const date = String(headers['x-oss-date'] ?? headers.date ?? '');
  if (!(Math.abs(Date.parse(date) - now) < clocksDiffer)) throw new HttpError(403, 'The request is too old');
  const signedHeaders = Object.keys(headers)
    .filter((name) => name.startsWith('x-oss-'))
    .sort()
    .map((name) => `${name}:${headers[name]}`);
  const { 'content-md5': md5 = '', 'content-type': type = '' } = headers;
  const text = ['PUT', md5, type, date, ...signedHeaders, `/${path}`].join('\n');
  const expected = createHmac('sha1', credential.secret).update(text).digest('base64');
  if (!sameText(expected, signature)) throw new HttpError(403, 'The signature does not match');
  return credential.userId;
}

interface Wanted {
  path: string;
  blurred?: boolean;
  /** Whoever the address was signed for. */
  viewer?: number;
}

/** Hands out a file: approved ones to everybody, the others to whoever holds a signed address. */
export async function download(web: HttpRequest) {
  const { backend, request, response, query } = web;
  if (request.method !== 'GET' && request.method !== 'HEAD')
    throw new HttpError(405, 'Only reading is possible here');
  const wanted = findObject(web);
  const process = wanted.blurred ? 'blur' : (query.get('x-oss-process') ?? '');
  const file = await processed(backend, wanted.path, process);
  const { size } = await stat(file).catch(() => {
    throw new HttpError(404, 'No such file');
  });
  const [start, end] = readRange(request.headers.range, size);
  response.writeHead(request.headers.range ? 206 : 200, {
    'content-type': process ? 'image/jpeg' : contentTypeOf(backend.media, wanted.path),
    'content-length': end - start + 1,
    'accept-ranges': 'bytes',
    ...(request.headers.range && { 'content-range': `bytes ${start}-${end}/${size}` }),
    'cache-control': wanted.viewer === undefined ? 'public, max-age=604800' : 'private, max-age=3600',
    // Opened as a page, what somebody uploaded runs nothing: the levers lie under the same address.
    'content-security-policy': "default-src 'none'; sandbox",
  });
  if (request.method === 'HEAD' || size === 0) response.end();
  else {
    await pipeline(createReadStream(file, { start, end }), response).catch(ignoreAbort);
    if (wanted.viewer !== undefined && response.writableFinished && end === size - 1)
      backend.messenger.files.recordDownload(imUidOf(wanted.viewer), wanted.path);
  }
}

function findObject({ backend, request, path: key, query }: HttpRequest): Wanted {
  const { media } = backend;
  const host = request.url?.split('/')[1];
  if (key.startsWith('blurred/')) {
    const path = media.pathOfBlurred(key.slice('blurred/'.length, -'.jpg'.length));
    if (!path) throw new HttpError(404, 'No such picture');
    return { path, blurred: true };
  }
  if (isSeedFile(key)) return { path: key };
  const path = `${host === 'media' ? chatBucket : uploadBucket}/${key}`;
  const object = media.objects.get(path);
  if (!object || object.review === 'refused') throw new HttpError(404, 'No such file');
  const open = host === 'cdn' && object.review === 'approved' && !object.restricted;
  if (open) return { path };
  const viewer = media.viewerOf(path, query);
  if (viewer === undefined || !mayOpen(backend, viewer, path))
    throw new HttpError(403, 'This address is not signed, or has expired');
  return { path, viewer };
}

/** The file itself, or a smaller or blurred rendition of a picture, made once and kept. */
async function processed(backend: Backend, path: string, process: string): Promise<string> {
  const original = fileOf(backend, path);
  if (!process || !existsSync(original)) return original;
  const width = Math.min(Number(process.match(/^image\/resize,w_(\d+)$/)?.[1] ?? 0), 4000);
  // The whole picture in place of one that was to be small could be more than a phone can draw.
  if (!width && process !== 'blur') throw new HttpError(400, 'Pictures are only made smaller here');
  const rendition = join(renditionsOf(backend, path), `${width || process}.jpg`);
  if (existsSync(rendition)) return rendition;
  const picture = sharp(original).rotate();
  // A drawing can hold other files of its folder: its rendition would show what isn't its owner's.
  const { format } = await picture.metadata().catch(() => ({ format: undefined }));
  if (!format || format === 'svg') throw new HttpError(415, 'Only photographs come in other sizes');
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

/** Photos of a face check and screenshots of a report: for the reviewers, and for nobody who guesses their names. */
const isEvidence = /^[ir]i\//;

/** Letters, digits and a few signs between slashes; no part may begin with a dot. */
const isKey = (key: string) => /^(?!\.)[\w.@-]+(\/(?!\.)[\w.@-]+)*$/.test(key) && key.length < 500;

function readRange(header: string | undefined, size: number): [start: number, end: number] {
  if (!header) return [0, size - 1];
  const [, from = '', to = ''] = header.match(/^bytes=(\d*)-(\d*)$/) ?? [];
  const start = from ? Number(from) : size - Number(to);
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  if ((!from && !to) || start < 0 || start > end) throw new HttpError(416, 'There is no such range');
  return [start, end];
}

/** Players stop reading whenever they have enough. */
function ignoreAbort(error: NodeJS.ErrnoException): void {
  if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE' && error.code !== 'ECONNRESET') throw error;
}
