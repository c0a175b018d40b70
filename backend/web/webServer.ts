import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Backend } from '../backend';
import { control } from '../control/control';
import { ApiError } from '../gateway/errors';
import { type Listener, listen } from '../listen';
import { download } from '../media/download';
import { chatBucket, uploadBucket } from '../media/media';
import { upload } from '../media/upload';
import type { Address } from '../settings';
import { tiles } from '../tiles';
import { placeSearch } from '../vendors/placeSearch';
import { sdk } from '../vendors/sdk';
import { HttpError, type HttpRequest } from './http';
import { pages } from './pages';

type Site = (request: HttpRequest) => Promise<void> | void;

/** The sites that this server provides, by subdomain. */
const sites: Record<string, Site> = {
  [`${uploadBucket}.oss`]: (request) => upload(request, uploadBucket),
  [`${chatBucket}.oss`]: (request) => upload(request, chatBucket),
  oss: download,
  cdn: download,
  media: download,
  www: pages,
  tiles,
  search: placeSearch,
  sdk,
  control,
};

/** Serves the object store, the web pages and everything else that the app requests over plain HTTP. */
export async function startWebServer(backend: Backend, address: Address): Promise<Listener> {
  const running = new Set<Promise<void>>();
  const server = createServer((request, response) => {
    const work = answer(backend, request, response)
      .catch((error) => sendError(response, error))
      .finally(() => running.delete(work));
    running.add(work);
  });
  const close = async () => {
    const closed = once(server, 'close');
    server.close();
    server.closeAllConnections();
    await closed;
    // Some requests still store something after their response, such as the time of a download.
    await Promise.all(running);
  };
  return { port: await listen(server, address), close };
}

async function answer(backend: Backend, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { pathname, searchParams: query } = new URL(`http://store${request.url}`);
  const [, name = '', path = ''] = pathname.match(/^\/([^/]*)\/?(.*)$/) ?? [];
  // Map services spread requests across several identical hosts: t0.tiles, t1.tiles and so on.
  const host = name.replace(/^t\d\./, '');
  const site = Object.hasOwn(sites, host) ? sites[host] : undefined;
  if (!site) throw new HttpError(404, 'No such site');
  checkAccess(site, request);
  await site({ backend, request, response, path: decode(path), query });
}

/** Only programs on this machine may send requests to `/sdk` and `/control`. */
function checkAccess(site: Site, request: IncomingMessage): void {
  if (site !== sdk && site !== control) return;
  if (!isLocal(request)) throw new HttpError(403, 'Only for this machine');
  // Requests from the app have a Via header. The app must not reach `/control`, because anybody could send a
  // picture message with a `/control` URL, which the receiver's app would then request.
  if (site === control && request.headers.via) throw new HttpError(403, 'Not for the app');
}

/**
 * Whether the request comes from a program on this machine. Requests by external websites in a local browser
 * don't count.
 */
function isLocal({ headers }: IncomingMessage): boolean {
  const names = [`http://${headers.host}`, headers.origin ?? 'http://localhost'];
  return names.every(
    (name) => URL.canParse(name) && /^(localhost|127(\.\d+){3}|\[::1\])$/.test(new URL(name).hostname),
  );
}

function decode(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    throw new HttpError(400, 'This URL can’t be read');
  }
}

function sendError(response: ServerResponse, error: unknown): void {
  const { status, text } = describeError(error);
  if (response.headersSent) response.destroy();
  else response.writeHead(status).end(text);
}

/** The response for an error. Unexpected errors are logged, and the response doesn't reveal their text. */
function describeError(error: unknown): { status: number; text: string } {
  if (error instanceof HttpError) return { status: error.status, text: error.message };
  if (error instanceof ApiError) return { status: 409, text: error.textIn('en') };
  console.error('Web request failed:', error);
  return { status: 500, text: 'Something went wrong' };
}
