/*
 * Sends HTTP requests with chosen Host, Origin and Sec-Fetch headers to a running host, and tells
 * by the status whether they were let through (200) or refused (403). Each test, and so each table
 * row, gets a new host on a free port. The tables therefore say PORT, which `withPort` fills in
 * right before sending.
 */
import * as http from 'node:http';
import { beforeEach, describe, expect, it } from 'vitest';
import { startHost } from './hostForTests';

describe('the host', () => {
  let address: string;
  let port: string;
  beforeEach(async () => {
    address = await startHost({});
    port = address.split(':')[1]!;
  });

  // The connection goes to `address` whatever the Host header says, so a foreign name can be tried
  // without DNS. The body is discarded with `resume`, as only the status matters.
  const statusFor = (headers: http.OutgoingHttpHeaders, path = '/') =>
    new Promise((resolve, reject) => {
      http
        .get(`http://${address}${path}`, { headers }, (response) => resolve(response.resume().statusCode))
        .on('error', reject);
    });

  /** Replaces PORT in all headers by the host's port. */
  const withPort = (headers: Record<string, string>) =>
    Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, value.replace('PORT', port)]));

  const app = { host: 'localhost:PORT' };

  it.each<[string, Record<string, string>]>([
    ['the app', { ...app, origin: 'http://localhost:PORT', 'sec-fetch-site': 'same-origin' }],
    ['the app at its IP address', { host: '127.0.0.1:PORT' }],
    [
      'the app at phone2.localhost',
      { host: 'phone2.localhost:PORT', origin: 'http://phone2.localhost:PORT' },
    ],
    ['a link to the app', { ...app, 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'navigate' }],
  ])('accepts a request from %s', async (_, headers) => {
    expect(await statusFor(withPort(headers))).toBe(200);
  });

  it.each<[string, Record<string, string>]>([
    ['another website', { ...app, origin: 'https://evil.test' }],
    ['a sandboxed frame', { ...app, origin: 'null' }],
    ['a page at another local host name', { ...app, origin: 'http://phone2.localhost:PORT' }],
    ['a picture in another website', { ...app, 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'no-cors' }],
    ['a website whose domain resolves to this machine', { host: 'evil.test:PORT' }],
    ['a website with a similar host name', { host: 'evillocalhost:PORT' }],
    ['a website on another port', { host: 'localhost:1' }],
  ])('rejects a request from %s', async (_, headers) => {
    expect(await statusFor(withPort(headers))).toBe(403);
  });

  // `new URL` would take "//" for the start of a host name and throw, which would end in status
  // 400. The host splits the text at "?" instead, so this is an ordinary path.
  it('answers a request for the path "//" instead of failing to parse it', async () => {
    expect(await statusFor(withPort(app), '//')).toBe(200);
  });
});
