import * as http from 'node:http';
import { expect, it } from 'vitest';
import { startHost } from './hostForTests';

const statusOf = (host: string, path: string, headers: http.OutgoingHttpHeaders) =>
  new Promise((resolve, reject) => {
    http
      .get(`http://${host}${path}`, { headers }, (response) => resolve(response.resume().statusCode))
      .on('error', reject);
  });

it('accepts requests from the app and rejects those of other websites in the same browser', async () => {
  const host = await startHost({});
  const port = host.split(':')[1];
  const local = `localhost:${port}`;
  const second = `phone2.localhost:${port}`;
  const cases: [name: string, headers: http.OutgoingHttpHeaders, status: number][] = [
    ['the app', { host: local, origin: `http://${local}`, 'sec-fetch-site': 'same-origin' }, 200],
    ['the app at its IP address', { host }, 200],
    ['a second phone', { host: second, origin: `http://${second}` }, 200],
    ['a link to the app', { host: local, 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'navigate' }, 200],
    ['another website', { host: local, origin: 'https://evil.test' }, 403],
    ['a sandboxed frame', { host: local, origin: 'null' }, 403],
    ['a phone with another origin', { host: local, origin: `http://${second}` }, 403],
    [
      'a picture in another website',
      { host: local, 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'no-cors' },
      403,
    ],
    ['another host name with the same address', { host: `evil.test:${port}` }, 403],
    ['a similar host name', { host: `evillocalhost:${port}` }, 403],
    ['another port', { host: 'localhost:1' }, 403],
  ];
  const found = await Promise.all(
    cases.map(async ([name, headers]) => [name, headers, await statusOf(host, '/', headers)]),
  );
  expect(found).toEqual(cases);
  expect(await statusOf(host, '//', { host: local })).toBe(200);
});
