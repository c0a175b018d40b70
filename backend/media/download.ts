import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { imUidOf } from '../accounts/users';
import { HttpError, type HttpRequest } from '../web/http';
import { chatBucket, isSeedFile, type Media, seedBucket, uploadBucket } from './media';
import { mayOpen } from './permissions';
import { findVersion, readScaling, type Version } from './renditions';

interface RequestedObject {
  path: string;
  version: Version;
  /** The user for whom the URL was signed. Undefined for public files, which need no signature. */
  viewer?: number;
}

/** Sends a file. Files that aren't public need a signed URL. */
export async function download(web: HttpRequest) {
  const { backend, request, response } = web;
  if (request.method !== 'GET' && request.method !== 'HEAD')
    throw new HttpError(405, 'Only GET and HEAD are supported');
  const { path, version, viewer } = findObject(web);
  const file = await findVersion(backend, path, version);
  const { size } = await stat(file).catch(() => {
    throw new HttpError(404, 'No such file');
  });
  const { range } = request.headers;
  const { start, end } = readRange(range, size);
  if (range) response.setHeader('content-range', `bytes ${start}-${end}/${size}`);
  response.writeHead(range ? 206 : 200, {
    'content-type': version === 'original' ? contentTypeOf(backend.media, path) : 'image/jpeg',
    'content-length': end - start + 1,
    'accept-ranges': 'bytes',
    'cache-control': viewer === undefined ? 'public, max-age=604800' : 'private, max-age=3600',
    // Uploaded files must not run code when they are opened as a page: `/control` is on the same origin.
    'content-security-policy': "default-src 'none'; sandbox",
  });
  if (request.method === 'HEAD' || size === 0) {
    response.end();
    return;
  }
  await pipeline(createReadStream(file, { start, end }), response).catch(ignoreAbort);
  const isComplete = response.writableFinished && end === size - 1;
  if (isComplete && viewer !== undefined) backend.messenger.files.recordDownload(imUidOf(viewer), path);
}

/**
 * Finds the object for a URL of the form /HOST/KEY. Throws an error if the object doesn't exist, or if the
 * URL gives no access to it.
 */
function findObject({ backend, request, path: key, query }: HttpRequest): RequestedObject {
  const { media } = backend;
  const host = request.url?.split('/')[1];
  if (key.startsWith('blurred/')) {
    const path = media.signatures.decryptPath(key.slice('blurred/'.length, -'.jpg'.length));
    if (!path) throw new HttpError(404, 'No such picture');
    return { path, version: 'blurred' };
  }
  const version = readScaling(query.get('x-oss-process'));
  if (isSeedFile(key)) return { path: key, version };
  const path = `${host === 'media' ? chatBucket : uploadBucket}/${key}`;
  const object = media.objects.get(path);
  if (!object || object.review === 'refused') throw new HttpError(404, 'No such file');
  const isPublic = host === 'cdn' && object.review === 'approved' && !object.restricted;
  if (isPublic) return { path, version };
  const viewer = media.signatures.viewerOf(path, query);
  if (viewer === undefined || !mayOpen(backend, viewer, path))
    throw new HttpError(403, 'This URL is not signed, or has expired');
  return { path, version, viewer };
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

/**
 * Returns the first and last byte that a Range header requests, or those of the whole file if there is no
 * header.
 */
function readRange(header: string | undefined, size: number): { start: number; end: number } {
  if (!header) return { start: 0, end: size - 1 };
  const [, from = '', to = ''] = header.match(/^bytes=(\d*)-(\d*)$/) ?? [];
  const start = from ? Number(from) : size - Number(to);
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  if ((!from && !to) || start < 0 || start > end)
    throw new HttpError(416, 'The file doesn’t contain this range');
  return { start, end };
}

/** Ignores aborted downloads. A video player aborts a download once it has buffered enough. */
function ignoreAbort(error: NodeJS.ErrnoException): void {
  if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE' && error.code !== 'ECONNRESET') throw error;
}
