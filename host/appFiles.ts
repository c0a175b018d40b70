import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import { extname, join, normalize } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';

/**
 * Serves the built app. Paths without a file extension are pages of the app, which index.html renders. Files
 * are compressed when they are first requested, and the compressed form is cached in memory.
 */
export function appFiles(folder: string): RequestListener {
  const compressed = new Map<string, Promise<Buffer>>();

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = filePath(request.url);
    const file = join(folder, path);
    const type = contentTypes[extname(path).slice(1)] ?? 'application/octet-stream';
    const { size, mtimeMs } = await stat(file);
    const etag = `W/"${size}-${mtimeMs}"`;
    const headers = { etag, 'cache-control': cacheControlFor(path, type), 'content-type': type };
    if (request.headers['if-none-match'] === etag) {
      response.writeHead(304, headers).end();
      return;
    }
    const encoding = textTypes.test(type) ? bestEncoding(request.headers['accept-encoding']) : undefined;
    if (encoding) {
      const body = await compress(file, etag, encoding);
      response
        .writeHead(200, { ...headers, 'content-encoding': encoding, vary: 'accept-encoding' })
        .end(body);
    } else {
      response.writeHead(200, { ...headers, 'content-length': size });
      createReadStream(file)
        .on('error', () => response.destroy())
        .pipe(response);
    }
  }

  /** Returns the compressed file, from the cache if this version of the file was requested before. */
  function compress(file: string, version: string, encoding: Encoding): Promise<Buffer> {
    const key = `${encoding} ${version} ${file}`;
    const body = compressed.get(key) ?? readFile(file).then(encoders[encoding]);
    compressed.set(key, body);
    // After a temporary error, such as too many open files, the next request tries again.
    body.catch(() => compressed.delete(key));
    return body;
  }

  return (request, response) => {
    // Nearly always, the file doesn't exist. After a temporary error, the page can request it again.
    serve(request, response).catch(() => response.writeHead(404).end('Not found'));
  };
}

/** The path of the requested file in the folder. `normalize` removes "..", so no other files can be read. */
function filePath(url = '/'): string {
  const [path = '/'] = url.split('?', 1);
  return extname(path) ? normalize(`/${decodeURIComponent(path)}`) : '/index.html';
}

function cacheControlFor(path: string, type: string): string {
  if (path.startsWith('/build/')) return 'max-age=31536000, immutable';
  // When a cached picture expires, browsers render it again, and slow phones then drop a frame while they
  // scroll. Pictures therefore stay valid for a day, even if they have changed on the server.
  if (type.startsWith('image/')) return 'max-age=86400, stale-while-revalidate=31536000';
  return 'no-cache';
}

const encoders = {
  br: (text: Buffer) => promisify(brotliCompress)(text, { params: { [constants.BROTLI_PARAM_QUALITY]: 6 } }),
  gzip: (text: Buffer) => promisify(gzip)(text),
};

type Encoding = keyof typeof encoders;

const bestEncoding = (accepted: string | string[] = ''): Encoding | undefined =>
  (['br', 'gzip'] as const).find((encoding) => accepted.includes(encoding));

const textTypes = /^text|javascript|json|svg|wasm/;

const contentTypes: Record<string, string> = {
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
