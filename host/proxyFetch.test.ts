/*
 * Checks the HTTP proxy with real requests, and the URL translation behind it with direct calls.
 * Most proxy tests start a server in the place of the store and a host that is configured with its
 * address, then call the host's /fetch route with a URL under quon.test, which the host maps to
 * that server. Several servers answer with the request headers they received, as JSON, so that one
 * assertion on the response shows what the host has passed on in both directions.
 */
import { once } from 'node:events';
import {
  createServer,
  type IncomingMessage,
  type RequestListener,
  type ServerResponse,
  request as startRequest,
} from 'node:http';
import { text } from 'node:stream/consumers';
import { describe, expect, it } from 'vitest';
import { listen, startHost } from './hostForTests';
import { readSettings } from './settings';
import { upstreamUrl } from './upstreamUrl';

/**
 * The tests that use this address need a refused connection, so nothing may listen on port 1.
 */
const unreachable = { host: '127.0.0.1', port: 1, tls: false };

/** Starts a simulated server and a host. Returns a function that sends requests through the host. */
async function startStore(
  handleRequest: RequestListener,
): Promise<(query: string, options?: RequestInit) => Promise<Response>> {
  // The server must be listening before the host starts, because its address is one of the host's
  // settings.
  const host = await startHost({ store: await listen(createServer(handleRequest)) });
  // The query is inserted as it is, so a caller must encode a URL that contains characters such as
  // &.
  return (query, options) => fetch(`http://${host}/fetch?${query}`, options);
}

describe('the proxy for HTTP requests', () => {
  it('sets the referer and the user agent, which browsers don’t let a page set', async () => {
    const fetchFile = await startStore((request, response) => {
      const { referer, 'user-agent': agent, via } = request.headers;
      response.end(JSON.stringify({ url: request.url, referer, agent, via }));
    });
    // The encoding matters here: unencoded, "&h=2" would become a parameter of /fetch itself.
    // "%20" is sent as "%2520" and decoded once by the host, so the server still receives
    // "a%20b.jpg".
    const query = new URLSearchParams({
      url: 'https://cdn.quon.test/a%20b.jpg?w=1&h=2',
      referer: 'https://android-241.quon.test?userId=7',
      'user-agent': 'QuonMap/1.0',
    });
    const response = await fetchFile(query.toString());
    expect(await response.json()).toEqual({
      url: '/cdn/a%20b.jpg?w=1&h=2',
      referer: 'https://android-241.quon.test?userId=7',
      agent: 'QuonMap/1.0',
      via: '1.1 quon-host',
    });
  });

  it('forwards the range header, but no cookies', async () => {
    const fetchFile = await startStore((request, response) => {
      const { range, cookie } = request.headers;
      response.writeHead(206, { 'content-range': 'bytes 2-3/9', 'set-cookie': 'a=b' });
      response.end(JSON.stringify({ range, cookie }));
    });
    const response = await fetchFile('url=https://cdn.quon.test/a.jpg', {
      headers: { range: 'bytes=2-3', cookie: 'a=b' },
    });
    expect(response.status).toBe(206);
    expect(response.headers.get('content-range')).toBe('bytes 2-3/9');
    expect(response.headers.get('set-cookie')).toBeNull();
    // JSON.stringify omits undefined values, so the body has no cookie key. A forwarded cookie
    // would add one and fail this comparison.
    expect(await response.json()).toEqual({ range: 'bytes=2-3' });
  });

  it('uploads a file unchanged', async () => {
    const fetchFile = await startStore(async (request, response) => {
      const chunks = await request.toArray();
      const { authorization, 'x-oss-date': date, 'content-length': length } = request.headers;
      // `sum` is the number of bytes that arrived, and `length` is the header, which stays a
      // string. Without a forwarded content-length, Node would send the body in chunks and
      // `length` would be missing.
      response.end(JSON.stringify({ sum: Buffer.concat(chunks).length, length, authorization, date }));
    });
    const response = await fetchFile('url=https://quon-im.oss.quon.test/k.jpg', {
      method: 'PUT',
      headers: { authorization: 'OSS id:signature', 'x-oss-date': 'today' },
      body: new Uint8Array(3_000_000),
    });
    expect(await response.json()).toEqual({
      sum: 3_000_000,
      length: '3000000',
      authorization: 'OSS id:signature',
      date: 'today',
    });
  });

  // Browsers only read the response after they have sent the whole file.
  it.each([
    ['is unreachable', { getStore: async () => unreachable, status: 502 }],
    [
      'rejects it before reading it',
      {
        // The handler runs as soon as the headers have arrived, so the answer doesn't wait for the
        // body.
        getStore: () => listen(createServer((_, response) => response.writeHead(413).end())),
        status: 413,
      },
    ],
  ])('lets the page finish sending a large upload if the server %s', async (_, { getStore, status }) => {
    const host = await startHost({ store: await getStore() });
    const url = `http://${host}/fetch?url=https://quon-im.oss.quon.test/k.mp4`;
    // Unlike fetch, this request has a 'finish' event, which shows that the whole body has been
    // sent. 20 MB is more than socket buffers usually hold, so the event depends on the host
    // reading to the end.
    const upload = startRequest(url, { method: 'PUT' }).end(Buffer.alloc(20_000_000));
    // Either event can come first, so both listeners are added at once. `once` also rejects on an
    // 'error' event, so a connection that the host resets fails the test.
    const [[response]] = await Promise.all([once(upload, 'response'), once(upload, 'finish')]);
    expect(response.statusCode).toBe(status);
    await text(response);
  });

  it('returns an error to the page if the server is unreachable', async () => {
    const host = await startHost({ store: unreachable });
    const response = await fetch(`http://${host}/fetch?url=https://cdn.quon.test/`);
    expect(response.status).toBe(502);
    expect(await response.text()).toBe('Connection refused');
  });

  it('returns an error instead of following a redirect', async () => {
    // fetch follows redirects by default. If the host passed the 302 on, the client would request
    // "/" from the host itself.
    const fetchFile = await startStore((_, response) => response.writeHead(302, { location: '/' }).end());
    expect((await fetchFile('url=https://cdn.quon.test/moved')).status).toBe(502);
  });

  it('aborts the page’s download if the connection to the server breaks', async () => {
    const fetchFile = await startStore((_, response) => {
      // Announces 10 bytes but sends 5. The connection breaks in the callback of `write`, after
      // the headers, so the host can no longer answer with 502 and has to break its own response.
      response.writeHead(200, { 'content-length': 10 }).write('12345', () => response.destroy());
    });
    const readFile = fetchFile('url=https://cdn.quon.test/cut').then((response) => response.text());
    await expect(readFile).rejects.toThrow('terminated');
  });

  // The first value decodes to a line break and the second has characters outside Latin-1. Node
  // refuses both in a header and throws in startRequest, which proxyFetch calls before its `try`
  // block.
  const invalidHeaders = ['referer=%0a', 'user-agent=手机'];
  it.each(invalidHeaders)('rejects the invalid header %s without crashing', async (header) => {
    const fetchFile = await startStore((_, response) => response.end('here'));
    expect((await fetchFile(`url=https://cdn.quon.test/&${header}`)).status).toBe(400);
    // A second, valid request shows that the host is still running.
    expect(await (await fetchFile('url=https://cdn.quon.test/')).text()).toBe('here');
  });

  /** Requests an uploaded file as the browser does for this use, and returns the status. */
  async function requestFor(use: string): Promise<number> {
    const fetchFile = await startStore((_, response) => response.end('alert(1)'));
    const response = await fetchFile('url=https://cdn.quon.test/a.js', {
      headers: { 'sec-fetch-dest': use },
    });
    return response.status;
  }

  it.each([
    ['data', 'empty'],
    ['an image', 'image'],
  ])('lets a page load a user’s uploaded file as %s', async (_, use) => {
    expect(await requestFor(use)).toBe(200);
  });

  // These are examples, not the full list: proxyFetch accepts four destinations and refuses the
  // others. It also accepts requests without this header, which the other tests here send.
  const runnableUses = ['script', 'style', 'worker', 'serviceworker', 'iframe', 'object'];
  it.each(runnableUses)('doesn’t let a page run a user’s uploaded file as "%s"', async (use) => {
    expect(await requestFor(use)).toBe(403);
  });

  it('stops downloading from the server when the page cancels the request', async () => {
    // The response is never ended, so it can't close by itself before the page cancels.
    const server = createServer((_, response) => response.write('beginning'));
    const host = await startHost({ store: await listen(server) });
    // Listens before the fetch, because the event has already passed by the time the fetch
    // returns.
    const requested = once(server, 'request');
    const abort = new AbortController();
    await fetch(`http://${host}/fetch?url=https://cdn.quon.test/endless`, { signal: abort.signal });
    const [, upstreamResponse] = (await requested) as [IncomingMessage, ServerResponse];
    abort.abort();
    // The host must destroy its own request for this event to come; otherwise the test times out.
    await once(upstreamResponse, 'close');
  });
});

describe('upstreamUrl', () => {
  const simulated = readSettings({});
  const real = readSettings({ QUON_STORE: 'none', QUON_DOMAINS: 'quon.test, places.test' });

  // The name in front of the domain becomes the first folder, and the bare domain becomes "www".
  // The URL parser resolves "/../../control" to "/control" before the folder is added, so a path
  // can't leave "/cdn".
  it.each([
    ['https://quon-im.oss.quon.test/a/b.jpg?x=1', 'http://127.0.0.1:9000/quon-im.oss/a/b.jpg?x=1'],
    ['https://quon.test/terms', 'http://127.0.0.1:9000/www/terms'],
    ['https://cdn.quon.test/../../control', 'http://127.0.0.1:9000/cdn/control'],
  ])('translates %s to %s', (url, expected) => {
    expect(upstreamUrl(url, simulated)?.href).toBe(expected);
  });

  // The domain is compared with a leading dot, so "evilquon.test" doesn't pass as "quon.test". The
  // other rows fail because of a foreign host, an explicit port, or text that has no host or isn't
  // a URL.
  it.each([
    'https://evilquon.test/',
    'https://quon.test.evil.test/',
    'https://cdn.quon.test:22/',
    'http://127.0.0.1:9000/control',
    'file:///etc/passwd',
    'no URL',
    '',
  ])('rejects "%s", because it isn’t one of the product’s URLs', (url) => {
    expect(upstreamUrl(url, simulated)).toBeUndefined();
  });

  it('returns the URL unchanged if no simulated server is configured', () => {
    expect(upstreamUrl('https://places.test/v1?a=b', real)?.href).toBe('https://places.test/v1?a=b');
  });
});
