import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import { describe, expect, it } from 'vitest';
import { listen, startHost } from './hostForTests';
import { readSettings } from './settings';
import { upstreamUrl } from './upstreamUrl';

async function startStore(
  handleRequest: RequestListener,
): Promise<(address: string, more?: RequestInit) => Promise<Response>> {
  const host = await startHost({ store: await listen(createServer(handleRequest)) });
  return (address, more) => fetch(`http://${host}/fetch?${address}`, more);
}

describe('proxyFetch', () => {
  it('adds the headers that a page can’t set, and returns a part of a file', async () => {
    const fetchFile = await startStore((request, response) => {
      const { referer, 'user-agent': agent, range, cookie, via } = request.headers;
      response.writeHead(206, { 'content-range': 'bytes 2-3/9', 'set-cookie': 'a=b' });
      response.end(JSON.stringify({ url: request.url, referer, agent, range, cookie, via }));
    });
    const query = new URLSearchParams({
      url: 'https://cdn.quon.test/a%20b.jpg?w=1&h=2',
      referer: 'https://android-241.quon.test?userId=7',
      'user-agent': 'QuonMap/1.0',
    });
    const response = await fetchFile(query.toString(), { headers: { range: 'bytes=2-3', cookie: 'a=b' } });
    expect(response.status).toBe(206);
    expect(response.headers.get('content-range')).toBe('bytes 2-3/9');
    expect(response.headers.get('set-cookie')).toBeNull();
    expect(await response.json()).toEqual({
      url: '/cdn/a%20b.jpg?w=1&h=2',
      referer: 'https://android-241.quon.test?userId=7',
      agent: 'QuonMap/1.0',
      range: 'bytes=2-3',
      via: '1.1 quon-host',
    });
  });

  it('uploads a file unchanged', async () => {
    const fetchFile = await startStore(async (request, response) => {
      const chunks = await request.toArray();
      const { authorization, 'x-oss-date': date, 'content-length': length } = request.headers;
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

  it('reports a redirect, an incomplete response and an unreachable server', async () => {
    const fetchFile = await startStore((request, response) => {
      if (request.url === '/cdn/moved') response.writeHead(302, { location: '/' }).end();
      else response.writeHead(200, { 'content-length': 10 }).write('12345', () => response.destroy());
    });
    expect((await fetchFile('url=https://cdn.quon.test/moved')).status).toBe(502);
    await expect(
      fetchFile('url=https://cdn.quon.test/cut').then((response) => response.text()),
    ).rejects.toThrow();

    const host = await startHost({ store: { host: '127.0.0.1', port: 1, tls: false } });
    const response = await fetch(`http://${host}/fetch?url=https://cdn.quon.test/`);
    expect([response.status, await response.text()]).toEqual([502, 'Connection refused']);
  });

  it('rejects invalid headers and continues to work', async () => {
    const fetchFile = await startStore((_, response) => response.end('here'));
    const refused = ['referer=%0a', 'user-agent=手机'].map((header) =>
      fetchFile(`url=https://cdn.quon.test/&${header}`),
    );
    expect((await Promise.all(refused)).map(({ status }) => status)).toEqual([400, 400]);
    expect(await (await fetchFile('url=https://cdn.quon.test/')).text()).toBe('here');
  });

  it('doesn’t serve uploaded files as scripts, styles, workers or frames', async () => {
    const fetchFile = await startStore((_, response) => response.end('alert(1)'));
    const statusAs = async (use: string) =>
      (await fetchFile('url=https://cdn.quon.test/a.js', { headers: { 'sec-fetch-dest': use } })).status;
    const uses = ['empty', 'image', 'script', 'style', 'worker', 'serviceworker', 'iframe', 'object'];
    expect(await Promise.all(uses.map(statusAs))).toEqual([200, 200, 403, 403, 403, 403, 403, 403]);
  });

  it('stops a download when the page cancels it', async () => {
    const ended = new Promise((resolve) => {
      startStore((_, response) => {
        response.write('beginning');
        once(response, 'close').then(resolve);
      }).then(async (fetchFile) => {
        const abort = new AbortController();
        await fetchFile('url=https://cdn.quon.test/endless', { signal: abort.signal });
        abort.abort();
      });
    });
    await ended;
  });
});

describe('upstreamAddress', () => {
  const simulated = readSettings({});
  const real = readSettings({ QUON_STORE: 'none', QUON_DOMAINS: 'quon.test, places.test' });

  it.each([
    ['https://quon-im.oss.quon.test/a/b.jpg?x=1', 'http://127.0.0.1:9000/quon-im.oss/a/b.jpg?x=1'],
    ['https://quon.test/terms', 'http://127.0.0.1:9000/www/terms'],
    ['https://cdn.quon.test/../../control', 'http://127.0.0.1:9000/cdn/control'],
    ['https://evilquon.test/', undefined],
    ['https://quon.test.evil.test/', undefined],
    ['https://cdn.quon.test:22/', undefined],
    ['http://127.0.0.1:9000/control', undefined],
    ['file:///etc/passwd', undefined],
    ['', undefined],
  ])('%s is served by %s', (address, expected) => {
    expect(upstreamUrl(address, simulated)?.href).toBe(expected);
  });

  it('uses the real domain without a simulated server', () => {
    expect(upstreamUrl('https://places.test/v1?a=b', real)?.href).toBe('https://places.test/v1?a=b');
  });
});
