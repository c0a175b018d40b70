import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import { extname, join, normalize } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';

/**
 * Serves the built app. Addresses without a file ending are the app's own pages, which index.html draws.
 * Compressed forms are made when first asked for and kept in memory.
 */
export function appFiles(folder: string): RequestListener {
  const compressed = new Map<string, Promise<Buffer>>();

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const [address = '/'] = (request.url ?? '/').split('?', 1);
    const path = extname(address) ? normalize(`/${decodeURIComponent(address)}`) : '/index.html';
    const file = join(folder, path);
    const type = types[extname(path).slice(1)] ?? 'application/octet-stream';
    const { size, mtimeMs } = await stat(file);
    const etag = `W/"${size}-${mtimeMs}"`;
    response.setHeader('etag', etag);
    response.setHeader('cache-control', keeping(path, type));
    if (request.headers['if-none-match'] === etag) {
      response.writeHead(304).end();
      return;
    }
    response.setHeader('content-type', type);
    const encoding = isText.test(type) ? bestEncoding(request.headers['accept-encoding']) : undefined;
    if (!encoding) {
      response.writeHead(200, { 'content-length': size });
      createReadStream(file)
        .on('error', () => response.destroy())
        .pipe(response);
      return;
    }
    const key = `${encoding} ${etag} ${file}`;
    const body = compressed.get(key) ?? readFile(file).then(encoders[encoding]);
    compressed.set(key, body);
    response.writeHead(200, { 'content-encoding': encoding, vary: 'accept-encoding' }).end(await body);
  }

  return (request, response) => {
    answer(request, response).catch(() => response.writeHead(404).end('Not found'));
  };
}

/** How long a browser keeps a file. */
function keeping(path: string, type: string): string {
  if (path.startsWith('/build/')) return 'max-age=31536000, immutable';
  // Icons stand there with their page, and browsers build those anew whose time is over: for a slow phone in the
  // middle of a list that is a missed frame each. A picture that was changed shows a day later at most.
  if (type.startsWith('image/')) return 'max-age=86400, stale-while-revalidate=31536000';
  return 'no-cache';
}

const encoders = {
  br: (text: Buffer) => promisify(brotliCompress)(text, { params: { [constants.BROTLI_PARAM_QUALITY]: 6 } }),
  gzip: (text: Buffer) => promisify(gzip)(text),
};

const bestEncoding = (accepted: string | string[] = '') =>
  (['br', 'gzip'] as const).find((encoding) => accepted.includes(encoding));

const isText = /^text|javascript|json|svg|wasm/;

const types: Record<string, string> = {
  css: 'text/css; charset=utf-8',
  gif: 'image/gif',
  html: 'text/html; charset=utf-8',
  ico: 'image/x-icon',
  jpeg: 'image/jpeg',
  jpg: 'image/jpeg',
  js: 'text/javascript; charset=utf-8',
  json: 'application/json',
  m4a: 'audio/mp4',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
  png: 'image/png',
  svg: 'image/svg+xml',
  txt: 'text/plain; charset=utf-8',
  wasm: 'application/wasm',
  webm: 'video/webm',
  webmanifest: 'application/manifest+json',
  webp: 'image/webp',
  woff2: 'font/woff2',
};
