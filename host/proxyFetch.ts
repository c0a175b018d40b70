import * as http from 'node:http';
import * as https from 'node:https';
import { pipeline } from 'node:stream/promises';
import { filePolicy } from './contentPolicy';
import { describeFailure } from './failures';
import type { Settings } from './settings';
import { upstreamAddress } from './upstreamAddress';

/** What the app does with a member's file: it reads or shows it. As a part of the app's own code it would run. */
const uses = ['empty', 'image', 'video', 'audio'];

/** Without a byte for so long nothing more will come, and somebody waits for it. */
const LONGEST_SILENCE = 30_000;

/**
 * Carries a page's request to one of the product's web addresses, with the two headers that a page can't
 * set: /fetch?url=ADDRESS&referer=TEXT&user-agent=TEXT. Bodies are streamed both ways.
 */
export async function proxyFetch(
  settings: Settings,
  query: URLSearchParams,
  request: http.IncomingMessage,
  response: http.ServerResponse,
): Promise<void> {
  const address = upstreamAddress(query.get('url') ?? '', settings);
  if (!address) {
    response.writeHead(403).end("The app doesn't connect to this address");
    return;
  }
  const use = request.headers['sec-fetch-dest'];
  if (use !== undefined && !uses.includes(String(use))) {
    response.writeHead(403).end('Files from elsewhere are only read and shown');
    return;
  }
  const { request: send } = address.protocol === 'https:' ? https : http;
  const headers = pick(
    request.headers,
    /^(accept|accept-language|authorization|cache-control|content-.+|if-.+|range|x-.+)$/,
  );
  headers.via = '1.1 quon-host';
  for (const name of ['referer', 'user-agent']) if (query.has(name)) headers[name] = query.get(name)!;
  const outgoing = send(address, { method: request.method, headers, timeout: LONGEST_SILENCE });
  outgoing.once('timeout', () => outgoing.destroy(new Error('No answer in time')));
  // The page has gone away: nobody needs the rest.
  response.once('close', () => outgoing.destroy());
  request.pipe(outgoing);
  try {
    // What opens only to some is nothing for the browser's own cache, which outlives a logout.
    const mayBeKept =
      request.headers['cache-control'] !== 'no-store' && !address.searchParams.has('x-oss-signature');
    const answer = await firstAnswer(outgoing);
    // A player that was paused reads on whenever it likes.
    if (use === 'video' || use === 'audio') outgoing.setTimeout(0);
    await passOn(answer, response, mayBeKept);
  } catch (error) {
    if (response.headersSent) response.destroy();
    else response.writeHead(502).end(describeFailure(error));
  }
}

const firstAnswer = (outgoing: http.ClientRequest) =>
  new Promise<http.IncomingMessage>((resolve, reject) =>
    outgoing.on('response', resolve).on('error', reject),
  );

async function passOn(
  answer: http.IncomingMessage,
  response: http.ServerResponse,
  mayBeKept: boolean,
): Promise<void> {
  const status = answer.statusCode ?? 502;
  // Followed by the page, a redirect would lead to this host's own pages.
  if (status >= 300 && status < 400 && status !== 304) {
    answer.destroy();
    throw new Error(`${status} redirects elsewhere`);
  }
  response.writeHead(status, {
    ...pick(
      answer.headers,
      /^(accept-ranges|cache-control|content-(?!security).+|date|etag|last-modified|vary|x-.+)$/,
    ),
    ...(!mayBeKept && { 'cache-control': 'no-store' }),
    // Whatever others uploaded stands under the app's own address here and must not run as part of it.
    'content-security-policy': filePolicy,
    'x-content-type-options': 'nosniff',
  });
  await pipeline(answer, response);
}

const pick = (headers: http.IncomingHttpHeaders, names: RegExp): http.OutgoingHttpHeaders =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => names.test(name)));
