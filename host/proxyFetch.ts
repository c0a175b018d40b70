import * as http from 'node:http';
import * as https from 'node:https';
import { pipeline } from 'node:stream/promises';
import { filePolicy } from './contentPolicy';
import { describeFailure } from './describeFailure';
import type { Settings } from './settings';
import { upstreamUrl } from './upstreamUrl';

/** The app only reads or displays uploaded files. As scripts or frames, they could access the app's data. */
const allowedDestinations = ['empty', 'image', 'video', 'audio'];

/** If a server sends nothing for this long, the request has failed. */
const IDLE_TIMEOUT_MS = 30_000;

/**
 * Forwards a page's request to one of the product's URLs, with two headers that a page can't set:
 * /fetch?url=URL&referer=TEXT&user-agent=TEXT. Bodies are streamed in both directions.
 */
export async function proxyFetch(
  settings: Settings,
  query: URLSearchParams,
  request: http.IncomingMessage,
  response: http.ServerResponse,
): Promise<void> {
  const url = upstreamUrl(query.get('url') ?? '', settings);
  if (!url) {
    response.writeHead(403).end("The app doesn't connect to this address");
    return;
  }
  const destination = request.headers['sec-fetch-dest'];
  if (destination !== undefined && !allowedDestinations.includes(String(destination))) {
    response.writeHead(403).end('Files from this address can only be read or shown');
    return;
  }
  const outgoing = startRequest(url, query, request);
  // Cancels the upstream request if the page cancels its request.
  response.once('close', () => outgoing.destroy());
  request.pipe(outgoing);
  // If the server rejects an upload early, reads the rest of it from the page and discards it: browsers only
  // read the response after they have sent the whole file. `pipe` pauses the request when `outgoing` closes,
  // so this listener must be added after the call of `pipe`.
  outgoing.once('close', () => request.resume());
  try {
    const upstreamResponse = await waitForResponse(outgoing);
    // No timeout, because the player of a paused video may stop reading for a long time.
    if (destination === 'video' || destination === 'audio') outgoing.setTimeout(0);
    await forwardResponse(upstreamResponse, response, isCacheable(url, request));
  } catch (error) {
    if (response.headersSent) response.destroy();
    else response.writeHead(502).end(describeFailure(error));
  }
}

function startRequest(url: URL, query: URLSearchParams, request: http.IncomingMessage): http.ClientRequest {
  const { request: start } = url.protocol === 'https:' ? https : http;
  const headers = pick(
    request.headers,
    /^(accept|accept-language|authorization|cache-control|content-.+|if-.+|range|x-.+)$/,
  );
  headers.via = '1.1 quon-host';
  for (const name of ['referer', 'user-agent']) {
    const value = query.get(name);
    if (value !== null) headers[name] = value;
  }
  const outgoing = start(url, { method: request.method, headers, timeout: IDLE_TIMEOUT_MS });
  outgoing.once('timeout', () => outgoing.destroy(new Error('The server has stopped responding')));
  return outgoing;
}

/** The browser's cache outlives a logout, so it must not store files that need a signature. */
const isCacheable = (url: URL, { headers }: http.IncomingMessage): boolean =>
  headers['cache-control'] !== 'no-store' && !url.searchParams.has('x-oss-signature');

const waitForResponse = (outgoing: http.ClientRequest) =>
  new Promise<http.IncomingMessage>((resolve, reject) =>
    outgoing.on('response', resolve).on('error', reject),
  );

async function forwardResponse(
  upstreamResponse: http.IncomingMessage,
  response: http.ServerResponse,
  mayBeCached: boolean,
): Promise<void> {
  const status = upstreamResponse.statusCode ?? 502;
  // Redirects are rejected, because the page would request the new URL from this host.
  if (status >= 300 && status < 400 && status !== 304) {
    upstreamResponse.destroy();
    throw new Error(`${status} redirect not supported`);
  }
  response.writeHead(status, {
    ...pick(
      upstreamResponse.headers,
      /^(accept-ranges|cache-control|content-(?!security).+|date|etag|last-modified|vary|x-.+)$/,
    ),
    ...(!mayBeCached && { 'cache-control': 'no-store' }),
    // The browser loads uploaded files from the app's own origin, so their scripts must not run.
    'content-security-policy': filePolicy,
    'x-content-type-options': 'nosniff',
  });
  await pipeline(upstreamResponse, response);
}

const pick = (headers: http.IncomingHttpHeaders, names: RegExp): http.OutgoingHttpHeaders =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => names.test(name)));
